// What elements that OpenGL draws into have in common: the size of their picture, and how it is shown.
#pragma once

#include "graphics/bitmap.h"
#include "view/events/script_answers.h"

namespace qjs {

// The picture has the size of the attributes, or that scripts have set; without a height, it may have that of the box.
class gl_element : public tool::resource_x<gl_element, html::ctl>, public html::script_answers {
public:
    explicit gl_element(unsigned subscription, bool may_follow_box = true)
        : resource_x(draw | size | attribute_change | subscription), may_follow_box_(may_follow_box) {}
    static gl_element* of(const html::element& e) { return tool::as<gl_element>(e.behaviors()); }

    // What has been drawn; null for nothing.
    virtual tool::handle<gool::bitmap> picture() = 0;
    virtual void draw_picture(gool::graphics&, const gool::rectf& to) = 0;

    int control_type() const override { return 39; }  // shared by all that draw their content themselves
    bool query_interface(std::string_view name, void** out) override;
    bool attached(html::view&, html::element&) override;
    void on_size(html::view&, html::element&) override;
    void on_attribute_change(html::view&, html::element&, int attribute) override;
    bool intrinsic_width(html::view&, html::element&, int&) override;
    bool intrinsic_height(html::view&, html::element&, int&) override;
    bool draw_content(html::view&, html::element&, gool::graphics&, gool::point) override;
    bool get_drawing_size(html::view&, html::element&, gool::sizef&) override;
    bool set_drawing_size(html::view&, html::element&, gool::sizef) override;

protected:
    gool::size picture_size(const html::element&);
    virtual void picture_resized(gool::size) {}

private:
    void set_size(gool::size);
    void read_size(html::element&);

    gool::size size_{300, 150};
    const bool may_follow_box_;
    bool follows_box_ = false;
};

}  // namespace qjs
