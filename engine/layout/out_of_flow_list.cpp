#include "layout/out_of_flow_list.h"

#include "dom/element_extras.h"
#include "foundation/scope.h"
#include "layout/layout_flow.h"
#include "layout/paint/paint_box.h"
#include "layout/positioned_elements.h"
#include "style/computed_style.h"
#include "view/view.h"

namespace html {

void out_of_flow_list::add(element& box) {
    entries_.push({tool::handle<element>(&box)});
    is_sorted_ = is_laid_out_ = false;
}

void out_of_flow_list::remove(const element& box) {
    entries_.remove_if([&](const entry& e) { return e.box == &box; });
}

void out_of_flow_list::hand_over(element& container) {
    layout_record& l = container.layout();
    if (!l.out_of_flow) l.out_of_flow = std::make_unique<out_of_flow_list>();
    for (const entry& e : std::exchange(entries_, {})) {
        e.box->extras().positioned_container = &container;
        l.out_of_flow->add(*e.box);
    }
}

out_of_flow_list::entry* out_of_flow_list::find(const element& box) {
    // Whoever asks for thousands does so one after the other.
    for (int left = entries_.size(); left; --left) {
        if (++found_ >= entries_.size()) found_ = 0;
        if (entries_[found_].box == &box) return &entries_[found_];
    }
    return nullptr;
}

gool::point out_of_flow_list::entry::get_place(view& v, const element& container) const {
    return box->used_style().position == position::fixed && container.is_document()
               ? offset + container.layout().content_offset
               : offset + layout::get_sticky_offset(v, *box);
}

// Nobody asks where the others stand until they are painted, and there may be hundreds. Those that have left go now: a
// window that nobody sees may never be painted.
void out_of_flow_list::lay_out(view& v, element& container) {
    lay_out_those(v, container, [&](element& e) { return !e.is_attached() || e.is_out_of_flow(v); });
    is_laid_out_ = true;
    are_places_known_ = false;
}

void out_of_flow_list::place_those_in_flow(view& v, element& container) {
    lay_out_those(v, container, [&](element& e) { return !e.is_out_of_flow(v); });
    are_places_known_ = true;
}

// Most are found where the flow has put them: there may be hundreds, whose places nobody has to know then.
static bool stands_elsewhere(view& v, element& e) {
    return e.is_out_of_flow(v) || e.float_side(v) || (e.is_inline(v) && e.layout().out_of_flow) ||
           layout::get_relative_offset(v, e) != gool::point();
}

tool::array<out_of_flow_list::entry> out_of_flow_list::find_moved(view& v, element& container) {
    if (!is_laid_out_) lay_out(v, container);
    if (has_waiting_) lay_out_waiting(v, container);
    const auto find = [&] {
        tool::array<entry> found;
        for (const entry& e : entries_) {
            if (stands_elsewhere(v, *e.box)) found.push(e);
        }
        return found;
    };
    const tool::array<entry> moved = find();
    const auto has_place = [&](const entry& e) { return e.box->is_out_of_flow(v); };
    if (are_places_known_ || std::ranges::all_of(moved, has_place)) return moved;
    lay_out_those(v, container, [&](element& e) { return !e.is_out_of_flow(v) && stands_elsewhere(v, e); });
    return find();
}

template <class Test>
void out_of_flow_list::lay_out_those(view& v, element& container, Test&& test) {
    for (int i = 0; i < entries_.size(); ++i) {
        const bool waits = test(*tool::handle<element>(entries_[i].box));  // which may take entries away
        if (i < entries_.size()) entries_[i].waits = waits;
    }
    lay_out_waiting(v, container);
}

void out_of_flow_list::lay_out_waiting(view& v, element& container) {
    tool::auto_state guard(v.laying_out(), true);  // painting asks for it too
    has_waiting_ = false;
    // Laying one out may add others, whose turn comes in the next round.
    constexpr int most_rounds = 64;
    for (int round = 0; round < most_rounds && lay_out_round(v, container); ++round) {
    }
}

// Where they have been is painted again. Where they belong now is found by whoever asks next.
void out_of_flow_list::recheck_those_in(view& v, element& container, const std::unordered_set<const element*>& changed,
                                        tool::array<tool::handle<element>>& found) {
    for (int i = 0; i < entries_.size(); ++i) {
        const tool::handle<element> box = entries_[i].box;
        const element* at = box.get();
        while (at && !changed.contains(at)) at = at == &container ? nullptr : at->style_parent();
        if (!at) continue;
        entries_[i].waits = has_waiting_ = true;
        is_sorted_ = false;
        if (!box->has_box()) continue;
        found.push(box);
        const gool::point place = entries_[i].get_place(v, container) - gool::point{box->layout().x, box->layout().y};
        v.refresh_element(container,
                          get_placed_paint_box(v, *box).translated(place - container.layout().content_offset));
    }
}

// Fixed boxes may lie in others of the list, and stand where those do.
bool out_of_flow_list::is_inside_waiting(const element& box) {
    if (box.used_style().position != position::fixed) return false;
    for (const element* around = box.layout_parent(); around; around = around->layout_parent()) {
        const element_extras* extras = around->extras_if_any();
        const entry* other = extras && extras->positioned_container.get() ? find(*around) : nullptr;
        if (other && other->waits) return true;
    }
    return false;
}

// Who has met it before an element around it was hidden, or shows something else, doesn't know of that.
static bool is_displayed_in(view& v, element& box, const element& container) {
    const element* inner = nullptr;
    for (element* at = &box; at; inner = at, at = at->style_parent()) {
        const css_content* made = at->generated();
        if (inner && inner->parent() == at && made && made->content) return false;
        if (inner && at->has_box() && at->flow().code() == flow_code::image) return false;
        if (at == &container) return true;
        if (at->used_style(v).is_hidden_or_collapsed()) return false;
    }
    return true;
}

bool out_of_flow_list::lay_out_round(view& v, element& container) {
    bool is_any = false;
    // By index, from the end: some may be taken away meanwhile.
    for (int i = entries_.size() - 1; i >= 0; --i) {
        if (i >= entries_.size() || !entries_[i].waits) continue;
        is_any = true;
        if (is_inside_waiting(*entries_[i].box)) continue;
        entries_[i].waits = false;
        tool::handle<element> box = entries_[i].box;
        entries_[i].is_shown = !box->is_connected() || box->is_shown_as_popup() || is_displayed_in(v, *box, container);
        if (!entries_[i].is_shown) continue;
        gool::point offset;
        if (layout::find_in_flow(v, container, *box, offset)) {
            set_offset(i, *box, offset);
            continue;
        }
        element* current = box->is_connected() && (box->is_positioned(v) || layout::is_raised(box->used_style()))
                               ? box->positioned_container(v)
                               : nullptr;
        if (current != &container) {
            remove(*box);
            if (current)
                layout::lay_out_positioned(v, *current);
            else
                box->extras().positioned_container.reset();
            continue;
        }
        set_offset(i, *box, layout::lay_out_one(v, container, *box));
    }
    return is_any;
}

// It has its place in the list still, unless others have come or gone meanwhile.
void out_of_flow_list::set_offset(int index, const element& box, gool::point offset) {
    entry* now = index < entries_.size() && entries_[index].box == &box ? &entries_[index] : find(box);
    if (now) now->offset = offset;
}

}  // namespace html
