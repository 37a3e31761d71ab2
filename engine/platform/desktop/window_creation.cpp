// A view gets its window.
#include "foundation/text_convert.h"
#include "platform/desktop/desktop_application.h"
#include "platform/desktop/window_host.h"
#include "platform/wing/wing.h"
#include "view/window/root_attributes.h"
#include "view/window_params.h"

namespace xwing {

namespace {

using html::window_kind;

// The window starts hidden whatever params.state says; open keeps that state for show. A dialog
// without an owner stays a window of the default kind.
wing::window_hints hints_for(const html::window_params& params, bool has_owner) {
    wing::window_hints hints{
        .title = tool::utf8::from_wchars(params.caption), .state = wing::window_state::hidden, .transparent = true};
    switch (params.kind) {
        case window_kind::element_popup:
        case window_kind::popup:
            hints.kind = wing::window_kind::popup;
            hints.attributes.floating = true;
            break;
        case window_kind::tool: hints.kind = wing::window_kind::tool; break;
        case window_kind::dialog:
            if (has_owner) hints.kind = wing::window_kind::dialog;
            break;
        default: break;
    }
    return hints;
}

}  // namespace

// The order counts: the window is placed by what the creator says before setup brings the page,
// and follow_page may then place it anew with what the page adds. The handle keeps the host alive
// if it is closed meanwhile.
bool window_host::open(const html::window_params& params) {
    if (window_) return false;
    window_host* above = params.parent ? of(*params.parent) : nullptr;
    // A dialog is owned even if it is to outlive its parent.
    const bool is_owned = above && (!params.outlives_parent || params.kind == window_kind::dialog);
    wing::window* owner = is_owned ? above->window() : nullptr;
    view_.set_kind(params.kind);
    const tool::handle<window_host> keep = this;
    if (is_owned && above->show_by_) above->appear();  // a question stands above the window that asks it
    if (!wing::open_window(hints_for(params, owner), *this, owner)) return false;

    first_state_ = params.state;
    const bool is_popup = params.kind <= window_kind::popup;
    view_.set_frame_type(is_popup ? html::iwindow::no_frame : html::iwindow::standard);
    apply_attributes();
    // A copy, as move() changes it while the first page is awaited.
    first_params_ = std::make_unique<html::window_params>(params);
    first_params_->markup = {};  // isn't ours to keep
    place_first();
    view_.setup(params);
    follow_page();
    // The window may have closed while the page was set up.
    return bool(window_);
}

// The window is there already, so nothing is placed, and the view counts as shown at once.
bool window_host::adopt(wing::native_id theirs) {
    if (window_) return false;
    view_.set_kind(window_kind::child);
    const tool::handle<window_host> keep = this;
    if (!wing::adopt_window(theirs, *this)) return false;
    view_.set_window_state(state::shown);
    return true;
}

// That of the page counts where the creator has none.
window_host::state window_host::first_state() {
    // The answer of a page is stored, so later changes of its attribute don't alter it. Without a
    // page nothing is stored, and a later call can still ask one.
    if (first_state_ == state::none && view_.root())
        first_state_ = html::root_attributes(*view_.root()).state.value_or(state::shown);
    return first_state_ == state::none ? state::shown : first_state_;
}

void window_host::show() {
    constexpr int longest = 300;  // milliseconds: a slow server doesn't hide the window
    if (!window_) return;
    // Only sets the deadline: called at 1000, the window appears once the view can render, or at
    // the first check from 1300 on.
    show_by_ = tool::async::clock_ms() + longest;
    view_.set_window_state(first_state());
    appear_if_ready();
}

void window_host::appear_if_ready() {
    if (show_by_ && (view_.can_render() || tool::async::clock_ms() >= *show_by_)) appear();
}

void window_host::appear() {
    // Reset first, so that whatever set_state sets off doesn't make the window appear again.
    show_by_.reset();
    const state wanted = first_state();
    view_.set_window_state(wanted);
    set_state(wanted);
}

}  // namespace xwing
