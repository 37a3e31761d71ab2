// A window closes, and takes along those that were opened from it.
#include "dom/document.h"
#include "foundation/scope.h"
#include "platform/desktop/desktop_application.h"
#include "platform/desktop/hosted_window.h"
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
    if (!force && !may_close(reason)) return closes_with_value_ = false;
    if (window_) wing::destroy_window(*window_);
    return true;
}

std::vector<tool::handle<window_host>> window_host::children() const {
    std::vector<tool::handle<window_host>> all = application::instance().open_windows();
    std::erase_if(all, [this](const tool::handle<window_host>& w) {
        return w->view_.parent_view() != &view_ || (w->view_.outlives_parent && !view_.is_main_window);
    });
    return all;
}

// Its page is asked, then those of the windows that would close with it: they may hold what nobody has saved.
bool window_host::may_close(int reason) {
    const tool::handle<html::view> keep = kept_;
    if (view_.root() && !view_.may_close(*view_.root(), reason)) return false;
    for (const tool::handle<window_host>& child : children()) {
        if (!child->window_ || child->is_closing_) continue;
        const tool::auto_state closing(child->is_closing_, true);
        if (!child->may_close(reason)) return false;
    }
    return true;
}

void window_host::detach_window() {
    const tool::handle<window_host> keep = this;
    const tool::handle<html::view> view = std::move(kept_);
    application::instance().window_closed(*this);
    for (const tool::handle<window_host>& child : children()) child->close(true);
    if (view_.is_main_window) application::here().quits = true;  // the loop of this thread, and no other
    view_.set_native_handle(nullptr);
    frames_.reset();
    cursor_ = {};
    tray_icon_ = nullptr;
    window_ = nullptr;
    is_pointer_locked_ = false;
    view->close();
    // Scripts may still hold elements that had been taken out of the page.
    for (hosted_window* w : std::exchange(hosted_windows, {})) w->leave();
    wing::wake();
}

}  // namespace xwing
