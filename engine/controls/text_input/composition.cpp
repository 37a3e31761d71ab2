// Text that an input method composes in a field, and what the method asks of the text around it.
#include "controls/shared/composed_text.h"
#include "controls/text_input/text_input.h"
#include "foundation/flag_text.h"
#include "layout/text/caret_geometry.h"
#include "view/input/keyboard.h"
#include "view/view.h"

namespace html::behavior {

bool text_input::uses_input_method() const {
    tool::ustring is_off;
    const bool is_unwanted = read_setting(attr::noime, is_off) && tool::says_yes(is_off);
    return is_editable() && !is_secret() && !is_unwanted;  // they show and remember what they are given
}

// Pages may set what they have known before, again and again, while people write, or cut it off. The word itself is
// theirs when it is done.
bool text_input::shows(tool::wchars value) const {
    const tool::wchars all = text();
    if (value == all || !composition_start.is_valid()) return value == all;
    const int from = position(composition_start), to = position(composition_end), end = int(value.length());
    const tool::wchars before = all.sub_range(0, from), behind = all.skip(size_t(to));
    return value.length() >= before.length() + behind.length() && value.starts_with(before) &&
           value.ends_with(behind) &&
           all.sub_range(from, to).starts_with(value.sub_range(from, end - int(behind.length())));
}

// The word, where a page has written capitals, or a sign before or behind it. Below 0 where it isn't there any more.
int text_input::find_composed(tool::wchars in) const {
    if (!composition_start.is_valid()) return -1;
    const int from = position(composition_start), to = position(composition_end);
    const tool::wchars word = text().sub_range(from, to);
    for (int at : {from, int(in.length()) - int(text().length()) + from}) {
        if (at >= 0 && in.sub_range(at, at + to - from).equals_ignore_case(word)) return at;
    }
    return -1;
}

void text_input::hold_composed(view& v, int from, int length, int cursor) {
    select(v, place(from + cursor));
    composition_start = place(from), composition_end = place(from + length);
    mark_composition(v, {&value_node(), from}, length);
}

// It stands in the text, but may go again whole until it is done.
bool text_input::drop_composition(view& v) {
    if (!composition_start.is_valid()) return false;
    const int from = position(composition_start), to = position(composition_end);
    composition_start = composition_end = {};
    if (from == to) return false;
    replace_text(v, from, to, {});
    text_changed(v);
    caret = anchor = place(from);
    return true;
}

bool text_input::end_word(view& v) {
    const tool::handle<ctl> keep(this);
    if (composition_start.is_valid()) v.keyboard().end_composition();
    drop_composition(v);
    return element_;
}

// For programs, the value is what people see: each change of the word is one. Whether the field takes it, and what
// others make of it, is asked when it is done.
bool text_input::compose(view& v, const event_key& k) {
    const composed_word word = v.keyboard().word();
    if (word == composed_word::none) return true;
    if (!is_editable()) return drop_composition(v), false;
    const tool::handle<ctl> keep(this);
    const tool::ustring& composed = k.composition_text;
    if (composed.is_empty()) {
        if (drop_composition(v)) tell(v, edit_reason::composed);
        return true;
    }
    // What is selected makes room, also what a page has added to the word as a suggestion. Who leaves the word as it is
    // takes that.
    const int behind = position(composition_end);
    const tool::wchars shown = text().sub_range(position(composition_start), behind);
    if (word == composed_word::is_left && !shown.is_empty())
        return insert(v, tool::ustring(shown), edit_reason::composed, tool::ustring(text())), true;
    const bool is_done = word != composed_word::goes_on, stays = is_done && (shown.is_empty() || shown == composed);
    if (!stays && is_range() && selection_start() >= behind)
        has_composed_over_ = remove_range(v, selection_start(), selection_end(), edit_reason::selection_deleted);
    if (is_done) return insert(v, composed, edit_reason::composed), true;
    drop_composition(v);
    if (!element_ || !caret.is_valid()) return true;
    const int from = position(caret), length = composed.length();
    replace_text(v, from, from, composed);
    text_changed(v);
    const int cursor = gool::is_set(k.composition_cursor) ? std::clamp(k.composition_cursor, 0, length) : length;
    hold_composed(v, from, length, cursor);
    tell(v, edit_reason::composed);
    return true;
}

// ---- Questions

bool text_input::get_caret_rect(view& v, element& e, gool::rect& out) {
    if (!caret.is_valid()) return false;
    out = html::get_caret_rect(v, caret).translated(gool::point() - e.position_in_view(v));
    return true;
}

// Of what nobody gets to copy, the others know its length.
tool::ustring text_input::text_for_others(int from, int to) const {
    constexpr char16_t disk = u'•';
    return is_secret() ? tool::ustring(size_t(to_shown(to) - to_shown(from)), disk)
                       : tool::ustring(text().sub_range(from, to));
}

tool::ustring text_input::text_before_caret(view&, element&, int most) {
    return text_for_others(std::max(0, selection_start() - most), selection_start());
}

tool::ustring text_input::text_after_caret(view&, element&, int most) {
    const int from = selection_end(), rest = int(text().length()) - from;
    return text_for_others(from, from + std::min(most, rest));
}

tool::ustring text_input::selected_text(view&, element&) { return text_for_others(selection_start(), selection_end()); }

bool text_input::delete_around_caret(view& v, element&, int before, int after) {
    const int start = selection_start(), end = selection_end();
    const bool deletes_after = after > 0 && delete_range(v, end, end + after, edit_reason::character_deleted);
    const bool deletes_before =
        before > 0 && element_ && delete_range(v, std::max(0, start - before), start, edit_reason::character_deleted);
    return deletes_after || deletes_before;
}

bool text_input::set_selection_range(view& v, element&, int start, int end) { return select_range(v, start, end); }

}  // namespace html::behavior
