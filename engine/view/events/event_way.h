// The way of an event: from the root of its view down to the target, and back up.
#pragma once

#include "view/events/event_records.h"

#include <vector>

namespace html {

// Whom an event reaches next: what starts inside a popup goes on in the element that opened it.
element* event_parent(const element&);
// The deepest one that the events of both pass; for one and the same element, the one above it. Null when there is
// none.
element* common_event_parent(element*, element*);
bool is_inside_in_view(const element&, const element& container);  // or the container itself
bool is_in_popup_of(const element&, const element* target);                // that was opened from inside the element

// What a stranger's page sends ends at its frame, and the question whether a framed page may go ends with that page;
// null for all other events. What people do in it goes on.
element* last_to_hear(const event&);

// Its target belongs to a stranger, and stands nowhere: there is nobody around it, and the window isn't his.
bool is_loose_of_stranger(const event&);

// A stranger's script says that people have done something. The frame does what that means, and nobody else around the
// page hears of it.
bool is_pretended(const event&);

// Whoever is around the frame of a stranger's page takes that frame for the target, and knows nothing of what lies in
// it.
class target_behind {
public:
    target_behind(element* frame, event&);  // null: the target is seen
    ~target_behind();
    target_behind(const target_behind&) = delete;

private:
    event& event_;
    const tool::handle<element> frame_, target_;
};

// What scripts can say otherwise of an event: the key that was typed, the turns of the wheel, who has sent it.
struct event_account {
    event_account() = default;
    explicit event_account(const event&);
    void give_back(event&) const;

    unsigned input = 0;
    tool::handle<element> from;
};

// He and the frame's own listeners get the data as a plain copy: reading them runs no script of that page.
class data_from_stranger {
public:
    // Made once for an event, and again when a handler has answered by other data.
    struct copy {
        tool::value of, made;
        bool is_made = false;
        event_account account;
    };
    data_from_stranger(element* hearing, event&, copy&);  // null: he is no stranger to whoever hears it
    ~data_from_stranger();
    data_from_stranger(const data_from_stranger&) = delete;

private:
    event* const event_;
    const bool skips_scripts_, may_answer_;
    copy& copy_;
    tool::value given_;
};

// The frame in which whoever is asked now sees an element that the event names. The frame's own scripts don't see the
// target either: reading it would run his.
element* seen_by_handler(const event&, element*);

// Handlers may change the tree: the elements on the way down are those that were there at the beginning, and are held;
// the way up follows the tree as it is by then.
class event_way {
public:
    // To the last one, if there is one.
    event_way(view&, element* target, bool bubbles = true, element* last = nullptr);

    element* outermost_frame() const { return steps_.empty() ? nullptr : steps_.back().frame; }
    data_from_stranger::copy plain_data;

    // Up to the stop, which is left out; without one, all of the way.
    void sink(event&, const element* stop = nullptr);
    void bubble(event&, const element* stop = nullptr);

private:
    struct step {
        tool::handle<element> at;
        element* frame;        // before the target, or null
        bool is_around;        // a stranger's page, or its frame
        gool::pointf place;    // of the event, in the element's coordinates
        size_t container = 0;  // the step whose coordinates its own place is told in
        bool is_flat = false;  // a transform leaves no room for it
        bool is_around_popup = false;
    };
    void give(event&, element&, element* frame, bool is_around, step*);
    void find_places(gool::point in_view);
    gool::point place_on(step*, element&, gool::point in_view);
    size_t find_container(size_t step, const element*) const;

    view& view_;
    const tool::handle<html::document> page_;
    const tool::handle<element> last_;
    std::vector<step> steps_;  // the target first
    bool has_places_ = false;
};

}  // namespace html
