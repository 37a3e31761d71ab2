// Brings children of an element in line with some content. What fits stays, with all that belongs to it.
#pragma once

#include "script/components/component_places.h"
#include "script/components/element_building.h"

namespace qjs {

// Finds or makes a child for each piece, then puts all in their order. Scripts run meanwhile, and may take children
// away.
class child_patch {
public:
    child_patch(const xcontext& c, html::element* place) : c_(c), place_(place) {}

    // All that the element holds.
    void run(const std::vector<content_item>&);
    // What a component shows there, which begins with this child.
    void run_again(const virtual_node& component, html::node& known);
    // Only makes what the component shows, for a place that may still be missing.
    node_list make(const virtual_node& component);

private:
    bool is_text_there(const std::vector<content_item>&) const;
    void show_list(html::node& owner, const node_list& there, const std::vector<content_item>&);
    int show(const hvalue& item, html::node* known);
    int show_component(const virtual_node&, html::node* known);
    void leave(html::node&);
    void remove_leaving();
    void arrange(int from, bool are_all);

    const xcontext& c_;
    const tool::handle<html::element> place_;
    int depth_ = 0;
    node_list shown_, leaving_;
};

}  // namespace qjs
