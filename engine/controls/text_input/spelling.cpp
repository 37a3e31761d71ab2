// Marks what is misspelt in a field, once the writer pauses.
#include "controls/shared/corrections.h"
#include "controls/text_input/text_input.h"
#include "dom/text_marks.h"
#include "foundation/spell_check.h"
#include "layout/text/text_editing.h"
#include "style/style_bag.h"
#include "view/view.h"

#include <vector>

namespace html::behavior {

bool text_input::is_spell_checked() const { return wants_spelling(*element_, is_multiline()); }

// Does nothing once the field is detached, as element_ is null then. The timer only starts the
// work: what to look at is kept in unchecked_from_ and unchecked_to_.
void text_input::check_spelling_soon() {
    constexpr int pause_ms = 400;
    if (element_ && is_spell_checked()) element_->set_timer(pause_ms, spelling_timer);
}

// A word that grows is looked at when it is done, unless it was wrong already.
void text_input::check_spelling_after(char32_t typed) {
    marked_text wrong;
    if (!tool::uchar::is_letter_or_digit(typed) || find_marked_text(caret, "misspell", wrong)) check_spelling_soon();
}

// Widens one range so that it covers the old rest and the new edit, with its end moved by what the
// edit added or took. With 10 to 20 unchecked, replacing two characters at 5 by six gives 5 to 24.
// A pure deletion at 3 with nothing pending leaves 3 to 3, which is empty but still tells
// check_spelling_now which word to widen to.
void text_input::note_unchecked(int from, int removed, int inserted) {
    const bool is_none = unchecked_from_ >= unchecked_to_;
    unchecked_to_ = std::max(is_none ? 0 : unchecked_to_ + inserted - removed, from + inserted);
    unchecked_from_ = is_none ? from : std::min(unchecked_from_, from);
}

// Whole words, and not too many at a time: a long text is done in steps.
void text_input::check_spelling_now(view& v) {
    const tool::handle<tool::spell_checker> checker = find_spell_checker(v, *element_);
    if (!checker) return;
    auto& own = static_cast<html::text&>(value_node());
    const tool::wchars all = own.chars();
    const int length = int(all.length());
    constexpr int step = 4000;
    // Both ends are held within the text as it is now. Of 10,000 unchecked characters the first
    // step takes 0 to 4000. If that cuts a word, the loops below move the end on to the next
    // space, say 4005, and the next step begins there.
    int from = std::clamp(unchecked_from_, 0, length), to = std::min({unchecked_to_, from + step, length});
    while (from > 0 && !tool::uchar::is_space(all[size_t(from - 1)])) --from;
    while (to < length && !tool::uchar::is_space(all[size_t(to)])) ++to;

    std::vector<bool> is_wrong(size_t(to - from));
    checker->check(tool::ustring(all.sub_range(from, to)),
                   [&](tool::SPELL_CORRECTIVE_ACTION, unsigned start, unsigned count, const tool::ustring&) {
                       // The checker counts from the start of the piece it was given, as is_wrong
                       // does, so from is added only when marks are set.
                       for (unsigned i = start; i < start + count && i < is_wrong.size(); ++i) is_wrong[i] = true;
                   });
    static const uint8_t misspell = mark_registry::id_of("misspell");
    // An inverted range to begin with, so that first < last holds only after some mark has really
    // changed. Otherwise nothing is laid out again.
    int first = to, last = from;
    for (int i = from; i < to; ++i) {
        mark_set marks = own.get_marks(i);
        if (!(is_wrong[size_t(i - from)] ? marks.add(misspell) : marks.remove(misspell))) continue;
        own.set_marks(&v, i, marks);
        first = std::min(first, i), last = i + 1;
    }
    // The same count is given as removed and as inserted, because the characters stay and only
    // their marks differ.
    if (first < last && !update_text(v, *element_, own, first, last - first, last - first))
        v.request_full_relayout(*element_);
    unchecked_from_ = to;
    if (unchecked_from_ < unchecked_to_) element_->set_timer(1, spelling_timer);
}

// ---- Corrections, at the top of the context menu

void text_input::prepare_menu(view& v, event_behavior& setup) {
    place_menu_at_caret(v, *this, setup);
    element& menu = *setup.source();
    // The menu can still hold the corrections of an earlier opening. They go before the check
    // below, so that a field which is no longer editable does not offer them either.
    for (const tool::handle<element>& old : menu.select_all(u".replacement")) old->remove(true, &v);
    if (!is_editable() || !is_spell_checked()) return;
    // The first entry is remembered before corrections are put in, and its index is read
    // afterwards. That places the line between the corrections and the menu's own entries, or at
    // the end if the menu was empty.
    const tool::handle<element> first = menu.first_element(), line = new_menu_part(tag::hr, u"replacement");
    if (!offer_corrections(v, *this, menu)) return;
    menu.insert_child(first ? first->index() : menu.child_count(), line, &v);
}

bool text_input::handle_behavior_event(view& v, element&, event_behavior& what) {
    if (what.is_sinking()) return false;
    if (what.code() == behavior_code::content_change && what.target == element_) take_over_markup(v);
    if (what.code() == behavior_code::context_menu_setup && what.source()) prepare_menu(v, what);
    return is_correction(what) && insert(v, what.target->get_text_content(), edit_reason::inserted);
}

}  // namespace html::behavior
