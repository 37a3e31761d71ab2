// Steps, pages and ends: what keys, bars and scripts ask of an element that scrolls.
#pragma once

#include "view/events/event_records.h"

namespace html {

// What the element does with a scroll event, after its behaviors; whether it goes anywhere.
bool handle_scroll(view&, element&, event_scroll&);

// The nearest around it, or itself, that has more along this axis than it shows; null when there is none.
element* find_scrolling_container(view&, element*, bool vertical);

// Arrows, pages and ends, for whatever scrolls around the focus.
bool scroll_by_key(view&, int key);

// Where it will stand when it has come to rest: more steps start from there.
gool::point get_scroll_target(const element&);

// At once, and without moving what is around the container.
void show_in_container(view&, element& container, element&);

// Everything around the element moves until it can be seen, or, to its top, as far as it goes.
void bring_into_view(view&, element&, bool to_top, bool smooth);

// What the containers leave of its border box, in the view's coordinates; empty when it has been scrolled away.
gool::rect get_seen_box(view&, element&);

// Tells of the axes that have moved since.
enum class scrolled_by { bar = 2, animation = 3 };  // by the numbers that hosts know them by
void tell_scrolled(view&, element&, gool::point before, scrolled_by = scrolled_by::bar);
// The same behind what there is to tell of new sizes: whoever follows the end of a list would take a longer one for a
// list that was scrolled away from it.
void tell_sizes_and_scrolled(view&, element&, gool::point before, scrolled_by = scrolled_by::bar);

}  // namespace html
