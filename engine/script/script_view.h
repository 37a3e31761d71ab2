// qjs::xview: a view whose pages run their scripts.
#pragma once

#include "foundation/functor.h"
#include "script/events/listeners.h"
#include "script/script_runtime.h"
#include "view/view.h"

#include <optional>

namespace qjs {

class xview : public tool::resource_x<xview, html::view> {
public:
    explicit xview(html::application* = nullptr);
    std::string_view class_name() const override { return "qjs.xview"; }

    // What the next page finds as `data`, as JS_WriteObject has written it; by default an empty object.
    tool::array<tool::byte> startup_data;

    // Runs it when the outermost call into scripts has ended; once, however often it is asked for meanwhile.
    void defer(tool::handle<tool::functor>);

    // Whether its page's scripts have asked for the next frame.
    bool waits_for_frame() const;

    // For script_call_scope.
    void enter_scripts() { ++script_depth_; }
    void leave_scripts();
    // Soon, and from the view's own update: what promises have left to do.
    void post_script_jobs();

    // ---- The window as scripts know it: script/window/
    hvalue window_object;              // its Window; none until somebody asks for it
    hvalue parameters;                 // with which a script has opened it
    tool::string address_opened;       // the page that they are for
    hvalue first_content;              // a virtual node, of which its first page is made
    hvalue close_result;               // with which a script has closed it
    std::optional<bool> scales_sizes;  // by the resolution, where the host decides it for this window alone
    tool::string home_url;  // what relative addresses count from in pages that the host hands over without one
    bool was_opened_for(const html::document*) const;
    tool::value close_value() override;
    static constexpr int inherited_backdrop = -1;
    std::optional<int> backdrop_wish;  // what scripts want to see behind it
    void announce(tool::wchars event, int reason, bool at_once) override;
    // The window has the outline of this element, and follows it as it grows; null for its own again.
    void set_shape_source(html::element*);

    // Of the window itself; its elements may have some here, too.
    listener_list& window_listeners() { return window_listeners_; }
    // Counts events that scripts send from within handlers of others; throws om::range_error for the 34th.
    class dispatch_scope;

    bool offer_to_script(html::element&, html::event&) override;
    void style_changed(html::element&, const html::style& before) override;
    void on_size_changing(html::element&, bool is_width, int size) override;
    void offer_request_to_script(html::element*, html::request&) override;
    void offer_response_to_script(html::element*, html::request&) override;
    // The view hears of each event before its elements do and after them.
    bool handle_mouse(html::view&, html::element&, html::event_mouse&) override;
    bool handle_key(html::view&, html::element&, html::event_key&) override;
    bool handle_focus(html::view&, html::element&, html::event_focus&) override;
    bool handle_command(html::view&, html::element&, html::event_command&) override;
    bool handle_gesture(html::view&, html::element&, html::event_gesture&) override;
    bool handle_exchange(html::view&, html::element&, html::event&) override;
    // Also runs the scripts of a page when its markup has been read.
    bool handle_behavior_event(html::view&, html::element&, html::event_behavior&) override;

    bool scales_values() const override { return scales_sizes.value_or(html::view::scales_values()); }

protected:
    void finalize() override;
    void show_window_state() override;

private:
    void run_script_jobs();
    bool hears_events() const { return !window_listeners_.is_empty() || window_object.is_defined(); }
    bool offer_to_window(html::event&);
    bool offer_to_capturers(html::element& target, html::event&);
    void show_first_content(html::document&);
    void page_closes(html::document&);
    void follow_shape_source();

    std::optional<runtime_use> runtime_;
    state told_state_ = state::none;
    tool::weak_handle<html::element> shape_source_;
    int script_depth_ = 0, dispatch_depth_ = 0;
    listener_list window_listeners_;
    tool::array<tool::handle<tool::functor>> deferred_;
};

class xview::dispatch_scope {
public:
    explicit dispatch_scope(xview&);
    ~dispatch_scope() { --view_->dispatch_depth_; }
    dispatch_scope(const dispatch_scope&) = delete;

private:
    const tool::handle<xview> view_;
};

}  // namespace qjs
