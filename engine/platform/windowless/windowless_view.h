// A view without a window. Its host sizes it, feeds it, and has it painted on a surface of its own.
#pragma once

#include "foundation/large_pages.h"
#include "graphics/skia/drawing_device.h"
#include "platform/windowless/windowless_application.h"
#include "view/host_callback.h"
#include "view/popups/popups.h"
#include "view/view.h"

#include <algorithm>

namespace lite {

// Lives on the thread of its host. The base is the view that it is apart from that.
template <class Base>
class view final : public tool::resource_x<view<Base>, Base>, public xskia::device_view {
public:
    // The device is the host's function that finds those of OpenGL by their names.
    explicit view(surface_kind kind, void* host_device = nullptr)
        : view::resource_x(&application::instance()), surface_kind_(kind), host_device_(host_device) {
        this->set_window_state(view::state::shown);
    }
    std::string_view class_name() const override { return "lite.view"; }

    surface_kind surface() const { return surface_kind_; }
    gool::size client_size() const override { return Base::client_size(); }
    // The next frame is drawn there.
    void set_host_pixels(const host_pixels& pixels) {
        if (pixels.data != pixels_.data)
            tool::bring_pages(pixels.data, size_t(pixels.stride) * size_t(pixels.size.height));
        pixels_ = pixels;
        release_device();
        this->on_size(pixels.size);
    }
    void release_device() { device_ = nullptr; }

    // All of the page within the area. False when nothing was drawn.
    bool paint_rect(gool::rect area) {
        return draw(area, [&](gool::graphics& g) { this->render(g, area); });
    }
    // One element, at its place, and maybe the popups above it.
    bool render_element(html::element& e, bool with_popups = false) {
        return draw(gool::rect::at({}, client_size()), [&](gool::graphics& g) {
            this->render(g, e);
            if (!with_popups) return;
            for (const tool::handle<html::popup>& p : tool::array(this->popups().shown())) this->render(g, *p->root);
        });
    }

    void set_cursor(tool::handle<gool::cursor> cursor) override {
        if (const tool::handle<html::host_callback> told = cursor ? host_of(*this) : nullptr)
            told->cursor_changed(*this, *cursor);
        Base::set_cursor(std::move(cursor));
    }

    int system_metric(int length_keyword) const override {
        constexpr int css_ppi = 96;
        return lite::system_metric(length_keyword) * std::max(css_ppi, this->pixels_per_inch().width) / css_ppi;
    }
    void set_transparent(bool on) override {
        if (on != this->is_transparent()) release_device();
        Base::set_transparent(on);
    }
    gool::color background_color() const override {
        return this->is_transparent() ? gool::color(0, 0, 0, 0) : gool::color(255, 255, 255);
    }

private:
    bool draw(gool::rect area, const xskia::drawing_device::paint_function& paint) {
        if (!this->can_render()) return false;
        tool::handle<view> keep(this);
        if (!device_) {
            auto context = application::instance().create_window_context(surface_kind_, pixels_, host_device_);
            device_ = new xskia::drawing_device(*this, std::move(context));
        }
        tool::handle<xskia::drawing_device> device = device_;
        return device->render(area.intersect(gool::rect::at({}, client_size())), paint);
    }

    const surface_kind surface_kind_;
    void* const host_device_;
    host_pixels pixels_;
    tool::handle<xskia::drawing_device> device_;
};

}  // namespace lite
