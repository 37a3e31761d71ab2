// Decides how an element is laid out, and cuts its content into the boxes that its flow arranges.
#pragma once

#include "dom/element.h"

namespace html {

class changed_items;

namespace layout {

// The nodes that are laid out for an element: ::before, its children or the text in their place, ::after. The content
// of children that display nothing but it stands in their place.
tool::array<tool::handle<node>> content_of(view&, const element&);
// The container lays out a box that may stand deeper in the tree, or may have been another one's before.
void take_over(element& container, element& box);

}  // namespace layout

class layout_builder {
public:
    layout_builder(view& v, element& e) : view_(v), element_(e), flow_before_(e.flow_) {}
    void build();
    // The items go their own ways again: whoever lays them out next starts afresh.
    static void release_items(element&);
    // After some children have come or gone: makes their boxes, and keeps the others. False where all have to be made
    // anew. layout/changed_items.cpp
    bool build_changed();
    // An element that isn't in the document, around nodes that are.
    static tool::handle<element> wrap(int tag, element& owner, const tool::array<tool::handle<node>>&);

private:
    struct run {
        tool::array<tool::handle<node>> nodes;
        bool has_content = false;  // anything but white space, hidden and positioned nodes
        bool is_cleared = false;   // ends with a line break that clears floats
    };

    int box_kind();  // a display code; display::none for elements without a box of their own
    int decide_flow(int kind);
    bool is_in_table() const;
    void cut_into_items(int flow);
    void append_boxes(const tool::array<tool::handle<node>>&, int from, bool with_inline_elements);
    bool stands_alone(const changed_items&, node&);
    bool is_block(element&);
    void append_elements(const tool::array<tool::handle<node>>&);
    void put_in_order();
    // What a node is to the text around it: an element that leaves the flow, or is hidden, doesn't cut it.
    enum class part { space, aside, content, box };
    part part_of(node&, bool with_inline_elements);
    run take_run(const tool::array<tool::handle<node>>&, int& at, bool with_inline_elements);
    bool is_one_run();  // all that the element holds, which most do
    void become(int flow);
    void append_run(run&);
    void append_item(tool::handle<element>);
    static void release(element& container, tool::array<tool::handle<element>> items);

    view& view_;
    element& element_;
    const layout_flow* const flow_before_;  // of the last time
};

}  // namespace html
