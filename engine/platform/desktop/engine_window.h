// xwing::view: a view in a native window of its own.
#pragma once

#include "platform/desktop/appearance.h"
#include "platform/desktop/desktop_application.h"
#include "platform/desktop/popup_host.h"
#include "platform/desktop/window_frame.h"
#include "platform/desktop/window_host.h"
#include "platform/services/file_dialogs.h"
#include "view/page_rights.h"

namespace xwing {

// The base is the view that it is apart from that.
template <class Base>
class view final : public tool::resource_x<view<Base>, Base> {
public:
    // Binds the view to the application with windows, not to that of the process, so its questions
    // about size, monitor and keys end up there.
    view() : view::resource_x(&application::instance()) {}
    std::string_view class_name() const override { return "xwing.view"; }

    window_host& host() { return *host_; }

    // The base and the host both have to hear of it. Overrides here that pass on to only one of
    // them do so because the other has no part in it.
    void invalidate(gool::rect area = {}) override {
        Base::invalidate(area);
        host_->invalidate(area);
    }
    // The repaint is asked for only when the setting really changes, as the whole window has to be
    // drawn again.
    void set_transparent(bool on) override {
        if (on != this->is_transparent()) invalidate();
        Base::set_transparent(on);
    }
    // Takes the horizontal resolution for heights, too.
    int system_metric(int length_keyword) const override {
        return window_metric(length_keyword, this->get_frame_type(), this->pixels_per_inch().width);
    }
    // Popups with windows of their own have their own pointer picture, so they are told as well.
    // The base comes last because the handle is moved into it.
    void set_cursor(tool::handle<gool::cursor> cursor) override {
        host_->show_cursor(cursor.get());
        for (const tool::handle<html::popup>& p : this->popups().shown()) {
            if (p->window) p->window->show_cursor(cursor.get());
        }
        Base::set_cursor(std::move(cursor));
    }
    // The keyboard comes with the focus where the program has it already, but never to a page of strangers.
    void set_focus(html::element* e, int cause = 0, bool forced = false) override {
        // False for null, so taking the focus away from an element never brings the keyboard here.
        const bool is_own = e && html::is_trusted(e->get_document()) && !html::view_in(*e);
        const bool may_take_keys = is_own && !forced && this->is_enabled() && !html::is_strangers_doing();
        wing::window* const w = may_take_keys ? host_->window() : nullptr;
        // Moves the keyboard only between windows of this program: if another program has it, the
        // element gets the focus within the view and the window stays as it is.
        if (w && !w->is_focused() && w->is_program_focused()) w->focus();
        Base::set_focus(e, cause, forced);
    }
    // While the pointer is locked the capture can't be changed, and that includes giving it up
    // with null.
    void set_capture(html::element* e, bool strict = false) override {
        if (!host_->is_pointer_locked()) Base::set_capture(e, strict);
    }
    // An event passes on its way down and again on its way up; the check for sinking makes the
    // host act once. The host goes first, so handlers reached through the base find its work done.
    bool handle_behavior_event(html::view& v, html::element& target, html::event_behavior& e) override {
        if (e.code() == html::behavior_code::document_parsed && !e.is_sinking()) host_->meet_page();
        if (e.code() == html::behavior_code::document_ready && !e.is_sinking()) {
            host_->title_changed();
            host_->follow_page();
        }
        return Base::handle_behavior_event(v, target, e);
    }
    void update_now() override { host_->update_now(); }
    // Posted rather than done at once, so the host reads the title later, when the caller has
    // finished.
    void title_changed() override {
        this->post_function(tool::delegate(host_.get(), &window_host::title_changed), true);
    }
    bool open_popup_window(html::popup& p) override { return popup_host::open(*p.root->view(), p, host_->window()); }
    // Before the native window exists there is no frame to count, so the insets are zero.
    bool adjust_sizing_rectangle(gool::anchor edge, gool::rect& window) override {
        return adjust_sizing(*this, edge, host_->window() ? host_->window()->frame_insets() : gool::insets(), window);
    }
    tool::array<tool::ustring> file_dialog(const html::file_question& q) override { return choose_files(*host_, q); }
    void use_input_method(bool on) override { host_->use_input_method(on); }

protected:
    void apply_attributes() override { host_->apply_attributes(); }

private:
    // Created along with the view and never replaced, so the methods above use it without a check.
    // The native window behind it is another matter: host_->window() can be null.
    const tool::handle<window_host> host_ = new window_host(*this);
};

}  // namespace xwing
