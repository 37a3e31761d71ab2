// Elements with a native window of their own, which lies in that of their view.
#pragma once

#include "platform/desktop/hosted_window.h"
#include "platform/desktop/window_frames.h"
#include "platform/wing/window.h"

#include <optional>

namespace xwing {

// The behavior "windowed". Where there can be no such window, the element is painted like any other.
class windowed_element final : public tool::resource_x<windowed_element, hosted_window>,
                               public wing::window_controller {
public:
    windowed_element() : resource_x(wing::native_id{}, draw) {}
    tool::string name() const override { return "windowed"; }

    bool attached(html::view&, html::element&) override;
    void detached(html::view*, html::element&) override;

    // True while somebody else than the element's own window paints. Its outline belongs to the page around it.
    bool draw_background(html::view&, html::element&, gool::graphics&, gool::point) override { return leaves_it(); }
    bool draw_content(html::view&, html::element&, gool::graphics&, gool::point) override { return leaves_it(); }
    bool draw_foreground(html::view&, html::element&, gool::graphics&, gool::point) override { return leaves_it(); }

    // wing::window_controller
    void attach_window(wing::window&) override;
    void detach_window() override;
    bool on_window_event(wing::window_event&) override;
    tool::resource& controller_object() override { return *this; }

private:
    void open(html::view&, html::element&);
    bool leaves_it();
    bool paint(gool::rect uncovered);

    tool::handle<html::view> view_;  // while the window is open
    tool::weak_handle<html::element> element_;
    tool::handle<wing::window> window_;
    std::optional<window_frames> frames_;
    bool is_painting_ = false;
};

void register_windowed_element();

}  // namespace xwing
