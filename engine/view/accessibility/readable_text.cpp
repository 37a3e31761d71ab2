/*
 * Flattens the text inside an element into one string of code points and answers questions about
 * places in it. The constructor does the whole walk and fills characters_ and runs_; the queries
 * only read them, so an object made before the page changed no longer fits it. A run ties a
 * stretch of characters to the node and unit where it starts. Runs lie in the order of the page
 * and of their starts, on which the searches depend. Places count code points while bookmarks
 * count UTF-16 units, so conversions add up units within a run.
 */
#include "view/accessibility/readable_text.h"

#include "layout/text/caret_geometry.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/view.h"

#include <algorithm>

namespace html::accessibility {

namespace {

// U+1F600 is one place but two units.
int units_of(char32_t c) { return c > 0xFFFF ? 2 : 1; }
// A no-break space is not among these, so it is never collapsed.
bool is_blank(char32_t c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r' || c == '\f'; }

}  // namespace

readable_text::readable_text(view& v, element& e) : view_(v), element_(&e) { add(e); }

void readable_text::add(element& e) {
    const tool::array<tool::handle<node>> children(e.children());  // styles may bring behaviors, which change them
    for (const tool::handle<node>& child : children) {
        element* inner = child->as_element();
        if (child->is_text())
            add_text(*child);
        else if (inner && inner->tag == tag::br)
            add_character(*child, 0, '\n');
        else if (inner && inner->is_exposed(view_))
            add(*inner);
    }
}

void readable_text::add_text(node& n) {
    const int kept = n.parent()->used_style(view_).white_space.or_default();
    // Depends on the numeric order of the white_space codes: those from pre on keep blanks, except
    // pre_line.
    const bool keeps_blanks = kept >= white_space::pre && kept != white_space::pre_line;
    const element* block = n.text_block();
    const tool::wchars text = n.chars();
    for (tool::wchars rest = text; !rest.is_empty();) {
        // Taken before the code point is popped, so it is the unit where that one begins.
        const int at = int(rest.begin() - text.begin());
        char32_t c = rest.pop_codepoint();
        if (!keeps_blanks && is_blank(c)) {
            // Blanks at the start, behind another blank or first in a block are dropped. This
            // comes before end_block, so blanks between two blocks neither end the one before nor
            // become last_block_.
            const bool begins_line = characters_.empty() || is_blank(characters_.back()) || block != last_block_;
            if (begins_line) continue;
            c = ' ';
        }
        if (block != last_block_) end_block();
        last_block_ = block;
        add_character(n, at, c);
    }
}

// The break behind a block stands where its last text ends.
void readable_text::end_block() {
    // A break that is already there, as from a br, is enough; empty blocks add no lines.
    if (characters_.empty() || characters_.back() == '\n') return;
    if (characters_.back() == ' ') characters_.pop_back();
    node& last = *runs_.back().of;
    // If the blank was all that its run held, the run would now start where the next one does, so
    // it goes. Its node was taken before that, for the break to stand in.
    if (runs_.back().start == characters_.size()) runs_.pop_back();
    add_character(last, int(last.chars().length()), '\n');
}

void readable_text::add_character(node& n, int unit, char32_t c) {
    // A gap in the units starts a new run, too. With "a  b" the second blank is dropped, so b, at
    // unit 3 where 2 was expected, opens a run with start 2 and unit 3.
    if (runs_.empty() || runs_.back().of != &n || next_unit_ != unit) runs_.push_back({characters_.size(), &n, unit});
    characters_ += c;
    next_unit_ = unit + units_of(c);
}

// The last run that starts at or before the place: with starts 0, 4 and 9, place 5 gives index 1.
// It gives 0 also when there are no runs, so callers test for that first.
size_t readable_text::run_at(size_t place) const {
    const auto next = std::ranges::upper_bound(runs_, place, {}, &run::start);
    return next == runs_.begin() ? 0 : size_t(next - runs_.begin()) - 1;
}

bookmark readable_text::position_of(size_t place) const {
    if (runs_.empty()) return element_->start_position();
    const run& r = runs_[run_at(place)];
    int unit = r.unit;
    // Places beyond the end stop behind the last character.
    for (size_t i = r.start; i < std::min(place, size()); ++i) unit += units_of(characters_[i]);
    return {r.of.get(), unit};
}

size_t readable_text::place_of(const bookmark& at) const {
    if (!at.is_valid()) return 0;
    const run* found = nullptr;
    // The last run of the node that starts at or before the bookmark or, if all start later, its
    // first.
    for (const run& r : runs_) {
        if (r.of == at.node && (!found || r.unit <= at.linear())) found = &r;
    }
    if (!found) {
        // The node has given no text, so the first run that isn't before the bookmark is taken.
        const auto behind = std::ranges::partition_point(
            runs_, [&](const run& r) { return bookmark::compare({r.of.get(), r.unit}, at) < 0; });
        return behind == runs_.end() ? size() : behind->start;
    }
    // Never goes beyond the run: a bookmark among dropped blanks lands where the next run starts.
    const size_t end = found == &runs_.back() ? size() : (found + 1)->start;
    size_t place = found->start;
    for (int unit = found->unit; place < end && unit < at.linear(); ++place) unit += units_of(characters_[place]);
    return place;
}

readable_text::range readable_text::line_at(size_t place) const {
    bookmark start = position_of(place), end = start;
    // A move that fails may have changed its bookmark, so that is computed again.
    if (!element_->move_position(view_, start, caret_move::line_start, {})) start = position_of(place);
    if (!element_->move_position(view_, end, caret_move::line_end, {})) end = position_of(place);
    // Whatever the layout answers, the line includes the place asked for.
    range line{std::min(place_of(start), place), std::max(place_of(end), place)};
    while (line.end < size() && characters_[line.end] == ' ') ++line.end;  // where the line was broken
    if (line.end < size() && characters_[line.end] == '\n') ++line.end;
    return line;
}

gool::rect readable_text::box_of(range r) const {
    const gool::rect box = get_range_box(view_, position_of(r.start), position_of(r.end));
    // An empty range, or one that covers nothing visible, gets the box of the caret at its start.
    return box.is_empty() ? get_caret_rect(view_, position_of(r.start)) : box;
}

element* readable_text::element_at(size_t place) const {
    if (runs_.empty()) return element_.get();
    node& n = *runs_[run_at(place)].of;
    return n.is_text() ? n.parent() : n.as_element();
}

// Joins neighboring runs directly in the same element. In a paragraph with a, then b in an element
// of its own, then c, place 0 gives 0 to 1: c is in the paragraph again, but b lies between.
readable_text::range readable_text::style_run_at(size_t place) const {
    if (runs_.empty()) return {0, 0};
    const element* const own = element_at(place);
    size_t first = run_at(place), last = first;
    while (first > 0 && element_at(runs_[first - 1].start) == own) --first;
    while (last + 1 < runs_.size() && element_at(runs_[last + 1].start) == own) ++last;
    return {runs_[first].start, last + 1 < runs_.size() ? runs_[last + 1].start : size()};
}

}  // namespace html::accessibility
