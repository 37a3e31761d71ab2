// What lies between a view and its native window.
#pragma once

#include "graphics/skia/drawing_device.h"
#include "platform/wing/window.h"
#include "view/view.h"

namespace xwing {

class raster_presenter;

// Belongs to its view. While the window is open, it keeps the view as well.
class window_host final : public tool::resource_x<window_host>, public wing::window_controller, xskia::device_view {
public:
    explicit window_host(html::view& v) : view_(v) {}
    std::string_view class_name() const override { return "xwing.window_host"; }

    // Hidden, until it is shown. False when there can be no window.
    bool open(const wing::window_hints&, wing::window* owner = nullptr);
    void show();
    // The page may refuse, unless it is forced. Windows that were opened from this one close with it.
    bool close(bool force = false);

    wing::window* window() const { return window_.get(); }
    void invalidate(gool::rect area);
    void show_cursor(const gool::cursor*);
    void take_title();  // that of the page, if it has one
    void show_caret(html::element* focus, bool takes_text);
    // One step of the view. Milliseconds until the next one is due; -1 when nothing is.
    int update();

    // wing::window_controller
    void attach_window(wing::window&) override;
    void detach_window() override;
    bool on_window_event(wing::window_event&) override;
    tool::resource& controller_object() override { return *this; }

private:
    gool::size client_size() const override { return window_ ? window_->size() : gool::size(); }
    gool::color background_color() const override;
    bool paint(gool::rect area);

    html::view& view_;
    tool::handle<html::view> kept_;  // while the window is open
    tool::handle<wing::window> window_;
    raster_presenter* presenter_ = nullptr;  // of the device
    tool::handle<xskia::drawing_device> device_;
    gool::rect stale_;  // what the page has changed since the last frame
    bool is_painting_ = false;
};

}  // namespace xwing
