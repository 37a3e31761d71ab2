// The behavior of <canvas>: a picture that scripts draw on, and that stays.
#pragma once

#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "script/script_calls.h"
#include "view/events/script_answers.h"

namespace qjs {

// Its pixels are those of the screen. Scripts draw on them at once; a unit is one pixel of the page, whatever the
// screen has. What they have drawn, and in which colours and font, stays with the element wherever that goes, until
// its size is set.
class canvas_element final : public tool::resource_x<canvas_element, html::ctl>, public html::script_answers {
public:
    canvas_element() : resource_x(draw | attribute_change) {}
    static canvas_element* of(const html::element& e) { return tool::as<canvas_element>(e.behaviors()); }

    // Null while nothing has been drawn. It goes on changing.
    static tool::handle<gool::bitmap> picture(const html::element&);

    tool::string name() const override { return "graphics"; }
    int control_type() const override { return 39; }  // shared by all that draw their content themselves
    bool query_interface(std::string_view name, void** out) override;
    void on_attribute_change(html::view&, html::element&, int attribute) override;
    bool intrinsic_width(html::view&, html::element&, int&) override;
    bool intrinsic_height(html::view&, html::element&, int&) override;
    bool draw_content(html::view&, html::element&, gool::graphics&, gool::point) override;

    bool get_drawing_context(html::view&, html::element&, const tool::ustring& type, tool::value&) override;
    bool update_canvas(html::view&, html::element&, const std::function<bool(const tool::value&)>&) override;
    bool get_drawing_size(html::view&, html::element&, gool::sizef&) override;
    bool set_drawing_size(html::view&, html::element&, gool::sizef) override;

private:
    static tool::value context_value(html::view&, html::element&);
};

void register_canvas();

// As long as that object lives, its canvas does.
void keep_canvas(JSContext*, JSValueConst context, html::element&);

// What an element's first behavior says of drawing; null for none. A canvas outside of the page gets its own now.
html::script_answers* drawing_answers(const xcontext&, html::element&);

// In pixels of the page, as the attributes say.
gool::sizef canvas_size(const html::element&);
void set_canvas_size(html::view&, html::element&, gool::sizef);

}  // namespace qjs
