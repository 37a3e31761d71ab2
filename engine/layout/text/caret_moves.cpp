// How a caret moves through an element: by characters, words, lines and pages.
#include "foundation/patience.h"
#include "foundation/unicode_case.h"
#include "layout/layout_flow.h"
#include "layout/positioned_elements.h"
#include "layout/text/caret_geometry.h"
#include "layout/text/text_places.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "view/view.h"

#include <optional>

#include <unicode/uchar.h>

namespace html {

namespace {

enum class letter { blank, word, other };

// Names in programs have "_", and many scripts write vowels as marks.
letter class_of(char16_t c) {
    const bool is_mark = c >= 0x300 && U_MASK(u_charType(c)) & U_GC_M_MASK;
    if (tool::uchar::is_letter_or_digit(c) || c == '_' || is_mark || (c >= 0xD800 && c < 0xE000)) return letter::word;
    return tool::uchar::is_space(c) ? letter::blank : letter::other;
}

class caret_mover {
public:
    caret_mover(view& v, element& scope) : view_(v), scope_(scope) {}

    bool move(bookmark& at, caret_move how, gool::point goal) {
        element* paragraph = at.node->closest_block(view_);
        const bool is_rtl = (paragraph ? *paragraph : scope_).used_style(view_).direction == direction::rtl;
        switch (how) {
            case caret_move::forward: return step(at, !is_rtl);
            case caret_move::backward: return step(at, is_rtl);
            case caret_move::next: return step(at, true);
            case caret_move::previous: return step(at, false);
            case caret_move::next_stop: return step(at, !is_rtl, true);
            case caret_move::previous_stop: return step(at, is_rtl, true);
            case caret_move::up: return step_line(at, goal, towards::top) || leave_box(at, false);
            case caret_move::down: return step_line(at, goal, towards::bottom) || leave_box(at, true);
            case caret_move::page_up: return step_page(at, goal, towards::top);
            case caret_move::page_down: return step_page(at, goal, towards::bottom);
            case caret_move::start: return go_to_end(at, false);
            case caret_move::end: return go_to_end(at, true);
            default: return move_in_text(at, how);
        }
    }

private:
    bool accepts(const bookmark& at) const {
        return at.is_inside(scope_) && (!at.node->is_atomic() || at.node->is_at_start(at) || at.node->is_at_end(at));
    }

    // A name of the place inside the scope, whose edge may lie in mid-text.
    bookmark name_inside(const text_places& places, int place) const {
        bookmark name = places.name(place);
        if (name.is_valid() && !accepts(name)) name = places.name_by_next(place);
        return name.is_valid() && accepts(name) ? name : bookmark();
    }

    // ---- Character by character

    bool step(bookmark& at, bool forwards, bool before_side = false) const {
        bookmark now = at;
        while (!tool::patience::is_over()) {
            const bookmark last = now;
            if (element* block = find_text_around(view_, now)) {
                if (bookmark found = step_in_text(*block, now, forwards); found.is_valid()) {
                    at = found;
                    return true;
                }
            } else {
                pass(now, forwards);
            }
            // In a tree that no markup could give, the way may lead back.
            const int progress = bookmark::compare(now, last);
            if (!accepts(now) || (forwards ? progress <= 0 : progress >= 0)) return false;
            if (stands_at(now, before_side)) {
                at = now;
                return true;
            }
        }
        return false;
    }

    // To the next place of the text; or else out of it, or into an element that stands in it.
    bookmark step_in_text(element& block, bookmark& now, bool forwards) const {
        const text_places places(view_, block);
        if (!places.is_none()) {
            for (int place = places.of(now);;) {
                element* object = places.object(forwards ? place : place - 1);
                if (object && !is_crossed_whole(view_, *object)) {
                    now = forwards ? object->start_position() : object->end_position();
                    return {};
                }
                if (!places.step(place, forwards)) break;
                if (bookmark found = name_inside(places, place); found.is_valid()) return found;
            }
        }
        const node* edge = &block;
        // An anonymous block isn't in the tree: its nodes are.
        if (block.is_synthetic() && block.tag == tag::text && block.layout().text) {
            const tool::array<tool::handle<node>>& nodes = block.layout().text->nodes;
            if (!nodes.is_empty()) edge = (forwards ? nodes.back() : nodes.front()).get();
        }
        now = edge->position_in_parent(forwards);
        return {};
    }

    void pass(bookmark& now, bool forwards) const {
        const tool::handle<node> n = now.node;
        const element* e = n->as_element();
        char16_t passed = 0;
        if (!e || !is_crossed_whole(view_, *e))
            forwards ? n->next_char(now, passed) : n->prev_char(now, passed);
        else if (forwards)
            now = e->is_at_end(now) ? e->position_in_parent(true) : e->end_position();
        else
            now = e->is_at_start(now) ? e->position_in_parent(false) : e->start_position();
    }

    // Where a text begins, or goes on, its place has a name of its own.
    bool stands_at(bookmark& now, bool before_side) const {
        element* block = find_text_around(view_, now);
        if (!block) return now.node->is_caret_stop(now, before_side);
        const text_places places(view_, *block);
        bookmark found = places.is_none() ? bookmark() : name_inside(places, places.of(now));
        if (!found.is_valid()) return false;
        now = found;
        return true;
    }

    bool go_to_end(bookmark& at, bool last) const {
        bookmark found = last ? scope_.end_position() : scope_.start_position();
        if (!stands_at(found, false) && !step(found, !last)) return false;
        at = found;
        return true;
    }

    // ---- In one paragraph

    bool move_in_text(bookmark& at, caret_move how) const {
        element* block = find_text_around(view_, at);
        if (!block) return false;
        const text_places places(view_, *block);
        if (places.is_none()) return false;
        int place = places.of(at);
        bool ends_line = false;
        switch (how) {
            case caret_move::word_start: place = find_word_end(places, place, false); break;
            case caret_move::word_end: place = find_word_end(places, place, true); break;
            case caret_move::paragraph_start: place = 0; break;
            case caret_move::paragraph_end: place = places.last(); break;
            case caret_move::line_start:
            case caret_move::line_end: {
                glyph_box glyph;
                if (!places.text().glyph_at(view_, places.edge_of(at).unit, glyph)) return false;
                const placed_line& line = places.text().lines().at(glyph.line);
                ends_line = how == caret_move::line_end;
                place = ends_line ? places.end_of(line) : line.start;
                break;
            }
            default: return false;
        }
        // Nothing can stand in generated text or beside a float: then the nearest place on the way.
        bookmark found = ends_line ? places.name(place, true) : name_inside(places, place);
        const bool back = how == caret_move::paragraph_end || ends_line;
        while (!found.is_valid() && places.step(place, !back)) found = name_inside(places, place);
        if (!found.is_valid() || !accepts(found)) return false;
        at = found;
        return true;
    }

    // Over blanks first, then over one word, or over one of the other characters. At the end of a word already, the
    // place stays.
    static int find_word_end(const text_places& places, int place, bool forwards) {
        // An apostrophe between two letters belongs to their word, and a sign between two digits to their number.
        auto kind_of = [&](int n) {
            const char16_t c = places.unit(n);
            const auto is_between = [&](auto&& fits) {
                return n && n + 1 < places.last() && fits(places.unit(n - 1)) && fits(places.unit(n + 1));
            };
            const bool joins = c == '\'' || c == u'’'
                                   ? is_between([](char16_t beside) { return class_of(beside) == letter::word; })
                                   : (c == '.' || c == ',') && is_between(tool::uchar::is_digit);
            return joins ? letter::word : class_of(c);
        };
        auto ahead = [&](int n) { return kind_of(forwards ? n : n - 1); };
        auto behind = [&](int n) { return kind_of(forwards ? n - 1 : n); };
        const int limit = forwards ? places.last() : 0;
        if (place == limit || (behind(place) == letter::word && ahead(place) != letter::word)) return place;
        while (place != limit && ahead(place) == letter::blank) places.step(place, forwards);
        if (place == limit) return place;
        const letter kind = ahead(place);
        do places.step(place, forwards);
        while (place != limit && kind == letter::word && ahead(place) == kind);
        return place;
    }

    // ---- Line by line. Positions are compared in the coordinates of the area that is searched.

    struct line_span {
        int top = 0, bottom = 0;
    };

    line_span line_of(const bookmark& at, element& area) const {
        element* block = find_text_around(view_, at);
        caret_info caret;
        if (block && get_text_caret(view_, *block, at, caret)) {
            const int y = layout::get_offset_from(view_, *block, area).y - block->layout().content_offset.y;
            return {y + caret.line_top, y + caret.line_bottom};
        }
        element* box = at.node->as_element() ? at.node->as_element() : at.node->layout_container();
        if (!box) return {};
        const int y = layout::get_offset_from(view_, *box, area).y, end = y + box->layout().height;
        if (at.node != box || box->is_atomic()) return {y, end};
        return at.is_at_element_end() ? line_span{end, end + 1} : line_span{y - 1, y};
    }

    // The nearest around it that scrolls by itself; positioned ones keep the caret to themselves.
    element& area_around(element* e) const {
        while (e && e != &scope_ && !e->is_out_of_flow(view_) && !e->used_style(view_).clips_overflow())
            e = e->layout_parent();
        return e ? *e : scope_;
    }

    // Further that way, where another position is the nearest, if there is any. A box may be a million pixels high.
    std::optional<int> end_of_answer(const bookmark& found, element& area, gool::point from, towards side) const {
        constexpr int furthest = 1 << 30;
        const int way = side == towards::bottom ? 1 : -1;
        const auto is_same = [&](int distance) {
            return find_position(view_, area, {from.x, from.y + way * distance}, side) == found;
        };
        int reach = 1, same = 0;
        for (; is_same(reach); reach *= 2) {
            if (reach == furthest) return std::nullopt;
            same = reach;
        }
        while (reach - same > 1) {
            const int middle = same + (reach - same) / 2;
            (is_same(middle) ? same : reach) = middle;
        }
        return from.y + way * reach;
    }

    bool step_line(bookmark& at, gool::point goal, towards side) const {
        if (!accepts(at)) return false;
        const bool down = side == towards::bottom;
        element* area = &area_around(at.node->is_element() ? at.node->as_element() : at.node->layout_container());
        line_span from = line_of(at, *area);
        int y = area->view_to_local(view_, goal).y;
        y = down ? std::max(y, from.bottom) : std::min(y, from.top - 1);
        while (true) {
            const int x = area->view_to_local(view_, goal).x;
            for (bookmark found;;) {
                found = find_position(view_, *area, {x, y}, side);
                if (!found.is_valid()) break;
                const line_span line = line_of(found, *area);
                if (accepts(found) && (down ? line.top > from.top : line.top < from.top)) {
                    at = found;
                    return true;
                }
                const bool is_beside = down ? line.bottom <= y + 1 : line.top >= y;
                const int next = down ? line.bottom : line.top - 1;
                const std::optional<int> other = is_beside ? end_of_answer(found, *area, {x, y}, side) : next;
                if (!other) break;
                y = *other;
            }
            if (area == &scope_ || area->is_out_of_flow(view_) || !area->layout_parent()) return false;
            element& outer = area_around(area->layout_parent());
            from.top = layout::get_offset_from(view_, *area, outer).y;
            y = down ? from.top + area->layout().height : from.top - 1;
            area = &outer;
        }
    }

    // Above the first line and below the last one, another can begin beside a list or a table.
    bool leave_box(bookmark& at, bool down) const {
        bookmark end = at;
        if (!go_to_end(end, down) || find_text_around(view_, end) || end == at) return false;
        at = end;
        return true;
    }

    bool step_page(bookmark& at, gool::point goal, towards side) const {
        const bool down = side == towards::bottom;
        goal.y += layout::get_client_box(view_, scope_).height() * (down ? 1 : -1);
        return step_line(at, goal, side) || go_to_end(at, down);
    }

    view& view_;
    element& scope_;
};

}  // namespace

bool element::move_position(html::view& v, bookmark& at, caret_move how, gool::point goal) {
    if (!at.is_valid()) return false;
    v.flush_updates();  // a change that waits would take away the blocks of text on the way
    return caret_mover(v, *this).move(at, how, goal);
}

}  // namespace html
