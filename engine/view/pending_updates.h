// What has to be restyled, laid out and repainted, gathered until the next commit.
#pragma once

#include "dom/element.h"
#include "foundation/dictionary.h"
#include "graphics/geometry.h"
#include "layout/text/changed_text.h"
#include "style/computed_style.h"

#include <utility>

namespace html {

class request;
class view;

struct content_change {
    tool::weak_handle<html::element> element;
    int reasons = 0;
};

struct pending_effect {
    tool::handle<element> of;
    tool::handle<const style> now, before;
};

struct late_request {
    tool::weak_handle<html::element> element;
    void (view::*again)(html::element&);
};

struct size_before {
    tool::weak_handle<html::element> element;
    gool::size size;
};

struct pending_updates {
    tool::array<tool::weak_handle<element>> restyle;   // they, or some below them, lost their styles
    tool::array<tool::weak_handle<element>> relayout;  // each keeps its size, whatever changes inside
    tool::array<changed_text> texts;                   // those around them count as laid out
    // What asks for a new layout of the page moves the boxes around it, but for fields that somebody writes in: here is
    // the place that each had before.
    bool moves_boxes = false;
    tool::array<std::pair<tool::weak_handle<element>, gool::rect>> fields;
    tool::array<tool::handle<request>> requests;  // which came up while the page was in use
    tool::array<pending_effect> effects;
    tool::array<tool::handle<element>> transitions;  // which wait for the sizes that they lead between
    tool::dictionary<int, content_change> content;   // by the element's uid
    gool::rect dirty_area;
    bool recheck_mouse = false;
    bool follows_mouse = false;                       // what it has come to, or left, asks for this layout
    tool::array<late_request> after_layout;           // what came up during it
    tool::array<tool::handle<element>> new_sizes;     // of those that want to hear of it, soon
    tool::dictionary<int, size_before> sizes_before;  // of those whose scripts hear of it, by the element's uid

    bool is_empty() const {
        return restyle.is_empty() && relayout.is_empty() && texts.is_empty() && after_layout.is_empty();
    }
};

}  // namespace html
