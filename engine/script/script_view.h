// qjs::xview: a view whose pages run their scripts.
#pragma once

#include "foundation/functor.h"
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

    // For script_call_scope.
    void enter_scripts() { ++script_depth_; }
    void leave_scripts();
    // Soon, and from the view's own update: what promises have left to do.
    void post_script_jobs();

    // Runs the scripts of a page when its markup has been read.
    bool handle_behavior_event(html::view&, html::element&, html::event_behavior&) override;

protected:
    void finalize() override;

private:
    void run_script_jobs();

    std::optional<runtime_use> runtime_;
    int script_depth_ = 0;
    tool::array<tool::handle<tool::functor>> deferred_;
};

}  // namespace qjs
