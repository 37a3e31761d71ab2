/*
 * Works out what to write into a text so that typed spaces show although the style collapses white
 * space. write_visibly looks at the blanks around the change, decides what should show, and turns
 * spaces into no-break spaces, or back, where that takes it. Whether a blank stands at the edge of
 * a line depends on its neighbours in the tree, which find_beside_in_line looks for across inline
 * elements. Nothing is changed here: the caller gets a text_change to carry out.
 */
#include "controls/editor/core/white_space.h"

#include "controls/editor/core/paragraphs.h"
#include "dom/element.h"
#include "style/computed_style.h"

namespace html::behavior {

namespace {

constexpr char16_t no_break_space = 0xA0;

bool is_collapsible(char16_t c) { return c == ' ' || (c >= 9 && c <= 13); }
bool is_blank(char16_t c) { return is_collapsible(c) || c == no_break_space; }

// Whether a line begins or ends there whatever its width: white space beside it doesn't show.
bool is_at_edge(view& v, const node& n, bool at_end) {
    const node* beside = find_beside_in_line(v, n, at_end);
    // A space at the end of the text in front already shows, so one at the start of this text
    // would collapse into it. The neighbour is never an empty text, so back() has something to
    // read.
    const bool is_collapsed = !at_end && beside && beside->is_text() && is_collapsible(beside->chars().back());
    return !beside || is_collapsed;
}

struct edges {
    bool at_start, at_end;
};

// What shows of a part of the text. A single space at an edge may count, too: that is no indentation, but somebody has
// begun a new line there.
std::u16string visible(std::u16string_view text, size_t from, size_t to, edges e, bool with_single_spaces = false) {
    if (with_single_spaces) {
        const auto stands_alone = [&](size_t at, size_t beside) {
            // The size is asked first, as a text of one character has nothing beside it to look
            // at.
            return text[at] == ' ' && (text.size() == 1 || !is_collapsible(text[beside]));
        };
        if (!text.empty() && stands_alone(0, 1)) e.at_start = false;
        if (!text.empty() && stands_alone(text.size() - 1, text.size() - 2)) e.at_end = false;
    }
    size_t end = text.size();
    while (e.at_end && end > 0 && is_collapsible(text[end - 1])) --end;
    std::u16string shown;
    for (size_t i = from; i < std::min(to, end); ++i) {
        const bool follows_space = i ? is_collapsible(text[i - 1]) : e.at_start;
        if (!is_collapsible(text[i]) || !follows_space) shown += text[i];
    }
    return shown;
}

// So that all of it shows.
std::u16string with_firm_spaces(std::u16string text, edges e) {
    for (size_t i = 0; i < text.size(); ++i) {
        if (!is_blank(text[i])) continue;
        const bool is_at_edge = (!i && e.at_start) || (i + 1 == text.size() && e.at_end);
        // Looks at the character before as already rewritten, so the kinds alternate: three spaces
        // between letters become an ordinary, a no-break and an ordinary one. A no-break space
        // that isn't needed becomes ordinary, too.
        text[i] = is_at_edge || (i && is_collapsible(text[i - 1])) ? no_break_space : u' ';
    }
    return text;
}

bool looks_alike(std::u16string_view a, std::u16string_view b) {
    return std::ranges::equal(a, b, [](char16_t x, char16_t y) { return x == y || (is_blank(x) && is_blank(y)); });
}

}  // namespace

// Climbs out of inline parents when there is no sibling left, and down into inline elements. A
// blank text is only remembered at first: before "b" it is the answer, but before a br or the end
// of the block the answer is null.
const node* find_beside_in_line(view& v, const node& n, bool behind) {
    const node *at = &n, *blank = nullptr;  // white space shows only when something follows
    while (true) {
        const node* beside = behind ? at->next_sibling() : at->prev_sibling();
        if (!beside) {
            at = at->parent();
            if (!at || !stands_in_line(v, *at)) return nullptr;
            continue;
        }
        // Into what it holds; what is empty takes no room.
        while (beside->as_element() && beside->as_element()->has_children() && !beside->is_atomic() &&
               stands_in_line(v, *beside))
            beside = (behind ? beside->children().front() : beside->children().back()).get();
        const element* e = beside->as_element();
        if (!stands_in_line(v, *beside) || (e && e->tag == tag::br)) return nullptr;
        const tool::wchars text = beside->chars();
        const bool is_blank = std::all_of(text.begin(), text.end(), is_collapsible);
        if (beside->is_atomic() || (beside->is_text() && !is_blank)) return blank ? blank : beside;
        if (!blank && !text.is_empty()) blank = beside;
        at = beside;
    }
}

text_change write_visibly(view& v, const text& node, int from, int to, std::u16string_view with) {
    const std::u16string_view all = node.chars();
    const text_change plain{from, to, std::u16string(with), from};
    if (!node.parent() || !node.parent()->used_style(v).collapses_white_space()) return plain;
    // The range grows over all blanks on both sides, and by one more character in front, since a
    // change can make any of them appear or vanish.
    int first = from, last = to;
    while (first > 0 && is_blank(all[size_t(first - 1)])) --first;
    while (last < int(all.size()) && is_blank(all[size_t(last)])) ++last;
    if (first > 0) --first;  // what the white space stands behind
    // The tree is searched only when the range reaches that end of the node; otherwise some other
    // character stands there.
    const edges e{!first && is_at_edge(v, node, false), last == int(all.size()) && is_at_edge(v, node, true)};

    const std::u16string_view old = all.substr(size_t(first), size_t(last - first));
    const size_t cut = size_t(from - first), cut_end = size_t(to - first);
    // Both parts are taken as they showed before the change, so hidden white space of the markup
    // doesn't come to light through it.
    const std::u16string before = visible(old, 0, cut, e), behind = visible(old, cut_end, old.size(), e);
    const std::u16string wanted = before + plain.with + behind;
    std::u16string now = with_firm_spaces(wanted, e);
    // A no-break space that nothing has made necessary is one that somebody wants.
    const std::u16string shown_before = visible(old, 0, old.size(), e);
    // What the old text would look like with only the necessary no-break spaces, to tell those
    // from the ones that somebody wants.
    const std::u16string firm_before = with_firm_spaces(shown_before, e);
    bool is_relieved = false;
    for (size_t i = 0; i < wanted.size(); ++i) {
        if (wanted[i] != no_break_space || now[i] == no_break_space) continue;
        const size_t from_end = wanted.size() - i;
        const bool is_old = i < before.size() || from_end <= behind.size();
        // Characters behind the change are counted from the end, where old and new text agree. The
        // index means nothing for newly written ones, so is_old has to be tested before it is
        // used.
        const size_t at = i < before.size() ? i : firm_before.size() - from_end;
        if (is_old && firm_before[at] == no_break_space)
            is_relieved = true;
        else
            now[i] = no_break_space;
    }
    std::u16string simple(old.substr(0, cut));
    simple += plain.with;
    simple += old.substr(cut_end);
    const std::u16string shown = visible(simple, 0, simple.size(), e);
    const std::u16string meant =
        visible(old, 0, cut, e, true) + plain.with + visible(old, cut_end, old.size(), e, true);
    // A single space at an edge may come to show: "c" typed behind "b " at the end of a line gives
    // "b c" with the plain change. Behind two spaces it doesn't, and the text is rewritten to
    // "bc". A relieved no-break space is written in any case: with one at the end of "ab", typing
    // "c" replaces it by " c".
    if (!is_relieved && (looks_alike(shown, wanted) || looks_alike(shown, meant))) return plain;

    // Only what is another one now.
    std::u16string_view fresh = now, rest = old;
    text_change changed{first, last, {}, first + int(before.size())};
    while (!fresh.empty() && !rest.empty() && fresh.front() == rest.front() && changed.from < changed.place)
        fresh.remove_prefix(1), rest.remove_prefix(1), ++changed.from;
    // Trimming stops at the place of the new text in front and at the end of the replaced range
    // behind, so place stays within the change.
    while (!fresh.empty() && !rest.empty() && fresh.back() == rest.back() && changed.to > to)
        fresh.remove_suffix(1), rest.remove_suffix(1), --changed.to;
    changed.with = fresh;
    return changed;
}

}  // namespace html::behavior
