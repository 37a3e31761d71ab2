// The behavior "webgl": shows what scripts draw through WebGL. Canvases get it in place of their own when a script asks
// for WebGL.
#pragma once

#include "script/webgl/gl_element.h"
#include "script/webgl/webgl_context.h"

namespace qjs {

class webgl_element final : public tool::resource_x<webgl_element, gl_element> {
public:
    explicit webgl_element(bool is_of_canvas = false) : resource_x(0, !is_of_canvas), is_of_canvas_(is_of_canvas) {}

    tool::string name() const override { return is_of_canvas_ ? "graphics" : "webgl"; }
    tool::handle<gool::bitmap> picture() override { return context_ ? context_->read_picture() : nullptr; }
    void draw_picture(gool::graphics& g, const gool::rectf& to) override {
        if (context_) context_->draw_picture(g, to);
    }
    bool attached(html::view& v, html::element& e) override {
        element_ = &e;
        context_ = webgl_context::of(e);
        return gl_element::attached(v, e);
    }
    void detached(html::view*, html::element&) override {
        element_ = nullptr;
        context_ = nullptr;
    }

    // host_members.cpp: for hosts, who know it by its passport. They get what scripts would.
    const fom_passport_t* passport() override;
    tool::value call(const char* method, tool::slice<tool::value> arguments);
    tool::value read(const char* property);

    bool get_drawing_context(html::view&, html::element&, const tool::ustring& type, tool::value&) override;
    bool update_canvas(html::view&, html::element&, const std::function<bool(const tool::value&)>&) override;

private:
    void picture_resized(gool::size s) override {
        if (context_) context_->size = s;
    }
    tool::value context_value(html::view&, html::element&);
    template <class Work>
    tool::value on_context(Work&&);

    const bool is_of_canvas_;
    tool::weak_handle<html::element> element_;
    tool::handle<webgl_context> context_;  // made when a script asks for it; the element keeps it
};

void register_webgl();  // and the drawing areas of hosts

// The answer to getContext() of a canvas that nobody has drawn on yet. False for any other type, and to pages that
// nobody trusts: what they have the card draw couldn't be ended.
bool begin_webgl(html::view&, html::element& canvas, const tool::ustring& type, tool::value& out);

}  // namespace qjs
