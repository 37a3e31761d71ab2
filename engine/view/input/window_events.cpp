/*
 * Translates the events of a window into calls on its view. on_window_event is the entry: it sorts
 * by kind, answers simple ones itself and passes mouse, keys, text and gestures to a helper each.
 * The offset of the window within the view is added to mouse positions, so popups with windows of
 * their own report in the coordinates of the view. The result says whether the event was taken.
 * Some answers travel back inside the event, such as the caret and the frame area.
 */
#include "view/input/window_events.h"

#include "platform/wing/window.h"
#include "platform/wing/wing.h"
#include "view/focus/focus.h"
#include "view/input/frame_areas.h"
#include "view/input/gestures.h"
#include "view/input/key_codes.h"
#include "view/input/keyboard.h"
#include "view/input/mouse.h"
#include "view/popups/context_menu.h"
#include "view/popups/popups.h"
#include "view/view.h"

#include <cmath>

namespace html {

namespace {

using wing::event_kind;
using wing::window_event;

constexpr int notch = 120;

// The horizontal delta fills the upper 16 bits, the vertical one the lower 16, both signed. One
// notch down of -1 gives -120, that is 0xFF88; without the mask its sign bits would overwrite the
// horizontal half. What is less than 1/120 of a notch is cut to zero.
unsigned deltas(double across, double down) {
    return unsigned(int(across * notch)) << 16 | (unsigned(int(down * notch)) & 0xFFFF);
}

// Left counts 1 and right counts 2, so both together give 3.
unsigned held_buttons() {
    return unsigned(wing::is_button_down(wing::mouse_button::left)) |
           unsigned(wing::is_button_down(wing::mouse_button::right)) << 1;
}

// Rounds down, also below zero: -0.5 becomes -1. A cast alone would make it 0 and put a point just
// outside the edge onto the first pixel.
gool::point whole(gool::geom::point_t<double> p) { return {int(std::floor(p.x)), int(std::floor(p.y))}; }

// People go on where they press, also in a popup: its keys come through the window of its view.
void bring_keyboard(view& v) {
    if (v.focus().is_active()) return;
    if (wing::window* w = wing::window_from_native(wing::native_id(v.get_native_handle()))) w->focus();
}

bool take_mouse(view& v, const window_event& e, gool::point window) {
    const unsigned modifiers = unsigned(wing::held_modifiers());
    // For events that carry no place of their own. Without a window, only the offset is left.
    const gool::point at = window + (e.window ? whole(e.window->cursor_position()) : gool::point());
    switch (e.kind) {
        case event_kind::mouse_button:
            // Has to come before on_mouse, which handles the press that this time belongs to.
            v.mouse().note_time(e.button.time);
            v.on_mouse(e.button.down ? mouse_code::down : mouse_code::up, 1u << int(e.button.button),
                       unsigned(e.button.modifiers), at);
            return true;
        case event_kind::scroll:
            v.on_mouse(mouse_code::wheel, deltas(e.scroll.x, e.scroll.y), modifiers, at);
            return true;
        case event_kind::cursor_position: {
            const gool::point to = window + whole({e.position.x, e.position.y});
            const unsigned held = held_buttons();
            // While a button is held, even an unchanged position is passed on; without one, it is
            // dropped.
            if (held || to != v.mouse().position()) v.on_mouse(mouse_code::move, held, modifiers, to);
            return true;  // one that has entered the window is there already
        }
        case event_kind::cursor_enter:
            if (e.cursor_enter.entered)
                v.on_mouse(mouse_code::enter, 0, modifiers, at);
            else
                v.mouse().leave_window();
            return true;
        default: return false;
    }
}

bool take_key(view& v, const window_event& e) {
    if (e.kind == event_kind::character) {
        v.on_key(event_key::character, int(e.character.code_point), unsigned(wing::held_modifiers()));
        return true;
    }
    const bool is_up = e.key.action == wing::key_action::release;
    // A key without a code is told to nobody, but still counts as taken. Every action other than a
    // release is passed on as down.
    if (const int key = key_code_valid(e.key.key))
        v.on_key(is_up ? event_key::up : event_key::down, key, unsigned(e.key.modifiers), e.key.scan_code,
                 e.key.character);
    return true;
}

// The event can be changed because the caret is written back into it after each change of the
// composition. A null text is read as an empty one.
void take_text(view& v, window_event& e) {
    const tool::ustring text = e.text_input.text ? tool::ustring(e.text_input.text) : tool::ustring();
    switch (e.text_input.step) {
        case wing::composition_step::started: v.keyboard().compose(event_key::composition_start); return;
        case wing::composition_step::changed:
            v.keyboard().compose(event_key::composition_update, text,
                                 e.text_input.cursor < 0 ? gool::unset_int : e.text_input.cursor,
                                 e.text_input.converted);
            // The candidates are shown there.
            if (const std::optional<gool::rect> caret = v.keyboard().caret_rect()) e.text_input.caret = *caret;
            return;
        case wing::composition_step::committed: v.keyboard().compose(event_key::composition_end, text); return;
        case wing::composition_step::ended:
            // An end without text closes the composition with nothing; if text comes with it, the
            // word is left instead.
            text.is_empty() ? void(v.keyboard().compose(event_key::composition_end)) : v.keyboard().leave_word();
            return;
    }
}

// For a begin: whether something scrolls that way. What doesn't is the mouse's.
bool take_gesture(view& v, const window_event& e) {
    using step = wing::gesture_sample;
    const wing::gesture_sample& from = *e.gesture.sample;
    gesture_sample s;
    constexpr double ms = 1000, frame = 0.016;
    // Seconds become milliseconds. The way through int64_t lets the number wrap around after some
    // 24.8 days, where a direct cast of a double too large for int would be undefined.
    s.time_ms = int(int64_t(from.time * ms));
    const gool::pointf by = v.pixels_to_dips(float(from.dx), float(from.dy));
    auto take = [&](int code) {
        s.code = code;
        v.gestures().take(s, gesture_input::from_window);
        return true;
    };
    switch (e.gesture.step) {
        // take returns true in every case, so the result is that of is_scrolling, asked once the
        // start has been handled.
        case step::begin: return take(gesture_code::start) && v.gestures().is_scrolling(by);
        case step::end:
            if (from.kind == step::panning) {
                // At the end of panning, the deltas are used as a velocity as they are. The sample
                // keeps it, so the end that follows the swipe carries it too.
                s.velocity = by;
                take(gesture_code::swipe);
            }
            return take(gesture_code::end);
        case step::pan: s.pan = by; return take(gesture_code::pan);
        // Here the deltas are the way of one frame of 16 ms: 8 dips become 500 a second.
        case step::swipe: s.velocity = {by.x / float(frame), by.y / float(frame)}; return take(gesture_code::swipe);
        case step::pinch:
            s.zoom = float(from.scale), s.rotation = float(from.rotation);
            return take(gesture_code::pinch);
        case step::press: return take(gesture_code::press);
    }
    return false;
}

// None when a key asks for the menu.
std::optional<gool::point> read_place(const window_event& e, gool::point window) {
    // Both must be negative. A place such as (-3, 40), left of the window, is still a place.
    if (e.position.x < 0 && e.position.y < 0) return {};
    return window + whole({e.position.x, e.position.y});
}

bool find_frame_area(view& v, window_event& e) {
    const gool::point at{int(e.hit_test.x), int(e.hit_test.y)};
    return answer_hit_test(e, ask_frame_area(v, v.hit_test(at), at));
}

// The empty name means that nothing is announced. As there is no default, a compiler can warn
// about a notice that is added later and not listed.
tool::wchars name_of(wing::session_notice notice) {
    using wing::session_notice;
    switch (notice) {
        case session_notice::suspend: return u"system-suspend";
        case session_notice::resume: return u"system-resume";
        case session_notice::ending: return u"system-shutdown";
        case session_notice::locked: return u"system-lock";
        case session_notice::unlocked: return u"system-unlock";
        case session_notice::log_off: return u"system-logout";
        case session_notice::monitors_changed: break;
    }
    return {};
}

}  // namespace

bool answer_hit_test(window_event& e, std::optional<int> answer) {
    using area = wing::frame_area;
    static constexpr struct {
        int answered;
        area means;
    } areas[] = {
        {frame_area::client, area::client},
        {frame_area::caption, area::caption},
        {frame_area::system_menu, area::system_menu},
        {frame_area::minimize, area::minimize_button},
        {frame_area::maximize, area::maximize_button},
        {frame_area::left, area::left},
        {frame_area::right, area::right},
        {frame_area::top, area::top},
        {frame_area::top_left, area::top_left},
        {frame_area::top_right, area::top_right},
        {frame_area::bottom, area::bottom},
        {frame_area::bottom_left, area::bottom_left},
        {frame_area::bottom_right, area::bottom_right},
    };
    for (const auto& row : areas) {
        // An empty answer equals no row, so the loop runs out, the event keeps its area and the
        // result is false.
        if (answer == row.answered) return e.hit_test.area = row.means, true;
    }
    return false;
}

bool on_window_event(view& v, window_event& e, gool::point window) {
    // What the handlers run may drop the last other handle to the view; this one keeps it alive
    // until the event is done.
    const tool::handle<view> keep(&v);
    const current_view_scope scope(v);
    switch (e.kind) {
        case event_kind::size:
            v.on_size({e.size.width, e.size.height});
            v.announce(u"size", 0, true);
            return true;
        case event_kind::move:
            v.popups().window_moved();
            v.mouse().window_moved();
            v.announce(u"move", 0, true);
            return true;
        case event_kind::move_size_loop:
            if (e.move_size.entering && v.root()) v.popups().close_in(*v.root());
            v.announce(e.move_size.entering ? u"replacementstart" : u"replacementend");
            return true;
        case event_kind::system:
            if (const tool::wchars name = name_of(e.system.notice); !name.is_empty()) v.announce(name, 0, true);
            return true;
        case event_kind::content_scale: {
            constexpr float standard = 96;
            // A scale of 1 stands for 96 dots per inch, so 1.5 gives 144, for each axis on its
            // own.
            v.on_resolution_changed({int(e.content_scale.x * standard), int(e.content_scale.y * standard)});
            return true;
        }
        case event_kind::focus: v.on_activate(e.focus.focused); return true;
        case event_kind::activation:
            if (!e.activation.active && v.root()) v.popups().close_in(*v.root());
            v.invalidate();
            v.announce(u"activate", e.activation.active != 0);
            return true;
        case event_kind::mouse_button:
            if (e.button.down) {
                // An open composition is ended before the press is delivered, so its text is
                // settled before the press can move the focus or the caret.
                v.keyboard().end_composition();
                bring_keyboard(v);
            }
            // What the last press or key has begun is to be seen by this one.
            v.update();
            return take_mouse(v, e, window);
        case event_kind::scroll:
        case event_kind::cursor_position:
        case event_kind::cursor_enter: return take_mouse(v, e, window);
        case event_kind::context_menu: return open_context_menu(v, read_place(e, window));
        case event_kind::hit_test: return find_frame_area(v, e);
        case event_kind::adjust_sizing: return v.adjust_sizing_rectangle(e.sizing.edge, e.sizing.rectangle);
        case event_kind::update:
            // When update returns true, the view is woken for another round.
            if (v.update()) v.wake();
            return true;
        case event_kind::key:
            // Whoever types has finished clicking, and writes into what a double click has opened.
            if (e.key.action != wing::key_action::release) v.mouse().end_clicks();
            v.update();
            return take_key(v, e);
        case event_kind::character: return take_key(v, e);
        case event_kind::text_input: take_text(v, e); return true;
        case event_kind::gesture: return take_gesture(v, e);
        default: return false;
    }
}

}  // namespace html
