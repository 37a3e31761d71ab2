/*
 * Carries an event through the elements of a view and tells them where it lies in their own
 * coordinates. The constructor records the steps from the target up; sink walks them from the top
 * down, while bubble climbs the tree as it is by then and uses a recorded step where it still
 * fits. Both pass through give, which sets the place and calls the element. Places are worked out
 * once, when first needed, so one event_way serves one position. Both walks end when the view gets
 * another page.
 */
#include "view/events/event_way.h"

#include "dom/document.h"
#include "foundation/scope.h"
#include "layout/layout_record.h"
#include "layout/paint/transform_painting.h"
#include "layout/positioned_elements.h"
#include "view/events/delivery.h"
#include "view/page_rights.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html {

// Whoever lays it out: a picture in a link is a part of that, and not only of the paragraph.
element* event_parent(const element& e) {
    return e.stored_state().has(element_state::popup) ? e.parent_in_view() : e.style_parent();
}

// Brings both to the same depth, then climbs in step: at depths 5 and 3 the first goes up twice.
// Elements with nothing in common run out together, so the loop ends on two nulls.
element* common_event_parent(element* a, element* b) {
    if (!a || !b) return nullptr;
    if (a == b) return event_parent(*a);
    auto depth_of = [](element* e) {
        int depth = 0;
        for (; e; e = event_parent(*e)) ++depth;
        return depth;
    };
    int difference = depth_of(a) - depth_of(b);
    for (; difference > 0; --difference) a = event_parent(*a);
    for (; difference < 0; ++difference) b = event_parent(*b);
    while (a != b) a = event_parent(*a), b = event_parent(*b);
    return a;
}

bool is_inside_in_view(const element& e, const element& container) {
    const element* at = &e;
    while (at && at != &container) at = event_parent(*at);
    return at;
}

// The control's own popup state is not looked at, as the walk stops there first. It has to be on
// the way up from the target; otherwise any popup up to the root counts.
bool is_in_popup_of(const element& control, const element* target) {
    for (const element* at = target; at && at != &control; at = event_parent(*at)) {
        if (at->stored_state().has(element_state::popup)) return true;
    }
    return false;
}

static bool frames_others(const element* target) {
    return target && view_in(*target) && !is_trusted(target->get_document());
}

static bool is_input(const event& e) {
    constexpr unsigned input = event_group::mouse | event_group::gesture | event_group::exchange | event_group::key;
    return e.group() & input || (e.group() == event_group::behavior && e.code() == behavior_code::context_menu);
}

bool is_input_to_others(const event& e) { return is_input(e) && frames_others(e.target.get()); }

event_way::event_way(view& v, element* target, bool bubbles, element* last)
    : view_(v), page_(v.root()), last_(last), is_of_others_(frames_others(target)) {
    constexpr size_t usual_depth = 64;
    steps_.reserve(usual_depth);
    size_t known = 0;  // to belong to the view: their document tells
    bool is_around_popup = false;
    for (element* e = target; e; e = bubbles && e != last ? event_parent(*e) : nullptr) {
        steps_.push_back({.at = e, .is_around_popup = is_around_popup});
        // Set after the step is stored, so a popup does not count as around itself.
        is_around_popup |= e->stored_state().has(element_state::popup);
        // The last one counts when it stands right above the known steps, though the walk ends
        // before its own document can tell: after 4 known steps, a fifth that is the last makes 5.
        if (e == last && known + 1 == steps_.size()) known = steps_.size();
        if (!e->is_document()) continue;
        if (e->view() != &v) break;
        known = steps_.size();
    }
    if (!bubbles && target && target->view() == &v) known = 1;
    steps_.resize(known);
}

// With the stop at step 3, steps 2, 1 and 0 are told. Without one, or with one that is not on the
// way, the search runs to the end and every step is.
void event_way::sink(event& e, const element* stop) {
    e.code_word |= event::sinking;
    size_t i = 0;
    while (i < steps_.size() && steps_[i].at != stop) ++i;
    while (i-- > 0 && view_.root() == page_) give(e, *steps_[i].at, &steps_[i]);
    e.code_word &= ~unsigned(event::sinking);
}

void event_way::bubble(event& e, const element* stop) {
    tool::handle<element> to = steps_.empty() ? nullptr : steps_[0].at;
    for (size_t i = 0; to && to != stop && view_.root() == page_; ++i) {
        // The count goes along with the climb. Once a handler has moved an element, step and
        // element differ, and the place is asked of the element itself.
        step* known = i < steps_.size() && steps_[i].at == to ? &steps_[i] : nullptr;
        if (!known && to->view() != &view_) break;
        give(e, *to, known);
        to = e.bubbles() && to != last_ ? event_parent(*to) : nullptr;
    }
    e.current_target = nullptr;
}

namespace {

bool has_bars(const element& e) {
    const scroll_ctx* scroll = e.layout().scroll.get();
    return scroll && (scroll->vertical || scroll->horizontal);
}

}  // namespace

// Few elements ask where they are hit: those with behaviors, scroll bars or listeners.
void event_way::give(event& e, element& to, step* known) {
    const bool has_place = e.group() & (event_group::mouse | event_group::gesture | event_group::exchange);
    const tool::auto_state skips(e.skips_scripts, e.skips_scripts || (is_of_others_ && is_input(e)));
    const bool listens = to.behaviors() || is_for_scripts(view_, e) || (has_place && has_bars(to));
    // A move alone changes nothing of an element that it only passes.
    if (!listens && &to != e.target && e.group() == event_group::mouse && e.code() == mouse_code::move) return;
    e.current_target = &to;
    if (has_place && listens) {
        const gool::point local = place_on(known, to, e.view_position());
        switch (e.group()) {
            case event_group::mouse:
                static_cast<event_mouse&>(e).local = local;
                static_cast<event_mouse&>(e).is_from_popup =
                    known ? known->is_around_popup : is_in_popup_of(to, e.target.get());
                break;
            case event_group::gesture: static_cast<event_gesture&>(e).local = local; break;
            // Only exchange is left here, as has_place lets three groups in; a fourth needs its
            // own case, or this cast is wrong.
            default: static_cast<event_exchange&>(e).local = local; break;
        }
    }
    // Looked at before and after, as the flag stays once set: only the element that turned it on
    // may become the handler.
    const bool was_handled = e.is_handled();
    if (to.handle_event(view_, e)) e.code_word |= event::handled;
    if (!was_handled && e.is_handled() && !e.handler) e.handler = &to;
}

gool::point event_way::place_on(step* known, element& e, gool::point in_view) {
    if (!known) return e.view_to_local(view_, in_view);
    if (!has_places_) find_places(in_view);
    if (known->is_flat) return e.view_to_local(view_, in_view);
    return {int(known->place.x), int(known->place.y)};
}

// Mostly the element above it, or the one that lays both of them out.
size_t event_way::find_container(size_t i, const element* container) const {
    // Relies on the steps above having their containers already. The number of steps stands for
    // none.
    size_t above = i + 1;
    if (above >= steps_.size() || steps_[above].at == container) return above;
    above = steps_[above].container;
    if (above < steps_.size() && steps_[above].at == container) return above;
    for (above = i + 1; above < steps_.size() && steps_[above].at != container;) ++above;
    return above;
}

// From the top down, each from that of its container.
void event_way::find_places(gool::point in_view) {
    has_places_ = true;
    for (size_t i = steps_.size(); i-- > 0;) {
        step& here = steps_[i];
        const layout::place where = layout::get_place(view_, *here.at);
        here.container = where.container ? find_container(i, where.container) : steps_.size();
        const step* container = here.container < steps_.size() ? &steps_[here.container] : nullptr;
        // The page of a frame with a view of its own begins there.
        element* const outside = where.container || !here.at->is_document() ? where.container : view_.frame();
        if (!container && outside && outside->view()) {
            const gool::point place = outside->view_to_local(*outside->view(), in_view);
            here.place = {float(place.x), float(place.y)};
        } else {
            here.place = container ? container->place : gool::pointf{float(in_view.x), float(in_view.y)};
            here.is_flat = container && container->is_flat;
        }
        // With the event at 100, 50 and a container at 20, 10, the container gets 80, 40, and a
        // child at 30, 5 inside it gets 50, 35.
        here.place = {here.place.x - float(where.at.x), here.place.y - float(where.at.y)};
        if (gool::affine_t own, back; here.at->has_box() && get_transform(view_, *here.at, {}, own)) {
            // Undone after the offset: doubling about the corner turns 50, 30 into 25, 15. A scale
            // of zero has no inverse, and place_on then asks the element.
            if (own.invert(back))
                here.place = back.map(here.place);
            else
                here.is_flat = true;
        }
    }
}

}  // namespace html
