// Text that an input method composes for the focused field.
#include "dom/document.h"
#include "view/input/keyboard.h"
#include "view/view.h"

namespace html {

bool keyboard_input::compose(int event_code, const tool::ustring& text, int cursor) {
    const tool::handle<view> keep(&view_);
    const tool::handle<document> page = view_.root();
    if (!page) return false;
    view_update_guard guard(view_);
    event_key e(view_.focus_element() ? view_.focus_element() : page.get(), event_code, 0, 0);
    e.composition_text = text;
    e.composition_cursor = cursor;
    return view_.dispatch_event(e);
}

std::optional<gool::rect> keyboard_input::caret_rect() const {
    const tool::handle<element> focus = view_.focus_element();
    gool::rect caret;
    if (!focus || !any_behavior(focus->behaviors(), [&](ctl& c) { return c.get_caret_rect(view_, *focus, caret); }))
        return {};
    return caret.translated(focus->position_in_view(view_));
}

}  // namespace html
