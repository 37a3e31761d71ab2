// The behavior "glesarea": a host draws into it through OpenGL ES.
#pragma once

#include "script/webgl/gl_element.h"
#include "script/webgl/gl_picture.h"

namespace qjs {

// The host asks for a moment with the area's context; its handler gets an event with the number and the data that it
// has asked with, and may use GL until it returns. The number 32 means a frame, which is shown then.
class host_drawing_area final : public tool::resource_x<host_drawing_area, gl_element>, public tool::weakable {
public:
    host_drawing_area() : resource_x(method_calls) {}

    tool::string name() const override { return "glesarea"; }
    tool::handle<gool::bitmap> picture() override { return device_ ? picture_.read(*device_) : nullptr; }
    void draw_picture(gool::graphics& g, const gool::rectf& to) override {
        if (device_) picture_.draw(*device_, g, to);
    }
    void detached(html::view*, html::element&) override;
    bool on_method_call(html::view&, html::element&, html::method_call&) override;

private:
    void call_host(html::view&, html::element&, int number, intptr_t data);

    tool::handle<gl_device> device_;  // from the first call on
    gl_picture picture_;
};

}  // namespace qjs
