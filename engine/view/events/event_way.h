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
bool is_in_popup_of(const element&, const element* target);        // that was opened from inside the element

// To a frame in a stranger's page, who has no business with what people do in another one's there.
bool is_input_to_others(const event&);

// Handlers may change the tree: the elements on the way down are those that were there at the beginning, and are held;
// the way up follows the tree as it is by then.
class event_way {
public:
    // To the last one, if there is one.
    event_way(view&, element* target, bool bubbles = true, element* last = nullptr);

    // Up to the stop, which is left out; without one, all of the way.
    void sink(event&, const element* stop = nullptr);
    void bubble(event&, const element* stop = nullptr);

private:
    struct step {
        tool::handle<element> at;
        gool::pointf place;    // of the event, in the element's coordinates
        size_t container = 0;  // the step whose coordinates its own place is told in
        bool is_flat = false;  // a transform leaves no room for it
        bool is_around_popup = false;
    };
    void give(event&, element&, step*);
    void find_places(gool::point in_view);
    gool::point place_on(step*, element&, gool::point in_view);
    size_t find_container(size_t step, const element*) const;

    view& view_;
    const tool::handle<html::document> page_;
    const tool::handle<element> last_;
    const bool is_of_others_;  // input to a frame, whose page is none of the business of a stranger's around it
    std::vector<step> steps_;  // the target first
    bool has_places_ = false;
};

}  // namespace html
