// The tree tells scripts of nodes that come and go, and asks what their classes know better, without knowing any.
#pragma once

#include "graphics/geometry.h"

#include <optional>

namespace tool {
class value;
}

namespace gool {
class graphics;
}

namespace html {

class document;
class element;
class node;

enum class painted_layer { background, content, foreground, outline };

// One for each thread that runs scripts for pages; null on the others.
class script_links {
public:
    static thread_local script_links* current;

    // The node got a place in a tree, or lost it, or its view has let go of it.
    virtual void place_changed(node&) = 0;
    // An element with the flag `followed_by_scripts` has come into a page, or is about to leave it. It may only be on
    // its way to another place.
    virtual void page_changed(element&) = 0;
    // A popup: it has no place, but lasts until it is unbound.
    virtual void kept_by_page(node&) = 0;

    // Some script has got hold of it since it came to its place.
    virtual bool is_known(const node&) const = 0;

    // An IMG that isn't shown has its script_picture, or never will have one.
    virtual void picture_arrived(element&) = 0;

    // Of elements with the flags of dom/event_demand.h. False: the class has nothing to say.
    virtual bool get_value(element&, tool::value&) = 0;
    virtual bool set_value(element&, const tool::value&) = 0;
    // In pixels of the page, from the corner of the element's content.
    virtual bool holds_point(element&, gool::pointf) = 0;
    // Whether its script has painted all that there is of the layer. The content box begins at that point.
    virtual bool paint(element&, painted_layer, gool::graphics&, gool::point) = 0;

protected:
    ~script_links() = default;
};

inline void tell_scripts_of_place(node& n) {
    if (script_links::current) script_links::current->place_changed(n);
}

}  // namespace html
