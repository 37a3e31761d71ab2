#include "script/script_view.h"

#include "script/document_context.h"
#include "script/events/event_delivery.h"
#include "script/script_startup.h"

namespace qjs {

xview::xview(html::application* application) : resource_x(application) {
    runtime_.emplace();
    script_groups = ~0u;  // what nobody listens to ends early in offer_to_script
}

void xview::finalize() {
    html::view::finalize();  // closes the page
    deferred_.clear();
    window_listeners_ = {};
    runtime_.reset();
}

bool xview::handle_behavior_event(html::view&, html::element& target, html::event_behavior& e) {
    if (e.code() == html::behavior_code::document_parsed && !e.is_sinking())
        run_page_scripts(*this, *target.get_document());
    return offer_to_window(e);
}

// ---- Events

bool xview::offer_to_script(html::element& e, html::event& what) {
    html::document* page = e.get_document();
    context* scripts = page ? context::existing(*page) : nullptr;
    if (!scripts || scripts->is_closed()) return false;
    what.current_target = &e;
    return deliver_to_element(*scripts, e, what);
}

bool xview::offer_to_window(html::event& what) {
    if (window_listeners_.is_empty() || !root()) return false;
    context* scripts = context::existing(*root());
    if (!scripts || scripts->is_closed()) return false;
    return deliver_to_listeners(*scripts, window_listeners_, scripts->document_object().get(), what);
}

bool xview::handle_mouse(html::view&, html::element&, html::event_mouse& e) { return offer_to_window(e); }
bool xview::handle_key(html::view&, html::element&, html::event_key& e) { return offer_to_window(e); }
bool xview::handle_focus(html::view&, html::element&, html::event_focus& e) { return offer_to_window(e); }
bool xview::handle_command(html::view&, html::element&, html::event_command& e) { return offer_to_window(e); }
bool xview::handle_gesture(html::view&, html::element&, html::event_gesture& e) { return offer_to_window(e); }
bool xview::handle_exchange(html::view&, html::element&, html::event& e) { return offer_to_window(e); }

xview::dispatch_scope::dispatch_scope(xview& v) : view_(&v) {
    if (v.dispatch_depth_ > 32) throw om::range_error("cyclic event");
    ++v.dispatch_depth_;
}

// ---- What waits for the end of scripts

void xview::defer(tool::handle<tool::functor> action) {
    if (!deferred_.contains(action)) deferred_.push(std::move(action));
}

void xview::leave_scripts() {
    if (--script_depth_) return;
    for (const tool::handle<tool::functor>& action : std::exchange(deferred_, {})) action->invoke();
}

// ---- What promises have left to do

void xview::post_script_jobs() { post_function(tool::delegate(this, &xview::run_script_jobs), true); }

void xview::run_script_jobs() {
    script_call_scope scope(this);
    if (runtime* r = runtime::existing(); r && r->run_jobs()) post_script_jobs();
}

}  // namespace qjs
