// What has to be restyled, laid out and repainted, gathered until the next update.
#pragma once

#include "dom/element.h"
#include "foundation/dictionary.h"
#include "graphics/geometry.h"

namespace html {

// Names one element whose subtree holds all pending work of a kind.
class pending_root {
public:
    // The element, or the nearest that contains both it and what is pending already.
    void merge(element&);
    tool::handle<element> take();
    element* get() const { return root_.get(); }
    bool is_set() const { return root_.get(); }

private:
    tool::weak_handle<element> root_;
};

struct element_update_request {
    tool::weak_handle<html::element> element;
    int kind = 0;
};

struct pending_updates {
    pending_root restyle, relayout, content_changed;
    tool::dictionary<int, int> content_reasons;  // by uid
    tool::array<element_update_request> elements;
    gool::rect dirty_area;
    bool committing = false;
};

}  // namespace html
