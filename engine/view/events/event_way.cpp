#include "view/events/event_way.h"

#include "dom/document.h"
#include "foundation/plain_copy.h"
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

bool is_in_popup_of(const element& control, const element* target) {
    for (const element* at = target; at && at != &control; at = event_parent(*at)) {
        if (at->stored_state().has(element_state::popup)) return true;
    }
    return false;
}

// ---- The frames of strangers

namespace {

// Who has the focus is a fact, and no message.
bool is_sent_from(const document& page, const event& e) {
    const element* sender = e.source() ? e.source() : e.is_made ? e.target.get() : nullptr;
    return sender && e.group() != event_group::focus && is_or_holds(page, sender->get_document());
}

// What the engine itself finds, as that a page has come, is true whoever has led to it.
bool is_of_people(const event& e) {
    switch (e.code()) {
        case behavior_code::click:
        case behavior_code::press:
        case behavior_code::change:
        case behavior_code::changing:
        case behavior_code::item_chosen:
        case behavior_code::context_menu_setup:
        case behavior_code::context_menu:
        case behavior_code::navigate:
        case behavior_code::hyperlink_click:
        case behavior_code::access_key:
        case behavior_code::submit:
        case behavior_code::reset: return true;
        default: return false;
    }
}

bool is_input(const event& e) {
    constexpr unsigned input = event_group::mouse | event_group::key | event_group::gesture | event_group::exchange;
    return e.group() & input || (e.group() == event_group::behavior && is_of_people(e));
}

// Events that pages make themselves, under names of their own.
bool is_message(const event& e) {
    return e.group() == event_group::behavior && (e.is_made || e.code() == behavior_code::named);
}

// A stranger may frame the page of another one, and hears nothing of what people type or choose there, nor of what its
// scripts tell each other. What people choose from the program's menus is for the field that they are in, and not for
// the scripts around that.
bool is_kept_from(const element& hearing, const event& e, bool is_around) {
    const document* page = hearing.get_document();
    if (e.group() == event_group::command) {
        const document* menu = e.source() ? e.source()->get_document() : nullptr;
        return page && menu && !may_see(*page, *menu);
    }
    if (!is_around || is_trusted(page)) return false;
    const document* told_in = e.target ? e.target->get_document() : nullptr;
    return is_input(e) || (is_message(e) && !(told_in && may_see(*page, *told_in)));
}

}  // namespace

bool is_loose_of_stranger(const event& e) {
    const element* target = e.target.get();
    if (!target || target->is_connected()) return false;
    const document* page = target->get_document();
    return page ? !is_trusted(page) : target->maker == element::made_by::strangers;
}

element* last_to_hear(const event& e) {
    const document* page = e.target ? e.target->get_document() : nullptr;
    // A page answers for itself whether it may go: those around it stay.
    if (e.group() == event_group::behavior && e.code() == behavior_code::document_close_request && page &&
        page == e.target && page->parent())
        return e.target.get();
    for (; page && page->parent(); page = page->parent()->get_document()) {
        element* frame = frame_of_stranger(*page);
        if (frame && is_sent_from(*page, e)) return frame;
    }
    return nullptr;
}

bool is_pretended(const event& e) {
    if (!e.ends_in_frame || !is_strangers_doing()) return false;
    return e.group() != event_group::behavior || (e.code() != behavior_code::named && (e.is_made || is_of_people(e)));
}

target_behind::target_behind(element* frame, event& e) : event_(e), frame_(frame), target_(e.target) {
    if (frame) e.target = frame;
}

// Handlers may have named another one.
target_behind::~target_behind() {
    if (frame_ && event_.target == frame_) event_.target = target_;
}

event_account::event_account(const event& e) {
    if (e.group() == event_group::mouse) input = static_cast<const event_mouse&>(e).buttons;
    if (e.group() == event_group::key) input = unsigned(static_cast<const event_key&>(e).key_code);
    if (e.group() == event_group::behavior) from = static_cast<const event_behavior&>(e).from;
}

void event_account::give_back(event& e) const {
    if (e.group() == event_group::mouse) static_cast<event_mouse&>(e).buttons = input;
    if (e.group() == event_group::key) static_cast<event_key&>(e).key_code = int(input);
    if (e.group() == event_group::behavior) static_cast<event_behavior&>(e).from = from;
}

data_from_stranger::data_from_stranger(element* hearing, event& e, copy& known)
    : event_(hearing ? &e : nullptr),
      skips_scripts_(e.skips_scripts),
      may_answer_(hearing && is_trusted(hearing->get_document())),
      copy_(known) {
    if (!hearing) return;
    e.skips_scripts |= is_pretended(e);
    // What people do is told as it was, whatever a page on the way has made of it.
    if (known.is_made && is_input(e) && !e.is_handled())
        known.account.give_back(e), e.data = known.of;
    else if (!known.is_made || !(known.of == e.data))
        known = {e.data, tool::plain_copy(e.data), true, {}};
    // Where a page lies may say who the user is: only programs hear of that.
    e.data = given_ = may_answer_ || is_message(e) || is_input(e) ? known.made : tool::value();
}

// Handlers may have answered by the data.
data_from_stranger::~data_from_stranger() {
    if (!event_) return;
    event_->skips_scripts = skips_scripts_;
    copy_.account = event_account(*event_);
    if (event_->data == given_)
        event_->data = copy_.of;
    else if (may_answer_)
        copy_ = {event_->data, event_->data, true, copy_.account};
}

element* seen_by_handler(const event& e, element* named) {
    return outside_of_strangers(named, e.current_target ? e.current_target->get_document() : nullptr);
}

event_way::event_way(view& v, element* target, bool bubbles, element* last) : view_(v), page_(v.root()), last_(last) {
    constexpr size_t usual_depth = 64;
    steps_.reserve(usual_depth);
    size_t known = 0;  // to belong to the view: their document tells
    element *frame = nullptr, *next_frame = nullptr;
    bool is_around_popup = false;
    for (element* e = target; e; e = bubbles && e != last ? event_parent(*e) : nullptr) {
        steps_.push_back({.at = e, .frame = frame, .is_around = frame || e == next_frame});
        steps_.back().is_around_popup = is_around_popup;
        is_around_popup |= e->stored_state().has(element_state::popup);
        if (e == next_frame) frame = e;
        if (e == last && known + 1 == steps_.size()) known = steps_.size();
        if (!e->is_document()) continue;
        if (e->view() != &v) break;
        known = steps_.size();
        next_frame = frame_of_stranger(*e->get_document());
    }
    if (!bubbles && target && target->view() == &v) known = 1;
    steps_.resize(known);
}

void event_way::sink(event& e, const element* stop) {
    e.code_word |= event::sinking;
    size_t i = 0;
    while (i < steps_.size() && steps_[i].at != stop) ++i;
    while (i-- > 0 && view_.root() == page_) give(e, *steps_[i].at, steps_[i].frame, steps_[i].is_around, &steps_[i]);
    e.code_word &= ~unsigned(event::sinking);
}

void event_way::bubble(event& e, const element* stop) {
    tool::handle<element> to = steps_.empty() ? nullptr : steps_[0].at, frame, next_frame;
    for (size_t i = 0; to && to != stop && view_.root() == page_; ++i) {
        step* known = i < steps_.size() && steps_[i].at == to ? &steps_[i] : nullptr;
        if (!known && to->view() != &view_) break;
        if (to->is_document()) next_frame = frame_of_stranger(*to->get_document());
        give(e, *to, frame.get(), frame || to == next_frame, known);
        if (to == next_frame) frame = to;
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
void event_way::give(event& e, element& to, element* frame, bool is_around, step* known) {
    const data_from_stranger data(is_around ? &to : nullptr, e, plain_data);
    const tool::auto_state skips(e.skips_scripts, e.skips_scripts || is_kept_from(to, e, is_around));
    const bool has_place = e.group() & (event_group::mouse | event_group::gesture | event_group::exchange);
    const bool listens = to.behaviors() || is_for_scripts(view_, e) || (has_place && has_bars(to));
    // A move alone changes nothing of an element that it only passes.
    if (!listens && &to != e.target && e.group() == event_group::mouse && e.code() == mouse_code::move) return;
    const target_behind seen(frame, e);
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
            default: static_cast<event_exchange&>(e).local = local; break;
        }
    }
    const bool was_handled = e.is_handled();
    if (to.handle_event(view_, e)) e.code_word |= event::handled;
    if (!was_handled && e.is_handled()) e.handler = &to;
}

gool::point event_way::place_on(step* known, element& e, gool::point in_view) {
    if (!known) return e.view_to_local(view_, in_view);
    if (!has_places_) find_places(in_view);
    if (known->is_flat) return e.view_to_local(view_, in_view);
    return {int(known->place.x), int(known->place.y)};
}

// Mostly the element above it, or the one that lays both of them out.
size_t event_way::find_container(size_t i, const element* container) const {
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
        if (!container && where.container) {
            const gool::point place = where.container->view_to_local(view_, in_view);
            here.place = {float(place.x), float(place.y)};
        } else {
            here.place = container ? container->place : gool::pointf{float(in_view.x), float(in_view.y)};
            here.is_flat = container && container->is_flat;
        }
        here.place = {here.place.x - float(where.at.x), here.place.y - float(where.at.y)};
        if (gool::affine_t own, back; here.at->has_box() && get_transform(view_, *here.at, {}, own)) {
            if (own.invert(back))
                here.place = back.map(here.place);
            else
                here.is_flat = true;
        }
    }
}

}  // namespace html
