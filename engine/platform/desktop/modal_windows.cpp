// Windows that a program waits for, while everything else of it goes on.
#include "dom/document.h"
#include "foundation/scope.h"
#include "platform/desktop/desktop_application.h"
#include "platform/desktop/window_host.h"
#include "platform/wing/wing.h"

namespace xwing {

namespace {

// The page is both source and target of the notice. A view without a page is passed over.
void tell_page(html::view& v, bool begins) {
    const tool::handle<html::document> page = v.root();
    if (!page) return;
    html::event_behavior notice(page, page, html::behavior_code::modal_state, begins);
    v.send_event(notice);
}

// Takes no input as long as this lives, and then has the focus where it was.
class waiting_view {
public:
    // The state from before is kept, not assumed: a view that an outer wait has disabled stays
    // disabled when an inner wait ends.
    explicit waiting_view(html::view* v) : view_(v), was_enabled_(v && v->is_enabled()) {
        if (v) v->set_enabled(false);
    }
    ~waiting_view() {
        if (view_ && !view_->is_closing()) view_->set_enabled(was_enabled_);
    }
    waiting_view(const waiting_view&) = delete;

private:
    const tool::handle<html::view> view_;
    const bool was_enabled_;
};

}  // namespace

// The handles keep host and view alive, since the window may close inside the loop and both are
// still used after it. Locals end in reverse order: the parent takes input again first, then the
// application gets its former modal window back.
bool window_host::run_modal() {
    if (!window_) return false;
    const tool::handle<window_host> keep = this;
    const tool::handle<html::view> keep_view = kept_;
    const tool::auto_state innermost(application::here().modal, this);
    const waiting_view parent(view_.parent_view());
    show();
    activate();
    tell_page(view_, true);
    // Also comes back when the application is no longer needed, with the window perhaps still
    // open.
    do_events(loop::until_closed);
    wing::paint_uncovered();  // who has asked may work on for long
    tell_page(view_, false);
    return closes_with_value_;
}

void window_host::look_like(html::document* asking) {
    const tool::handle<html::document> page = view_.root();
    if (!asking || !asking->view() || !page) return;
    page->set_attribute(html::attr::theme, asking->theme(), &view_);
    const tool::handle<html::element> body = &asking->get_body();  // a control that its style names may replace it
    const bool is_rtl = body->used_style(*asking->view()).direction == html::direction::rtl;
    if (is_rtl) page->set_attribute(html::attr::dir, u"rtl", &view_);
}

// Whether done() holds is asked between rounds only. Each round gets the same deadline, so a quiet
// queue can't outlast it.
void window_host::wait(const std::function<bool()>& done, int64_t until) {
    const tool::handle<window_host> keep = this;
    const waiting_view self(&view_);
    application& app = application::instance();
    while (window_ && app.is_needed() && !done() && tool::async::clock_ms() < until) app.run_once(until);
}

// The result depends on the case: whether the window is still there, whether the application is
// still needed, or, for until_closed, whether the window has gone.
bool window_host::do_events(loop how) {
    const tool::handle<window_host> keep = this;
    application& app = application::instance();
    constexpr int a_moment = 8;  // milliseconds
    switch (how) {
        case loop::one_round:
            if (window_) app.run_once(tool::async::clock_ms() + a_moment);
            return bool(window_);
        // A deadline of 0 has passed already, so the round doesn't wait.
        case loop::without_waiting: app.run_once(0); return app.is_needed();
        case loop::until_closed:
            while (window_ && app.is_needed()) app.run_once(INT64_MAX);
            return !window_;
        case loop::until_mouse_up:
            while (window_ && app.is_needed() && wing::is_button_down(wing::mouse_button::left))
                app.run_once(INT64_MAX);
            return bool(window_);
    }
    return false;
}

}  // namespace xwing
