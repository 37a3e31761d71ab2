#include "script/script_view.h"

#include "script/document_context.h"
#include "script/script_startup.h"

namespace qjs {

xview::xview(html::application* application) : resource_x(application) { runtime_.emplace(); }

void xview::finalize() {
    html::view::finalize();  // closes the page
    deferred_.clear();
    runtime_.reset();
}

bool xview::handle_behavior_event(html::view&, html::element& target, html::event_behavior& e) {
    if (e.code() == html::behavior_code::document_parsed && !e.is_sinking())
        run_page_scripts(*this, *target.get_document());
    return false;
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
