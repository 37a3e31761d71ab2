// A popup in a native window of its own. The window shows the part of the view's plane where the popup lies.
#pragma once

#include "platform/desktop/cursors.h"
#include "platform/desktop/window_frames.h"
#include "view/popups/popups.h"

#include <optional>

namespace xwing {

// Belongs to its popup, until either of them closes.
class popup_host final : public tool::resource_x<popup_host, html::popup_window>, public wing::window_controller {
public:
    // Where the popup lies by now, and visible. False when there can be no window; without one of the view, there need
    // be none.
    static bool open(html::view&, html::popup&, wing::window* of_view);
    std::string_view class_name() const override { return "xwing.popup_host"; }
    wing::window* window() const { return window_.get(); }

    // html::popup_window
    void invalidate(gool::rect in_view) override;
    void follow() override;
    void take_traits() override;
    void close() override;
    void show_cursor(const gool::cursor*) override;

    // wing::window_controller
    void attach_window(wing::window&) override;
    void detach_window() override;
    bool on_window_event(wing::window_event&) override;
    tool::resource& controller_object() override { return *this; }

private:
    popup_host(html::view& v, html::popup& p) : view_(v), popup_(&p) {}
    bool open_window(wing::window& of_view);
    gool::rect find_place() const;  // in the view
    void cut_out();
    void follow_user();
    bool paint(gool::rect uncovered);

    html::view& view_;
    tool::handle<html::popup> popup_;  // while the window is open
    tool::handle<wing::window> window_;
    std::optional<window_frames> frames_;
    bool has_shape_ = false;  // more is to be seen, or less, than its rectangle
    gool::rect place_;
    window_cursor cursor_;
};

}  // namespace xwing
