// Which positioned elements a container has, and where they stand in it.
#pragma once

#include "dom/element.h"

#include <unordered_set>

namespace html {

// The positioned descendants of a container, in document order until they are sorted for painting.
// Holds its elements: a page may change while it is laid out.
class out_of_flow_list {
public:
    struct entry {
        tool::handle<element> box;
        gool::point offset;  // of its content box, from that of the container
        bool waits = true;   // for its turn in a layout of the list
        bool is_shown = true;
        // In the container's content: fixed elements stay where they are when it is scrolled.
        gool::point get_place(view&, const element& container) const;
    };

    void add(element&);
    void remove(const element&);
    // The container goes, and another one has them until they are asked for again.
    void hand_over(element& container);
    bool is_empty() const { return entries_.is_empty(); }
    entry* find(const element&);

    // In the order of painting: by z-index, then as they stand in the document.
    const tool::array<entry>& in_painting_order(view&, element& container);
    // In no order: those that don't stand where the flow has put them.
    tool::array<entry> find_moved(view&, element& container);
    // Forgets the elements that have left, or belong to another container by now.
    void lay_out(view&, element& container);
    // Something has changed with some elements: those in them may have another container. Adds them to the others.
    void recheck_those_in(view&, element& container, const std::unordered_set<const element*>& changed,
                          tool::array<tool::handle<element>>& found);

private:
    template <class Test>
    void lay_out_those(view&, element& container, Test&&);
    void place_those_in_flow(view&, element& container);
    void lay_out_waiting(view&, element& container);
    bool lay_out_round(view&, element& container);  // answers whether there were any
    bool is_inside_waiting(const element& box);
    void set_offset(int index, const element& box, gool::point);

    tool::array<entry> entries_;
    int found_ = -1;  // last
    bool is_sorted_ = false;
    bool is_laid_out_ = false;       // those that leave the flow
    bool are_places_known_ = false;  // of the others
    bool has_waiting_ = false;       // some that are to be looked at again
};

}  // namespace html
