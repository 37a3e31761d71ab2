// Text that an input method composes for a field.
#include "dom/document.h"
#include "view/in_page.h"
#include "view/input/keyboard.h"
#include "view/input/mouse.h"
#include "view/view.h"

namespace html {

bool keyboard_input::compose(int event_code, const tool::ustring& text, int cursor, wing::text_part converted) {
    const bool goes_on = event_code == event_key::composition_update && !text.is_empty();
    return compose(event_code, text, cursor, converted, goes_on ? composed_word::goes_on : composed_word::is_done);
}

// However a word ends, its field has it as text, and the page has heard of that, before it hears of the end.
bool keyboard_input::compose(int event_code, const tool::ustring& text, int cursor, wing::text_part converted,
                             composed_word word) {
    const tool::handle<view> keep(&view_);
    const tool::handle<document> page = view_.root();
    if (!page) return false;
    view_update_guard guard(view_);
    const bool went_on = std::exchange(is_composing_, word == composed_word::goes_on);
    if (!went_on) composing_in_ = view_.focus_element() ? view_.focus_element() : page.get();
    const in_page field(view_, composing_in_.get());
    if (!field) return false;
    composed_ = text;
    converted_ = converted;
    const auto tell = [&](int code) {
        event_key e(field.get(), code, 0, 0);
        e.composition_text = text;
        e.composition_cursor = cursor;
        e.data = text;
        e.skips_scripts = word == composed_word::is_left && code == event_key::composition_update;
        word_ = word;
        const bool is_handled = view_.dispatch_event(e);
        word_ = composed_word::none;
        return is_handled;
    };
    if (event_code == event_key::composition_start) {
        view_.mouse().end_clicks();  // as by a key, of which nobody hears here
        return tell(event_code);
    }
    const bool is_handled = tell(event_key::composition_update);
    view_.update();  // editors tell of it then
    if (word != composed_word::goes_on && field) tell(event_key::composition_end);
    return is_handled;
}

void keyboard_input::end_composition() {
    if (!is_composing_) return;
    const tool::handle<view> keep(&view_);
    view_.use_input_method(true);  // a window's method forgets it
    leave_word();
}

void keyboard_input::leave_word() {
    if (!is_composing_) return;
    compose(event_key::composition_end, tool::ustring(composed_), gool::unset_int, {}, composed_word::is_left);
}

bool keyboard_input::write(element& field, const tool::ustring& text) {
    end_composition();
    composing_in_ = &field;
    is_composing_ = true;
    return compose(event_key::composition_end, text);
}

void keyboard_input::drop_composition(bool field_stays) {
    composing_in_ = nullptr;
    view_.use_input_method(false);  // what it hands over comes to nobody
    is_composing_ = false;
    if (field_stays) view_.use_input_method(true);
}

std::optional<gool::rect> keyboard_input::caret_rect() const {
    const tool::handle<element> focus = view_.focus_element();
    gool::rect caret;
    if (!focus || !any_behavior(focus->behaviors(), [&](ctl& c) { return c.get_caret_rect(view_, *focus, caret); }))
        return {};
    return caret.translated(focus->position_in_view(view_));
}

}  // namespace html
