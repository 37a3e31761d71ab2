/*
 * Translates between bookmarks, which name a node and an offset in it, and places, which count the
 * units of a paragraph. The constructor brings the text up to date and then holds plain pointers
 * to the block's flow and paragraph, so an object must not outlive that layout, and is_none has to
 * be asked before the other methods are used. On the way in, the runs are searched in document
 * order with generated ones skipped. On the way out, a place gets its name from the run before or
 * behind it. Places that have no name of their own are stepped over, so that both ways agree.
 */
#include "layout/text/text_places.h"

#include "layout/text/inline_frames.h"

namespace html {

namespace {

bookmark start_of(const text_run& run) { return {run.source.get(), run.node_offset}; }

// Content made by the style has no index among its siblings or hangs below a pseudo-element.
bool is_generated(const node& source) {
    return source.index() < 0 || (source.parent() && source.parent()->pseudo_kind());
}

}  // namespace

text_places::text_places(view& v, element& block) : view_(&v) {
    const tool::handle<element> keep(&block);  // new styles may bring other boxes
    text_flow* flow = ensure_text(v, block);
    // A count of 1 means that only the handle above still holds the block, which has thus been
    // dropped while the styles were brought up to date.
    if (!flow || !flow->paragraph || keep->ref_count() == 1) return;
    if (flow->paragraph->lines().is_empty()) {
        block.ensure_geometry(v);
        // Its text lies in another block now, and nobody else may hold this one any more.
        if (keep->ref_count() == 1 || (block.tag == tag::text && block.layout().item_index < 0)) return;
        // Laying out may have replaced the flow, so it is fetched again and checked once more
        // below.
        flow = ensure_lines(v, block);
    }
    if (!flow || !flow->paragraph || flow->paragraph->lines().is_empty()) return;
    flow_ = flow;
    text_ = flow->paragraph.get();
    // The characters of a placeholder aren't the page's text, so place 0 is the only one there.
    last_ = flow->is_empty_placeholder ? 0 : flow->characters.length();
}

// The first that begins behind a position. Generated content has no place in the order.
const text_run* text_places::find_run_behind(const bookmark& at) const {
    const text_run *from = flow_->runs.begin(), *to = flow_->runs.end();
    while (from != to) {
        // The middle may fall on a generated run, which can't be compared, so the next ordinary
        // one stands in for it. With runs A, G, G, B and a position in A, the middle G leads to B,
        // which lies behind, and the search goes on in the first half. It ends behind A, and the
        // last loop skips both G to return B.
        const text_run *middle = from + (to - from) / 2, *run = middle;
        while (run != to && is_generated(*run->source)) ++run;
        if (run != to && bookmark::compare(start_of(*run), at) <= 0)
            from = run + 1;
        else
            to = middle;
    }
    while (from != flow_->runs.end() && is_generated(*from->source)) ++from;
    return from;
}

int text_places::of(const bookmark& at, bool* shows) const {
    // Steps back from behind the edge of an inline element to the place before it, which has the
    // name. It stops at 0 at the latest, as no unit lies before that.
    int place = find(at, shows);
    while (is_behind_room(place)) --place;
    return place;
}

int text_places::find(const bookmark& at, bool* shows) const {
    if (shows) *shows = flow_->is_empty_placeholder;
    if (!last_) return 0;
    const bookmark place = at.normalized();
    const tool::array<text_run>& runs = flow_->runs;
    const text_run* next = find_run_behind(place);
    // The places beside an element in the text are those of its parent.
    auto is_beside = [&](const text_run* run, bool behind) {
        return run->source->is_element() && run->source->position_in_parent(behind).normalized() == place;
    };
    if (shows) *shows = next != runs.end() && is_beside(next, false);
    const text_run* last = next;
    // Goes back to the nearest ordinary run that begins at or before the position. Without one,
    // the position lies before all text and becomes place 0.
    do {
        if (last == runs.begin()) return 0;
        --last;
    } while (is_generated(*last->source));
    const text_run& run = *last;
    if (run.source == place.node && run.source->is_text()) {
        // A run may cover only part of its node. With node_offset 5, length 4 and text_start 20,
        // offset 7 becomes place 22, while offset 12 lies in text that isn't shown and becomes the
        // end, 24.
        const int offset = place.linear() - run.node_offset;
        if (shows) *shows = offset <= run.length;
        return run.text_start + std::min(offset, run.length);
    }
    if (shows) *shows |= is_beside(&run, true);
    // The position lies in another node or beside an element, so it falls to the end of the run
    // before it. Only the start of an element that is itself a run gives the place before it.
    return run.source == at.node && run.source->is_at_start(at) ? run.text_start : run.text_end();
}

bool text_places::starts_line(int place) const {
    const tool::array<placed_line>& lines = text_->lines();
    const placed_line* line = std::lower_bound(lines.begin(), lines.end(), place,
                                               [](const placed_line& l, int start) { return l.start < start; });
    return line != lines.end() && line->start == place;
}

// Neither generated content nor floats can lend a name to the places at their sides.
const text_run* text_places::nameable(int unit) const {
    const text_run* run = unit >= 0 && unit < last_ ? flow_->run_at(unit) : nullptr;
    if (!run || is_generated(*run->source)) return nullptr;
    const element* object = this->object(unit);
    return object && object->used_style().get_float() ? nullptr : run;
}

// The room at an end of an inline element is no place between two others.
bool text_places::is_behind_room(int place) const {
    // Calls name, which calls this again for the place before. That ends at the first unit that
    // isn't an inline edge, and at place 0, where object gets -1 and returns null.
    const element* room = object(place - 1);
    return room && is_inline_edge(*room) && name(place - 1).is_valid();
}

bookmark text_places::name(int place, bool ends_line) const {
    if (flow_->is_empty_placeholder) return flow_->nodes[0]->start_position();
    if (is_behind_room(place)) return {};
    glyph_box glyph;
    // Inside a glyph of several units there is no place: for one from 4 to 6, place 5 finds the
    // start 4 and gets no name.
    if (place < last_ && (!text_->glyph_at(*view_, place, glyph) || glyph.start != place)) return {};
    // Behind a line break the place belongs to the next line, so the break can't name it.
    const text_run* before = unit(place - 1) == '\n' ? nullptr : nameable(place - 1);
    // The text before is preferred. What follows names the place if there is no text before it, or
    // where a line starts and the caller didn't ask for the end of the previous one.
    if (!before || before->source->is_element() || (!ends_line && starts_line(place))) {
        if (bookmark start = name_by_next(place); start.is_valid()) return start;
    }
    if (!before) return {};
    if (before->source->is_element()) return before->source->position_in_parent(true);
    // Names the last character before the place and says that the position is behind it. With
    // text_start 20 and node_offset 5, place 23 is behind character 7.
    return {before->source.get(), before->node_offset + place - 1 - before->text_start, true};
}

bookmark text_places::name_in(const placed_line& line, int place, bool ends_line) const {
    bookmark found = name(place, ends_line);
    // Looks backwards to the start of the line first, and forwards only if nothing there has a
    // name.
    for (int at = place; !found.is_valid() && step(at, false) && at >= line.start;) found = name(at);
    for (int at = place; !found.is_valid() && step(at, true) && at <= end_of(line);) found = name(at);
    return found;
}

int text_places::end_of(const placed_line& line) const {
    // A wrapped line ends before its hanging blanks. One that ends with a break, or the last one,
    // keeps them: with end 2, end_with_break 5 and the break as unit 4, the result is 4.
    const bool ends_with_break = unit(line.end_with_break - 1) == '\n';
    if (!ends_with_break && line.end_with_break < last_) return line.end;
    return std::max(line.end, line.end_with_break - ends_with_break);
}

bookmark text_places::name_by_next(int place) const {
    const text_run* next = nameable(place);
    if (!next) return {};
    if (next->source->is_element()) return next->source->position_in_parent(false);
    return {next->source.get(), next->node_offset + place - next->text_start};
}

bool text_places::step(int& place, bool forwards) const {
    if (forwards ? place >= last_ : place <= 0) return false;
    glyph_box glyph;
    const bool is_shown = text_->glyph_at(*view_, forwards ? place : place - 1, glyph);
    // At least one unit is taken in either direction, so that loops over step come to an end
    // whatever the glyph says.
    if (forwards)
        place = is_shown ? std::max(glyph.end, place + 1) : place + 1;
    else
        place = is_shown ? std::min(glyph.start, place - 1) : place - 1;
    return true;
}

element* text_places::object(int n) const {
    // An object stands in the text as a unit of value 0. As unit also returns 0 outside the text,
    // the range is checked first.
    if (n < 0 || n >= last_ || unit(n)) return nullptr;
    const text_run* run = flow_->run_at(n);
    return run ? run->source->as_element() : nullptr;
}

text_places::edge text_places::edge_of(const bookmark& at) const {
    const int place = of(at);
    if (!last_ || !place) return {0, false};
    // Behind the last unit nothing follows, so the edge is always that of the unit before.
    // Elsewhere a bookmark at place 10 gives the back of unit 9 if it says so, and otherwise the
    // front of unit 10.
    const bool is_behind = place == last_ || (at.after && unit(place - 1) != '\n');
    return {place - is_behind, is_behind};
}

}  // namespace html
