// What the program and its pages do with a window.
#include "dom/document.h"
#include "platform/desktop/desktop_application.h"
#include "platform/desktop/icon_picture.h"
#include "platform/desktop/window_frame.h"
#include "platform/desktop/window_host.h"
#include "platform/engine_options.h"
#include "platform/services/tray_icon.h"
#include "platform/wing/wing.h"
#include "view/input/keyboard.h"
#include "view/page_rights.h"

namespace xwing {

bool window_host::set_state(state wanted) {
    if (!window_) return false;
    if (show_by_) {
        if (wanted == state::shown) return true;
        show_by_.reset();
        view_.set_window_state(state::hidden);
    }
    if (view_.is_main_window && platform::options().full_screen)
        wanted = wanted == state::hidden || wanted == state::minimized ? state::hidden : state::full_screen;
    const tool::handle<wing::window> w = window_;
    const state before = state(int(w->state()));
    if (wanted == before) return true;
    if (before == state::full_screen) w->set_monitor(nullptr);
    switch (wanted) {
        case state::none: return false;
        case state::hidden: w->hide(); break;
        case state::shown: before == state::hidden ? w->show() : w->restore(); break;
        case state::minimized:
            w->minimize();
            w->show(false);
            break;
        case state::maximized:
            w->maximize();
            w->show();
            break;
        case state::full_screen:
            w->set_monitor(&w->nearest_monitor());
            if (before == state::hidden) w->focus();
            break;
    }
    return true;
}

void window_host::activate() {
    if (!window_ || show_by_) return;  // a window that comes takes the focus by itself
    if (window_->state() == wing::window_state::minimized) window_->restore();
    window_->focus();
}

void window_host::apply_attributes() {
    if (!window_) return;
    const bool has_frame =
        view_.get_frame_type() == html::iwindow::standard && wing::get_platform_table()->has_frames();
    wing::window_attributes wanted = window_->attributes();
    wanted.decorated = has_frame;
    wanted.custom_frame = !has_frame && window_->kind() != wing::window_kind::popup;
    wanted.resizable = view_.is_resizable();
    wanted.minimizable = view_.is_minimizable();
    wanted.maximizable = view_.is_maximizable();
    wanted.closable = view_.is_closable();
    window_->set_attributes(wanted);
    window_frame::attach_to(view_, wanted.custom_frame);
    apply_limits();
    if (std::exchange(backdrop_, view_.get_backdrop()) == view_.get_backdrop()) return;
    view_.invalidate();
    settings_changed();
}

void window_host::apply_limits() {
    if (!window_) return;
    constexpr gool::size none{-1, -1};
    gool::size largest = view_.max_size.value_or(none);
    for (int* extent : {&largest.width, &largest.height}) {
        if (!*extent) *extent = -1;  // nobody wants a window without any room
    }
    window_->set_size_limits(view_.min_size.value_or(none), largest);
    constexpr int numerator = 1000;
    const bool has_ratio = view_.aspect_ratio > 0 && view_.aspect_ratio != html::iwindow::no_ratio;
    const int denominator = has_ratio ? int(float(numerator) / view_.aspect_ratio) : -1;
    window_->set_aspect_ratio(has_ratio ? numerator : -1, denominator);
}

void window_host::show_cursor(const gool::cursor* cursor) {
    if (window_ && !is_pointer_locked_) cursor_.show(*window_, cursor, view_);
}

void window_host::set_icon(gool::image* image) {
    if (!window_) return;
    tool::array<wing::picture> sizes;
    for (const int size : {256, 48}) {
        if (image) sizes.push(icon_picture(*image, {size, size}));
    }
    window_->set_icon(sizes);
}

bool window_host::set_tray_icon(gool::image* image, const tool::ustring& tip) {
    if (!window_) return false;
    if (!tray_icon_) tray_icon_ = std::make_unique<tray_icon>(view_);
    return tray_icon_->show(image, tip);
}

void window_host::remove_tray_icon() { tray_icon_ = nullptr; }

void window_host::use_input_method(bool on) {
    if (!window_) return;
    const gool::rect caret = on ? view_.keyboard().caret_rect().value_or(gool::rect()) : gool::rect();
    window_->set_input_method(on ? &caret : nullptr);
}

void window_host::lock_pointer(html::element& e, bool raw_motion) {
    if (!window_ || !html::was_just_asked()) return;
    view_.set_capture(&e, true);
    is_pointer_locked_ = true;
    window_->set_raw_mouse_motion(raw_motion);
    window_->set_cursor_mode(wing::cursor_mode::disabled);
}

bool window_host::unlock_pointer() {
    if (!std::exchange(is_pointer_locked_, false)) return false;
    view_.set_capture(nullptr);
    if (!window_) return true;
    window_->set_raw_mouse_motion(false);
    cursor_ = {};
    show_cursor(view_.cursor().get());
    return true;
}

}  // namespace xwing
