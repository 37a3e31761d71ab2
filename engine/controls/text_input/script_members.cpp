// What scripts find at a field: `e.edit.selectRange(0, 3)`, `e.textarea.selectionText`.
#include "view/events/script_members.h"

#include "controls/text_input/text_input.h"

namespace html::behavior {

tool::value text_input::select_all_text(view& v, element&, tool::slice<tool::value>) {
    return run(v, action::select_all);
}

// Nothing, or a place before the text, takes the selection away.
tool::value text_input::select_text(view& v, element&, tool::slice<tool::value> given) {
    // A missing argument and one that is not a number both become -1, which the caller reads as
    // "no place". So `selectRange(2)` gives from 2 and to -1, and clears the selection instead of
    // guessing an end.
    auto place_at = [&](size_t i) { return i < given.length() && given[i].is_number() ? given[i].get_int() : -1; };
    const int from = place_at(0), to = place_at(1);
    // The second number becomes the caret and the first the anchor, so `selectRange(3, 0)` selects
    // the same characters as `selectRange(0, 3)` but leaves the caret in front of them. Places
    // past the end are clamped in place(): in a text of five, 99 means 5.
    return from < 0 || to < 0 ? select(v, {}) : select_range(v, from, to);
}

tool::value text_input::remove_selected_text(view& v, element&, tool::slice<tool::value>) {
    return delete_selection(v);
}

tool::value text_input::write_text(view& v, element&, tool::slice<tool::value> given) {
    return !given.is_empty() && insert(v, given[0].to_string(), edit_reason::inserted);
}

// The caret goes to the end first, because write_text has no place of its own and works where the
// caret is. If that selection is refused, nothing is written. Without an argument the caret still
// moves, and the answer is false.
tool::value text_input::append_text(view& v, element& e, tool::slice<tool::value> given) {
    const int end = int(text().length());
    return select_range(v, end, end) && write_text(v, e, given).get_bool();
}

tool::value text_input::get_selection_start(view&, element&) { return selection_start(); }
tool::value text_input::get_selection_end(view&, element&) { return selection_end(); }
tool::value text_input::get_selection_text(view&, element&) { return tool::ustring(selected()); }

namespace {

constexpr script_member field_members[] = {
    script_method<&text_input::select_all_text>("selectAll", 0),
    script_method<&text_input::select_text>("selectRange", 2),
    script_method<&text_input::remove_selected_text>("removeText", 0),
    script_method<&text_input::write_text>("insertText", 1),
    script_method<&text_input::append_text>("appendText", 1),
    script_property<&text_input::get_selection_start>("selectionStart"),
    script_property<&text_input::get_selection_end>("selectionEnd"),
    script_property<&text_input::get_selection_text>("selectionText"),
    script_property<&edit_ctl::get_standalone, &edit_ctl::set_standalone>("isStandalone"),
};
// `isStandalone` has to stay the last entry. textarea_ctl takes the table without its tail, eight
// entries of nine, since the accessors of that property belong to edit_ctl. A shared member added
// below it would be cut off instead.
constexpr size_t of_one_line = 1;  // the last ones

}  // namespace

const script_members* textarea_ctl::members() const {
    static constexpr script_members all{"textarea", {field_members, std::size(field_members) - of_one_line}};
    return &all;
}

const script_members* edit_ctl::members() const {
    static constexpr script_members all{"edit", {field_members, std::size(field_members)}};
    return &all;
}

}  // namespace html::behavior
