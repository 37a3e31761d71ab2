// The behavior "webgl": shows what scripts draw through WebGL.
#pragma once

#include "script/webgl/webgl_context.h"
#include "view/events/script_answers.h"

namespace qjs {

class webgl_element final : public tool::resource_x<webgl_element, html::ctl>, public html::script_answers {
public:
    webgl_element();
    static webgl_element* of(const html::element& e) { return tool::as<webgl_element>(e.behaviors()); }

    // What scripts have drawn; null for nothing.
    tool::handle<gool::bitmap> picture() { return context_ ? context_->read_picture() : nullptr; }

    tool::string name() const override { return "webgl"; }
    int control_type() const override { return 39; }  // shared by all that draw their content themselves
    bool query_interface(std::string_view name, void** out) override;
    bool attached(html::view&, html::element&) override;
    void detached(html::view*, html::element&) override;
    void on_size(html::view&, html::element&) override;
    bool intrinsic_width(html::view&, html::element&, int&) override;
    bool intrinsic_height(html::view&, html::element&, int&) override;
    bool draw_content(html::view&, html::element&, gool::graphics&, gool::point) override;

    bool get_drawing_context(html::view&, html::element&, const tool::ustring& type, tool::value&) override;
    bool update_canvas(html::view&, html::element&, const std::function<bool(const tool::value&)>&) override;
    bool get_drawing_size(html::view&, html::element&, gool::sizef&) override;
    bool set_drawing_size(html::view&, html::element&, gool::sizef) override;

private:
    void set_size(gool::size);
    void take_box(const html::element&);
    tool::value context_value(html::view&, html::element&);

    tool::handle<webgl_context> context_;  // made when a script asks for it
    gool::size size_{300, 150};            // of its picture
    bool follows_box_ = false;
};

void register_webgl();

}  // namespace qjs
