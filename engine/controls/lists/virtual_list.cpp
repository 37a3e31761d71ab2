/*
 * Keeps a short run of real items out of a much longer list and trades items at its ends as the
 * view moves. Moves that need other items go through extend, which adds some beside those present,
 * or replace, which swaps them all; both ask for them with the event sent by request_items. The
 * counters before_ and after_ tell how many lie outside, so an item's index is before_ plus its
 * place among the elements. Counters and elements have to change together, and show_surroundings
 * then turns the counters into estimated heights. Measuring needs a current layout, hence the
 * flushes around changes.
 */
#include "controls/lists/virtual_list.h"

#include "controls/shared/control_codes.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/input/gestures.h"
#include "view/scrolling/scroll_animator.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"
#include "view/scrolling/scroll_settings.h"
#include "view/view.h"

#include <algorithm>
#include <climits>

namespace html::behavior {

namespace {

// Gliding content that comes to an end asks for more.
class vlist_animator final : public tool::resource_x<vlist_animator, scroll_animator> {
public:
    explicit vlist_animator(tool::handle<vlist_ctl> list) : list_(std::move(list)) {}

protected:
    bool at_top_edge(view& v, element& e) override { return list_->load_beyond(v, e, false); }
    bool at_bottom_edge(view& v, element& e) override { return list_->load_beyond(v, e, true); }

private:
    const tool::handle<vlist_ctl> list_;
};

int scroll_position(const element& list) { return get_scroll_position(list).y; }
int page_height(view& v, element& list) { return get_scroll_info(v, list).page.height; }

int lowest_position(view& v, element& list) {
    const auto [content, page] = get_scroll_info(v, list);
    return content.bottom - page.height;
}

}  // namespace

tool::handle<scroll_animator> vlist_ctl::get_scroll_animator(view&, element&) { return new vlist_animator(this); }

bool vlist_ctl::attached(view& v, element& list) {
    // The work waits in the queue, and the list may be gone by then: the weak handle doesn't keep
    // the element, while the strong one keeps this object for the call.
    v.post([self = tool::handle<vlist_ctl>(this), where = tool::weak_handle<element>(&list)] {
        const call_scope call(*self);
        const tool::handle<element> e = where.lock();
        if (e && e->view() && !self->has_left) self->fill(*e->view(), *e);
    });
    return true;
}

// Works once, and not at all if bring_in came first. It calls extend itself, since load_beyond
// refuses while both counters are zero. A list aligned to its bottom asks for items before its
// start and then shows the lowest of them.
void vlist_ctl::fill(view& v, element& list) {
    if (std::exchange(is_filled_, true)) return;
    const bool from_end = list.used_style(v).get_content_valign() == vertical_align::bottom;
    if (extend(v, list, !from_end, most_at_once()) && from_end) v.scroll_to(list, {0, lowest_position(v, list)}, false);
}

// ---- Asking for items

int vlist_ctl::average_height(view&, element& list) const {
    const element *first = list.first_element(), *last = list.last_element();
    if (!first) return 1;
    // The whole span is divided, so gaps between items count too: 160 items over 4000 pixels give
    // 25. The result is at least 1, because callers divide by it.
    return std::max(1, (last->layout().margin_box().bottom - first->layout().margin_box().top) / list.element_count());
}

// What fills two pages.
int vlist_ctl::usual_request(view& v, element& list) const {
    const int page = page_height(v, list);
    if (!list.first_element() || page <= 0) return most_at_once() / 2;
    // With a page of 600 pixels and items of 25, that is 48, within the bounds of 2 and 80 for a
    // window of 160.
    return std::clamp(2 * page / average_height(v, list), 2, std::max(2, most_at_once() / 2));
}

// Answers whether there are more of them than before.
bool vlist_ctl::request_items(view& v, element& list, int count, where place, tool::value start) {
    const int had = list.element_count();
    event_behavior request(&list, &list, control_code::content_required, count);
    request.data = tool::value::make_map();
    request.data.set_item("length", count);
    request.data.set_item("start", std::move(start));
    request.data.set_item("where", int(place));
    const bool is_handled = v.send_event(request), has_more = list.element_count() > had;
    // Without a handler and without new items the counters stay as they were.
    if (!is_handled && !has_more) return false;
    auto read = [&](const char* name, int& counter, bool is_beyond) {
        const tool::value n = request.data.get_item(name);
        // The side that was asked takes its count from the answer even if that is no number; the
        // other side changes only when a number is given.
        if (n.is_number() || is_beyond) counter = read_count(n);
    };
    read("morebefore", before_, place == where::before);
    read("moreafter", after_, place == where::after);
    return has_more;
}

// At one end of those that are there; as many go at the other. What is seen stays where it is.
bool vlist_ctl::extend(view& v, element& list, bool at_end, int count) {
    v.flush_updates();
    // The item at the growing edge serves as the mark: how far it moves in the layout tells how
    // far the scroll position must follow.
    const tool::handle<element> stays = at_end ? list.last_element() : list.first_element();
    const int position = scroll_position(list), top = stays ? stays->layout().y : 0;
    // The index next to the present ones: with before_ at 100 and 160 elements, 260 at the end or
    // 99 at the start.
    const int start = at_end ? before_ + list.element_count() : before_ - 1;
    // Taken before the request, as the handles must name what was seen before anything moved.
    const visible_items seen = find_visible(v, list);
    if (!request_items(v, list, count, at_end ? where::after : where::before, start)) return false;

    // While it glides, what is seen may lie far behind.
    const auto [first, last] = seen;
    const int present = list.element_count(), surplus = present - window_size_;
    if (surplus > 0 && at_end) {
        // Stops short of the first item seen. With 200 present, a window of 160 and the first one
        // seen at place 30, only 30 of the surplus 40 go, and before_ grows by 30.
        const int gone = first ? std::min(surplus, first->get_element_index()) : surplus;
        // Children may include nodes that aren't elements, so the place among elements is turned
        // into a child index first.
        list.remove_children(0, list.element_at(gone)->index(), &v);
        before_ += gone;
    } else if (surplus > 0) {
        const int kept = last ? std::max(window_size_, last->get_element_index() + 1) : window_size_;
        if (kept < present) list.remove_children(list.element_at(kept)->index(), list.child_count(), &v);
        after_ += present - kept;
    }
    v.flush_updates();
    // The mark itself may have been removed, by the handler or as surplus; then there is nothing
    // to measure by.
    if (stays && stays->parent() == &list) {
        const int moved = stays->layout().y - top;
        show_scroll_position(v, list, {get_scroll_position(list).x, position + moved});
        auto* gliding = tool::as<scroll_animator>(list.find_animator(tool::type_of<scroll_animator>()));
        // A running glide has its own idea of positions and must be shifted by the same distance,
        // or it would pull the view back.
        if (gliding) gliding->content_moved(moved);
    }
    show_surroundings(v, list);
    return true;
}

bool vlist_ctl::load_beyond(view& v, element& list, bool at_end) {
    return (at_end ? after_ : before_) > 0 && extend(v, list, at_end, usual_request(v, list));
}

// The old ones go once others have come.
bool vlist_ctl::replace(view& v, element& list, int count, where place, tool::value start) {
    const tool::array<tool::handle<node>> old(list.children());
    request_items(v, list, count, place, std::move(start));
    int left = 0;
    // Counts the old elements that survived the request. A handler may clear the list itself, so
    // the answer of request_items, which compares totals, can't tell whether new ones came.
    for (const tool::handle<node>& one : old) left += one->is_element() && one->parent() == &list;
    if (list.element_count() == left) return false;
    for (const tool::handle<node>& one : old) {
        if (one->parent() == &list) one->remove(true, &v);
    }
    v.flush_updates();
    show_surroundings(v, list);
    return true;
}

// As if all others were as high as those that are there.
int vlist_ctl::height_of(view& v, element& list, int items) const {
    // Computed in 64 bits: 1 << 28 items of 25 pixels would overflow an int. The cap leaves room
    // for adding such heights.
    return int(std::min<int64_t>(int64_t(items) * average_height(v, list), INT_MAX / 4));
}

void vlist_ctl::show_surroundings(view& v, element& list) {
    set_surroundings(v, list, height_of(v, list, before_), height_of(v, list, after_));
}

// Before it has a size, nobody knows how high its items are.
void vlist_ctl::on_size(view& v, element& list) { show_surroundings(v, list); }

// ---- Scrolling

bool vlist_ctl::on_scroll_range(view&, element&, int& ends) {
    constexpr int top = 1, bottom = 2;
    // An end counts as one only when nothing is left beyond it: with ends at 3 and only after_
    // above zero, 1 remains.
    if (before_) ends &= ~top;
    if (after_) ends &= ~bottom;
    return true;
}

bool vlist_ctl::scroll_by(view& v, element& list, gool::point by) {
    return by.y && move_by(v, list, by.y, !v.gestures().is_active() && glides(list, true, "wheel-animation"));
}

bool vlist_ctl::move_by(view& v, element& list, int pixels, bool smooth) {
    // Starts from where a running glide is heading, so that quick turns of the wheel add up.
    const int from = get_scroll_target(list).y;
    int to = int(std::clamp<int64_t>(int64_t(from) + pixels, INT_MIN / 4, INT_MAX / 4)), moved = 0;
    const auto beyond = [&] {
        return std::max(get_scroll_info(v, list).content.top - to, to - lowest_position(v, list));
    };
    // What lies between isn't loaded for a long way; there may be no end to it.
    constexpr int long_way = 20;  // in pages
    // This can't go round in circles: go_to_position comes back here only for distances of up to
    // one page.
    if (beyond() > long_way * std::max(page_height(v, list), 1)) return go_to_position(v, list, to);
    // Nor may there be an end to items that nobody sees, as those of a hidden list.
    constexpr int most_in_vain = 10;
    for (int in_vain = 0, left = beyond(); left > 0 && in_vain < most_in_vain;) {
        const int before = scroll_position(list);
        if (!load_beyond(v, list, pixels > 0)) break;
        // Items that come or go above shift the view, and the target must shift along. From 1000
        // by -300 the target is 700; if loading moves the position by 1200, it becomes 1900.
        moved += scroll_position(list) - before;
        to = from + pixels + moved;
        // Only a pass that brings the target nearer resets the count; items without height, for
        // example, don't.
        in_vain = beyond() < left ? 0 : in_vain + 1;
        left = beyond();
    }
    const gool::point wanted = fit_scroll_position(v, list, {get_scroll_position(list).x, to}, false);
    // The old target in the new coordinates is from + moved; if the fitted one equals it, there is
    // nowhere to go and the answer is false.
    return wanted.y != from + moved && v.scroll_to(list, wanted, smooth);
}

vlist_ctl::visible_items vlist_ctl::find_visible(view& v, element& list) const {
    const int top = scroll_position(list), bottom = top + page_height(v, list);
    visible_items found;
    for (element* e = list.first_element(); e; e = e->next_element()) {
        const gool::rect box = e->layout().border_box();
        // Items seen in part count, those that merely touch an edge don't. Both handles stay null
        // if none is seen.
        if (box.bottom <= top || box.top >= bottom) continue;
        if (!found.first) found.first = e;
        found.last = e;
    }
    return found;
}

// An item near those that are there comes in beside them; for another one, all begins anew around it.
element* vlist_ctl::bring_in(view& v, element& list, int index, bool& is_anew) {
    if (index < 0 || index >= total(list)) return nullptr;
    // Keeps a fill that is still queued from adding items to what is brought in here.
    is_filled_ = true;
    const int half = std::max(1, most_at_once() / 2), count = list.element_count(), all = total(list);
    const bool at_end = index >= before_ + count;
    const int outside = at_end ? index - before_ - count + 1 : before_ - index;
    // Asks for enough to reach the item and go on past it: with before_ at 100, 160 elements and
    // index 270, outside is 11 and 90 are requested.
    if (outside > 0 && outside <= half) extend(v, list, at_end, half + outside - 1);
    if (element* item = list.element_at(index - before_)) return item;

    const int start = std::clamp(all - half + 1, 0, index), was_before = before_, was_after = after_;
    // Set before asking, as these estimates stand unless the handler gives numbers. For index 500
    // of 1000 and a half of 80, before_ is 500 and after_ 420. If nothing new comes, the old
    // counts return.
    before_ = start, after_ = std::max(0, all - start - half);
    is_anew = replace(v, list, half, where::instead, start);
    if (!is_anew) before_ = was_before, after_ = was_after;
    return is_anew ? list.element_at(index - before_) : nullptr;
}

bool vlist_ctl::go_to(view& v, element& list, int index) {
    bool is_anew = false;
    const tool::handle<element> item = bring_in(v, list, index, is_anew);
    if (!item) return false;
    if (is_anew)
        v.scroll_to(list, {get_scroll_position(list).x, item->layout().border_box().top}, false);
    else
        show_in_container(v, list, *item);
    return true;
}

bool vlist_ctl::go_to_end(view& v, element& list) {
    if (after_) {
        // The counts start from zero, and the answer to the request then says how many lie before
        // the last items.
        before_ = after_ = 0;
        replace(v, list, usual_request(v, list), where::before, {});
    }
    v.scroll_to(list, {get_scroll_position(list).x, lowest_position(v, list)}, false);
    return true;
}

// Of the content that is there; what lies outside is estimated.
bool vlist_ctl::go_to_position(view& v, element& list, int position) {
    const auto [content, page] = get_scroll_info(v, list);
    const int above = content.top - position, below = position + page.height - content.bottom;
    if (std::max(above, below) <= page.height) return move_by(v, list, position - scroll_position(list), false);
    const int height = average_height(v, list);
    // With 160 items over 4000 pixels, before_ at 100 and a page of 600, position 10000 lies 6000
    // past the bottom, or 240 items, which gives index 500.
    const int index =
        above > 0 ? before_ - above / height : before_ + list.element_count() + (position - content.bottom) / height;
    return go_to(v, list, std::clamp(index, 0, std::max(0, total(list) - 1)));
}

bool vlist_ctl::take_step(view& v, element& list, int code) {
    const auto [first, last] = find_visible(v, list);
    int index = 0;
    if (code == scroll_code::end) return go_to_end(v, list);
    if (code != scroll_code::home && !first) return false;
    // One less than the number of items seen: with 100 to 123 in view it is 23, so a page forward
    // aims at 146 and a page back at 77.
    const int shown = first ? last->get_element_index() - first->get_element_index() : 0;
    switch (code) {
        case scroll_code::home: break;
        case scroll_code::step_plus: index = index_of(*last) + 1; break;
        case scroll_code::step_minus: index = std::max(0, index_of(*first) - 1); break;
        case scroll_code::page_plus: index = index_of(*last) + std::max(1, shown); break;
        case scroll_code::page_minus: index = std::max(0, index_of(*first) - std::max(1, shown)); break;
        default: return false;
    }
    return index < total(list) ? go_to(v, list, index) : go_to_end(v, list);
}

bool vlist_ctl::handle_scroll(view& v, element& list, event_scroll& s) {
    constexpr int from_animation = 3;
    // Events that the animation causes are left alone, or each step of a glide would start another
    // move.
    if (s.is_sinking() || !s.vertical || s.source_kind == from_animation) return false;
    return s.code() == scroll_code::position ? go_to_position(v, list, s.to) : take_step(v, list, s.code());
}

}  // namespace html::behavior
