// SVG in a page: an SVG element is laid out like a picture, and what it contains is a drawing in its own coordinates.
#pragma once

#include "dom/document.h"
#include "graphics/fit_transform.h"

namespace html {

// Which part of the plane a root shows. The plane's units are device-independent pixels.
struct svg_root_data final : tool::resource_x<svg_root_data> {
    gool::sizef size;  // that the root asks for
    gool::rectf view_box;
    int aspect_mode = gool::fit::centered;
    bool has_view_box = false;

    gool::sizef natural_size() const;

    bool dirty = true;
    tool::handle<const style> measured_with;
    int changes = 0;  // of anything that several shapes may be painted with
    bool has_copies = false;  // of parts that have an id, or patterns: what changes in those shows elsewhere
};

// A picture file, or a page of its own.
class svg_document final : public tool::resource_x<svg_document, document> {
public:
    explicit svg_document(tool::chars url) : resource_x(url, tag::svg) {}
    std::string_view class_name() const override { return "html.svg_document"; }
    bool is_svg_document() const override { return true; }
};

// The nearest root around an element, or the element itself; null outside of SVG.
element* find_svg_root(const element&);
// The record of a root, brought up to date.
svg_root_data& svg_root_of(view&, element& root);
// From the drawing's plane to the root's content box.
gool::affine_t svg_view_transform(view&, element& root);

}  // namespace html
