// How native code calls scripts.
#pragma once

#include "foundation/debug_output.h"
#include "foundation/resource.h"
#include "foundation/text.h"
#include "script/fixed_names.h"
#include "script/script_errors.h"
#include "style/evaluation_context.h"

#include <initializer_list>
#include <span>

namespace qjs {

class context;
class runtime;
class xview;

// Nodes that scripts drop wait for the end of the outermost call. They may end earlier where all callers hold what they
// need by handles: one script may make and drop any number.
enum class dropped_nodes { wait, may_end };

// Open while native code has scripts run. Calls open one themselves; open another around several that belong together.
// When the view's outermost ends, what was put off until then is done (qjs::xview::defer).
class script_call_scope {
public:
    // Without a view for scripts that have none.
    explicit script_call_scope(html::view*, dropped_nodes = dropped_nodes::wait);
    ~script_call_scope();
    script_call_scope(const script_call_scope&) = delete;

private:
    const tool::handle<xview> view_;  // null for views without scripts
};

// The engine context at hand. Made on the stack wherever native code meets scripts; owns nothing, costs nothing.
class xcontext : public html::context {
public:
    xcontext(JSContext* engine) : engine_(engine) {}
    operator JSContext*() const { return engine_; }
    JSContext* engine() const { return engine_; }
    qjs::runtime& runtime() const;
    qjs::context& page() const;                 // what the page's scripts share
    html::document* document() const override;  // null when it is gone, and for scripts without a page
    html::view* view() const override;
    tool::async::dispatch* dispatch() const override;  // where what scripts start lives; null when the page is gone
    bool has_feature(unsigned mask) const;             // never in sandboxed pages

    // ---- Calls. When the script throws, they throw exec_exception, and what it has thrown stays pending. Who catches
    // it has a script_call_scope open around the call, or uses reported(): the script may have closed its window. The
    // arguments are made for the call: c.call(f, self, {hvalue(JS_NewInt32(c, 1)), text}).
    hvalue call(JSValueConst function, JSValueConst self, std::span<const hvalue> arguments = {}) const;
    hvalue call(JSValueConst function, JSValueConst self, std::initializer_list<hvalue> arguments) const {
        return call(function, self, std::span(arguments.begin(), arguments.size()));
    }
    // The flags are the engine's JS_EVAL_…; the text stands in the file from that line on.
    hvalue eval(const tool::string& text, const tool::string& file, int flags = JS_EVAL_TYPE_GLOBAL,
                int first_line = 1) const;
    hvalue eval_this(JSValueConst self, const tool::string& text, const tool::string& file) const;

    // Throws what the promise has been rejected with, and nobody else reports it.
    void throw_if_rejected(JSValueConst promise) const;

    // ---- Properties; a getter may be a script and throw as above
    hvalue get(JSValueConst object, JSAtom) const;
    hvalue get(JSValueConst object, name) const;
    hvalue get(JSValueConst object, const char* key) const;
    hvalue global(name) const;
    // By a path as "app.Clock", also for what let, const and class declare at the top of a script. Nothing is compiled.
    hvalue global(tool::chars path) const;
    static bool is_path(tool::chars);

    // ---- Reports, for those who call scripts on the engine's own account. They never throw.
    void report_exception() const;  // the pending one, which is none any more
    void report_exception(JSValueConst thrown) const;
    void report_rejection(JSValueConst reason) const;
    // To whoever listens to the page's messages.
    void print(html::debug_severity, const tool::ustring&) const;
    // "TypeError: …", and below it the stack.
    tool::ustring error_text(JSValueConst thrown, bool is_rejection = false) const;

    // Has the thread woken for what promises have left to do. Every call does; who runs a loop within one does so
    // before.
    void request_pending_jobs() const;

private:
    void report(JSValueConst thrown, bool is_rejection) const;
    hvalue checked(JSValue result) const;

    JSContext* engine_;
};

// Around calls that the engine makes on its own account: what they throw is reported. Answers whether all went well.
template <class Body>
bool reported(const xcontext& c, Body&& body, dropped_nodes dropped = dropped_nodes::wait) {
    script_call_scope scope(c.view(), dropped);  // or the page might be gone before the report
    try {
        body();
        return true;
    } catch (...) {
        raise_current(c);
        c.report_exception();
        return false;
    }
}

}  // namespace qjs
