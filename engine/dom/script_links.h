// The tree tells scripts of nodes that come and go, without knowing any.
#pragma once

namespace html {

class node;

// One for each thread that runs scripts for pages; null on the others.
class script_links {
public:
    static thread_local script_links* current;

    // The node got a place in a tree, or lost it, or its view has let go of it.
    virtual void place_changed(node&) = 0;
    // A popup: it has no place, but lasts until it is unbound.
    virtual void kept_by_page(node&) = 0;

protected:
    ~script_links() = default;
};

inline void tell_scripts_of_place(node& n) {
    if (script_links::current) script_links::current->place_changed(n);
}

}  // namespace html
