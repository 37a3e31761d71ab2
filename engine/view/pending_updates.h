// What has to be restyled, laid out and repainted, gathered until the next commit.
#pragma once

#include "dom/element.h"
#include "foundation/dictionary.h"
#include "graphics/geometry.h"

namespace html {

struct content_change {
    tool::weak_handle<html::element> element;
    int reasons = 0;
};

struct pending_updates {
    tool::array<tool::weak_handle<element>> restyle;   // each lost its style
    tool::array<tool::weak_handle<element>> relayout;  // each keeps its size, whatever changes inside
    tool::array<tool::weak_handle<element>> bring_into_view;
    tool::dictionary<int, content_change> content;  // by the element's uid
    gool::rect dirty_area;
    bool committing = false;
};

}  // namespace html
