// Every element's boxes as JSON, a line for each: its name, and margin, border and content box in the page's pixels.
#include "examples/render_page/options.h"

namespace {

tool::string box_text(const gool::rect& box) {
    return tool::format("[%d,%d,%d,%d]", box.left, box.top, box.width(), box.height());
}

void write_boxes(html::view& v, html::element& e, tool::string& out) {
    if (!e.is_visible(v)) return;
    constexpr html::origin in_page = html::origin::document;
    if (!out.is_empty()) out += ",\n";
    out += tool::format(R"({"element":"%s","margin":%s,"border":%s,"content":%s})", e.debug_name(),
                        box_text(e.get_margin_box(v, in_page)), box_text(e.get_border_box(v, in_page)),
                        box_text(e.get_content_box(v, in_page)));
    for (const tool::handle<html::node>& child : e.children()) {
        if (html::element* inner = child->as_element()) write_boxes(v, *inner, out);
    }
}

const page_option boxes("--boxes", "every element's boxes, as JSON", [](html::view& v) {
    tool::string lines;
    write_boxes(v, *v.root(), lines);
    return tool::string("[\n") + lines + "\n]\n";
});

}  // namespace
