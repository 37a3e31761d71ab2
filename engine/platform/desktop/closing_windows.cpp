// A window closes, and takes along those that were opened from it.
#include "dom/document.h"
#include "foundation/scope.h"
#include "platform/desktop/desktop_application.h"
#include "platform/desktop/window_host.h"
#include "platform/services/tray_icon.h"
#include "platform/wing/wing.h"

namespace xwing {

void window_host::request_close(bool with_value) {
    if (!window_ || is_closing_) return;
    closes_with_value_ = with_value;
    window_->request_close();
}

bool window_host::close(bool force, int reason) {
    if (!window_ || (is_closing_ && !force)) return false;
    const tool::handle<window_host> keep = this;
    const tool::handle<html::view> keep_view = kept_;
    const tool::auto_state closing(is_closing_, true);
    if (!force && view_.root() && !view_.may_close(*view_.root(), reason)) return closes_with_value_ = false;
    if (window_) wing::destroy_window(*window_);
    return true;
}

void window_host::close_children() {
    application& app = application::instance();
    for (const tool::handle<window_host>& other : app.open_windows()) {
        if (other->view_.parent_view() == &view_ && (view_.is_main_window || !other->view_.outlives_parent))
            other->close(true);
    }
    if (view_.is_main_window) app.quit();
}

void window_host::detach_window() {
    const tool::handle<window_host> keep = this;
    const tool::handle<html::view> view = std::move(kept_);
    application::instance().window_closed(*this);
    close_children();
    view_.set_native_handle(nullptr);
    frames_.reset();
    cursor_ = {};
    tray_icon_ = nullptr;
    window_ = nullptr;
    is_pointer_locked_ = false;
    view->close();
    wing::wake();
}

}  // namespace xwing
