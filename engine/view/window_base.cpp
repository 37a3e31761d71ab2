#include "view/window_base.h"

namespace html {

void iwindow::set_native_handle(void* handle) {
    if (native_handle_) unregister_window(native_handle_);
    native_handle_ = handle;
    if (handle) register_window(handle);
}

bool iwindow::set_frame_type(int type) { return change(frame_type_, type); }

bool iwindow::set_backdrop(int flags) {
    if (!(flags & backdrop_code))
        flags = 0;
    else if (!(flags & (source_windows | source_desktop)) && kind_ != window_kind::child)
        flags |= kind_ == window_kind::frame ? source_desktop : source_windows;
    if (flags == backdrop_) return false;
    backdrop_ = flags;
    attribute_changed();
    return true;
}

void iwindow::set_window_state(state s) {
    if (std::exchange(state_, s) != s) show_window_state();
}

void iwindow::attribute_changed() {
    if (!open_batches_) schedule_attributes();
}

void iwindow::close_batch() {
    if (--open_batches_ || kind_ == window_kind::child) return;
    bool transparent = get_frame_type() == transparent_frame || backdrop_ || !has_opaque_background();
    if (transparent != transparent_) set_transparent(transparent);
    apply_attributes();
}

}  // namespace html
