/*
 * Turns window events into short lines of text that tests can compare, and keeps them in order. An
 * event given to on_window_event passes through describe, which reads the member that fits its
 * kind. The line then goes to the end of text and on to the listener, if there is one. The answer
 * function is asked last, so the line shows the event as it came, before the answer can change it.
 */
#include "tests/platform/event_log.h"

#include "foundation/text_convert.h"
#include "foundation/text_format.h"

namespace tests {
namespace {

template <class... Arguments>
std::string line(const char* format, const Arguments&... arguments) {
    return tool::format(format, arguments...).c_str();
}

}  // namespace

std::string describe(const wing::window_event& e) {
    using enum wing::event_kind;
    // The number of the action is the index, so the order here must be that of the enum: an action
    // of 1 reads "press".
    static const char* const actions[] = {"release", "press", "repeat"};
    auto flag = [](bool on, const char* yes, const char* no) { return std::string(on ? yes : no); };
    switch (e.kind) {
        case move: return line("move %d,%d", e.move.x, e.move.y);
        case size: return line("size %dx%d", e.size.width, e.size.height);
        case framebuffer_size: return line("framebuffer %dx%d", e.size.width, e.size.height);
        case close: return line("close %d", e.close.reason);
        case refresh:
        case refresh_without_answer:
            return line("%s %d,%d %dx%d", e.kind == refresh ? "refresh" : "refreshed", e.refresh.x, e.refresh.y,
                        e.refresh.width, e.refresh.height);
        case focus: return flag(e.focus.focused, "focus", "focus lost");
        case activation: return line("activation %d", e.activation.active);
        case state: return line("state %d", int(e.state.state));
        case content_scale: return line("scale %gx%g", double(e.content_scale.x), double(e.content_scale.y));
        case mouse_button:
            return line("button %d %s 0x%x", int(e.button.button), e.button.down ? "down" : "up", e.button.modifiers);
        case scroll: return line("scroll %g,%g", e.scroll.x, e.scroll.y);
        case cursor_position: return line("cursor %g,%g", e.position.x, e.position.y);
        case cursor_enter: return flag(e.cursor_enter.entered, "entered", "left");
        case context_menu: return line("context menu %g,%g", e.position.x, e.position.y);
        case adjust_sizing: return line("sizing %d", int(e.sizing.edge));
        case hit_test: return line("hit test %g,%g", e.hit_test.x, e.hit_test.y);
        case move_size_loop:
            // Two flags make one line: entering without moving reads "begins sizing".
            return flag(e.move_size.entering, "begins ", "ends ") + flag(e.move_size.moving, "moving", "sizing");
        case settings_changed: return "settings changed";
        case update: return "update";
        case key: return line("key %d %s 0x%x", e.key.key, actions[int(e.key.action)], e.key.modifiers);
        case character: {
            const char32_t code = e.character.code_point;
            // ASCII is written as itself and the rest in hexadecimal without padding: 65 gives
            // "character A", 0xE9 gives "character U+E9".
            return code < 128 ? line("character %c", char(code)) : line("character U+%X", unsigned(code));
        }
        case text_input: {
            static const char* const steps[] = {"starts", "changes", "commits", "ends"};
            // A null text becomes an empty string, shown as "" between the quotes. It needs a
            // name, because c_str() must stay valid during the call below.
            const tool::string text = e.text_input.text ? tool::utf8::from_wchars(e.text_input.text) : tool::string();
            return line("composition %s \"%s\" %d", steps[int(e.text_input.step)], text.c_str(), e.text_input.cursor);
        }
        case gesture: {
            const wing::gesture_sample& s = *e.gesture.sample;
            // The first number is the step and the second the kind, not a count: "gesture 1 of 4"
            // is step 1 of a gesture of kind 4.
            return line("gesture %d of %d: %g,%g scale %.2f", int(e.gesture.step), int(s.kind), s.dx, s.dy, s.scale);
        }
        case system: return line("session %d", int(e.system.notice));
        default: return line("event %d", int(e.kind));
    }
}

bool event_log::on_window_event(wing::window_event& e) {
    add(describe(e));
    return answer && answer(e);
}

void event_log::add(const std::string& line) {
    // The line break is what contains() relies on to match whole lines, so "key 6" isn't found in
    // "key 65 press 0x40".
    text += line + "\n";
    if (listener) listener(line);
}

}  // namespace tests
