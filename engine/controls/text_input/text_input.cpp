#include "controls/text_input/text_input.h"

#include "controls/text_input/character_filter.h"
#include "dom/given_values.h"
#include "foundation/debug_output.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "layout/paint/element_painting.h"
#include "layout/text/text_editing.h"
#include "style/computed_style.h"
#include "style/restyle_scope.h"
#include "style/text_direction.h"
#include "view/input/keyboard.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html::behavior {

// ---- What the element holds

node& text_input::value_node() const {
    for (const tool::handle<node>& child : element_->children()) {
        if (child->is_text()) return *child;
    }
    // A script has emptied the element.
    const tool::handle<node> fresh = new html::text;
    element_->insert_child(0, fresh);
    return *fresh;
}

tool::wchars text_input::text() const { return element_ ? value_node().chars() : tool::wchars(); }

// A line break at the end begins a line only where something follows it: several lines end with a text of their own.
bool text_input::holds_only_text() const {
    const tool::slice<tool::handle<node>> children = element_->children();
    const size_t count = is_multiline() ? 2 : 1;
    return children.length() == count && children[0]->is_text() &&
           (count == 1 || children[1]->chars() == tool::wchars(u"\n"));
}

void text_input::hold_text(view& v, tool::wchars markup) {
    const tool::ustring value = with_own_line_ends(markup, is_multiline());
    if (holds_only_text()) return void(element_->children()[0]->set_text(value, &v));
    const tool::handle<node> own = new html::text(value);
    element_->clear(&v);
    element_->append_child(own, &v);
    if (is_multiline()) element_->append_child(new html::text(u"\n"), &v);
}

tool::ustring edit_ctl::initial_text(view&) const {
    const element& e = *root_element();
    const bool goes_on = !e.has_attribute(attr::value) && e.child_count() && e.children()[0]->is_text();
    return goes_on ? e.children()[0]->get_text() : e.get_attribute(attr::value);
}

tool::ustring textarea_ctl::initial_text(view& v) const {
    const tool::slice<tool::handle<node>> children = root_element()->children();
    const size_t count = children.length(), own = count > 1 && children.back()->chars() == tool::wchars(u"\n");
    tool::array<char16_t> all;
    for (size_t i = 0; i < count - own; ++i) children[i]->collect_text(all, &v, true);
    return tool::ustring(all.to_slice());
}

bool text_input::attached(view& v, element& e) {
    if (e.used_style(v).collapses_white_space()) {
        debug_printf(debug_subsystem::markup, debug_severity::rejected,
                     is_multiline() ? "behavior:%s requires white-space:pre or pre-wrap\n"
                                    : "behavior:%s requires white-space:pre or prewrap\n",
                     name());
        return false;
    }
    element_ = &e;
    hold_text(v, initial_text(v));
    was_empty_ = text().is_empty();
    note_unchecked(0, 0, int(text().length()));
    if (is_multiline() && !was_empty_) check_spelling_soon();
    return true;
}

void text_input::detached(view*, element&) {
    element_ = nullptr;
    caret = anchor = drop_caret = composition_start = composition_end = {};
    history_.clear();
}

// A control that takes the focus itself passes on what its caption needs.
element& text_input::focus_holder(element& e) {
    element* control = e.tag == tag::caption ? e.parent() : nullptr;
    const bool has_focus_for_it =
        control && any_behavior(control->behaviors(), [&](ctl& c) { return c.is_focusable(*control); });
    return has_focus_for_it ? *control : e;
}

bool text_input::is_focusable(element& e) { return &focus_holder(e) == &e; }

void text_input::on_attribute_change(view& v, element& e, int attribute) {
    if (attribute == attr::value) set_text(v, e, e.get_attribute(attr::value));
}

// ---- The value, as programs see it

bool text_input::get_value(view& v, element&, tool::value& value) {
    take_over_markup(v);
    return value = tool::ustring(text()), true;
}

// Scripts can put markup into the element. Its text is the value then.
void text_input::take_over_markup(view& v) {
    if (!element_ || !is_multiline() || holds_only_text()) return;
    drop_composition(v);
    history_.clear();
    hold_text(v, initial_text(v));
    caret = anchor = place(0);
    text_changed(v);
    note_unchecked(0, 0, int(text().length()));
    check_spelling_soon();
}

bool text_input::set_value(view& v, element& e, const tool::value& value) { return set_text(v, e, shown_text(value)); }

// Nobody is told: the program that sets a text knows of it. It may set what people may not type: a limit would cut what
// it keeps.
bool text_input::set_text(view& v, element& e, tool::wchars characters) {
    const tool::ustring value = with_own_line_ends(characters, is_multiline());
    if (shows(value)) return true;
    const int word = find_composed(value), cursor = position(caret) - position(composition_start),
              length = position(composition_end) - position(composition_start);
    if (composition_start.is_valid() && word < 0) v.keyboard().drop_composition(true);
    drop_composition(v);
    history_.clear();
    replace_text(v, 0, int(text().length()), value);
    text_changed(v);
    // Who writes at the moment goes on behind the new text.
    caret = anchor = place(has_focus() ? int(value.length()) : 0);
    if (has_focus())
        scroll_to_caret(v);
    else
        set_scroll_position(v, e, {});
    if (word >= 0) hold_composed(v, word, length, cursor);
    if (is_multiline()) check_spelling_soon();
    return true;
}

bool text_input::set_html(view& v, element& e, tool::bytes markup) {
    return set_text(v, e, tool::utf8::to_wide_string(markup));
}

void text_input::replace_text(view& v, int from, int to, tool::wchars with) {
    auto& own = static_cast<html::text&>(value_node());
    const int length = int(own.chars().length());  // another one than before, if a script has put nodes there
    from = std::min(from, length), to = std::clamp(to, from, length);
    if (is_range()) refresh_between(v, anchor, caret);  // what is blue now: its places are others afterwards
    own.replace_chars(from, to, with, nullptr);
    note_unchecked(from, to - from, int(with.length()));
    if (!update_text(v, *element_, own, from, to - from, int(with.length()))) v.request_full_relayout(*element_);
}

void text_input::text_changed(view& v) {
    const bool is_empty = text().is_empty();
    if (std::exchange(was_empty_, is_empty) != is_empty) restyle_scope::content_changed(v, *element_);
    follow_text_direction(v, *element_);
}

// ---- Places in the value and in the page

bookmark text_input::place(int position) const {
    const node& n = value_node();
    const tool::wchars shown = n.chars();
    const int at = std::clamp(to_shown(position), 0, int(shown.length()));
    if (!at || shown[size_t(at - 1)] == '\n') return {&n, at};
    return {&n, at - 1, true};  // where a line wraps, behind the character rather than before the next one
}

int text_input::position(const bookmark& at) const {
    const node& n = value_node();
    const int length = int(n.chars().length());
    if (at.node == &n) return from_shown(std::clamp(at.normalized().linear(), 0, length));
    return at.is_valid() && bookmark::compare(at, n.start_position()) > 0 ? int(text().length()) : 0;
}

// ---- Painting

bool text_input::draw_content(view& v, element& e, gool::graphics& g, gool::point at) {
    if (is_drawing_) return false;
    tool::auto_state drawing(is_drawing_, true);
    tool::auto_state<selection_ctx*> current(v.current_selection, this);
    paint_content(v, e, g, at);
    return true;
}

}  // namespace html::behavior
