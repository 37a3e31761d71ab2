/*
 * Runs script functions and texts for native code, and reports what they throw. call, eval and
 * eval_this each set up a counted_call, which times the work of pages that aren't trusted, then a
 * script_call_scope, which tells the view and the runtime that scripts run; checked takes the
 * result. A failure leaves its exception pending in the engine and throws exec_exception, so
 * whoever catches that has to take it from there, as report_exception does. Reports go to the
 * page's console first, and are printed here if it has no answer.
 */
#include "script/script_calls.h"

#include "dom/document.h"
#include "foundation/patience.h"
#include "foundation/scope.h"
#include "script/document_context.h"
#include "script/engine/script_engine.h"
#include "script/scalar_conversion.h"
#include "script/script_runtime.h"
#include "script/script_view.h"
#include "view/strangers_work.h"

#include <algorithm>
#include <cassert>

namespace qjs {

// A context may have no view, as a program has at its start; then only the runtime is told.
script_call_scope::script_call_scope(html::view* v, dropped_nodes dropped) : view_(tool::as<xview>(v)) {
    if (view_) view_->enter_scripts();
    runtime::enter_scripts(dropped);
}

// The view is told first here as well, while the runtime still counts this call as running.
script_call_scope::~script_call_scope() {
    if (view_) view_->leave_scripts();
    runtime::leave_scripts();
}

// ---- What is behind the engine's context

qjs::runtime& xcontext::runtime() const { return qjs::runtime::of(engine_); }
qjs::context& xcontext::page() const { return qjs::context::of(engine_); }
html::document* xcontext::document() const { return page().document(); }
html::view* xcontext::view() const { return page().view(); }
tool::async::dispatch* xcontext::dispatch() const { return page().dispatch(); }
bool xcontext::has_feature(unsigned mask) const {
    // A context with neither a document nor the bootstrap role has no feature, whatever the mask.
    return (document() || page().is_bootstrap()) && html::context::has_feature(mask);
}

// ---- Calls

namespace {

// Around a call of a page's function or text. Its time is its own, whatever page is painted or read meanwhile. That of
// a stranger doesn't even begin once its page has taken too long. Nobody reports null: the console knows.
class counted_call {
public:
    explicit counted_call(JSContext* c) {
        const context& page = context::of(c);
        is_strangers_ = !page.is_trusted();
        // Programs hear each time that what they have called takes too much. Of its own accord, a page does so once.
        if (is_strangers_ && !runtime::is_called_by_script()) acting_ = page.document();
        if (!is_strangers_) return;
        // The page has used up its time, so the call ends before it begins. Null is made the
        // pending exception because report passes over it. As the constructor throws, the
        // destructor won't run, and the strangers' clock stays untouched.
        if (page.document() && html::is_at_its_end(*page.document())) {
            JS_Throw(c, JS_NULL);
            throw exec_exception();
        }
        html::strangers_work::pause();
        html::strangers_work::is_over();
    }
    ~counted_call() {
        if (!is_strangers_) return;
        html::strangers_work::memory();
        // The script may have got rid of its own document, and then there is nothing left to end.
        // acting_ is also empty when another script made the call.
        if (html::document* page = acting_.get()) end_if_too_much(*page);
        html::strangers_work::pause();
    }
    counted_call(const counted_call&) = delete;

private:
    // Being a member, this is set before the constructor's body runs, and goes only after the
    // destructor's body has finished.
    const tool::auto_state<bool (*)(int)> own_time_{tool::patience::ask_page, nullptr};
    bool is_strangers_ = false;
    tool::weak_handle<html::document> acting_;
};

}  // namespace

// Takes what a call has answered.
hvalue xcontext::checked(JSValue result) const {
    // Asked for before the result is looked at: a function that threw may have queued jobs too,
    // and they would otherwise wait for the next call.
    request_pending_jobs();
    // Only the marker is thrown; the script's own exception stays in the engine.
    if (JS_IsException(result)) throw exec_exception();
    return hvalue(result);
}

hvalue xcontext::call(JSValueConst function, JSValueConst self, std::span<const hvalue> arguments) const {
    assert(std::ranges::all_of(arguments,
                               [&](const hvalue& a) { return script_may_have(JS_GetRuntime(engine_), a.get()); }));
    // Whoever has it may be gone before it returns, as the page whose listener it is.
    const hvalue held = hvalue::hold(function), held_self = hvalue::hold(self);
    // The order matters. If this one throws, no scope has been entered yet; and at the end the
    // scope is left first, so the time is judged after view and runtime have been told.
    const counted_call counted(engine_);
    script_call_scope scope(view(), dropped_nodes::may_end);
    // The engine takes a plain array of values, and this reads the handles as one, so hvalue must
    // hold a single JSValue and nothing else. The call borrows them; they remain the caller's.
    auto* list = reinterpret_cast<JSValue*>(const_cast<hvalue*>(arguments.data()));
    return checked(JS_Call(engine_, function, self, int(arguments.size()), list));
}

hvalue xcontext::eval(const tool::string& text, const tool::string& file, int flags, int first_line) const {
    const counted_call counted(engine_);
    script_call_scope scope(view(), dropped_nodes::may_end);
    // The barrier keeps the frames of outer scripts out of the stack that an error in this text
    // shows.
    return checked(script_eval(engine_, text.c_str(), size_t(text.length()), file.c_str(),
                               flags | JS_EVAL_FLAG_BACKTRACE_BARRIER, first_line));
}

hvalue xcontext::eval_this(JSValueConst self, const tool::string& text, const tool::string& file) const {
    const counted_call counted(engine_);
    script_call_scope scope(view(), dropped_nodes::may_end);
    // The engine wants a null character behind the text although it is told the length, hence
    // c_str().
    return checked(JS_EvalThis(engine_, self, text.c_str(), size_t(text.length()), file.c_str(),
                               JS_EVAL_TYPE_GLOBAL | JS_EVAL_FLAG_BACKTRACE_BARRIER));
}

void xcontext::throw_if_rejected(JSValueConst promise) const {
    if (JS_PromiseState(engine_, promise) != JS_PROMISE_REJECTED) return;
    // The rejection now goes on as an ordinary exception. Unless it is forgotten first, it could
    // be reported a second time as unhandled.
    runtime().forget_rejection(promise);
    JS_Throw(engine_, JS_PromiseResult(engine_, promise));
    throw exec_exception();
}

hvalue xcontext::get(JSValueConst object, JSAtom key) const {
    JSValue found = JS_GetProperty(engine_, object, key);
    if (JS_IsException(found)) throw exec_exception();
    return hvalue(found);
}

hvalue xcontext::get(JSValueConst object, name key) const { return get(object, runtime()[key]); }
hvalue xcontext::get(JSValueConst object, const char* key) const {
    // JS_NewAtom gives a reference, which the temporary hatom keeps until the lookup is over.
    return get(object, hatom(engine_, JS_NewAtom(engine_, key)));
}
hvalue xcontext::global(name key) const { return get(hvalue(JS_GetGlobalObject(engine_)).get(), key); }

bool xcontext::is_path(tool::chars text) {
    auto is_of_name = [](char c) {
        // Bytes from 0x80 on are parts of longer UTF-8 characters, and can't be judged one by one.
        return c == '.' || c == '_' || c == '$' || (uint8_t(c) < 0x80 && tool::uchar::is_letter_or_digit(char32_t(c)));
    };
    // Only the characters are looked at, not their order: "app.menu" passes, "a-b" and an empty
    // text don't, and "1..2" does.
    return !text.is_empty() && std::all_of(text.begin(), text.end(), is_of_name);
}

hvalue xcontext::global(tool::chars path) const {
    hvalue found;
    while (!path.is_empty()) {
        const tool::chars part = path.chop('.');
        const hatom key(engine_, JS_NewAtomLen(engine_, part.data(), part.length()));
        // The first part is looked for among the globals, and each later one in what was found
        // before: for "app.menu.open", app is the global, menu its property, and open that of
        // menu. An empty path leaves the answer empty.
        found = found.is_empty() ? hvalue(script_find_global(engine_, key)) : get(found.get(), key);
        if (JS_IsException(found.get())) throw exec_exception();
    }
    return found;
}

void xcontext::request_pending_jobs() const {
    // With a view, the jobs run as work posted to it; without one, the runtime sees to them.
    // Neither runs them here, in the middle of the caller's work.
    if (!runtime().has_jobs()) return;
    if (auto* v = tool::as<xview>(view()))
        v->post_script_jobs();
    else
        runtime().run_jobs_soon();
}

// ---- Reports

void xcontext::print(html::debug_severity severity, const tool::ustring& text) const {
    std::optional<html::current_view_scope> current;
    // The scope sits in an optional so that it lasts until the text is printed, and is left out
    // when there is no view.
    if (html::view* v = view()) current.emplace(*v);
    html::debug_printf(html::debug_subsystem::script, severity, "%S", text);
}

tool::ustring xcontext::error_text(JSValueConst thrown, bool is_rejection) const {
    tool::ustring text = is_rejection ? u"Unhandled promise rejection: " : u"";
    text += to_wstring(engine_, thrown);
    if (!JS_IsObject(thrown)) return text;
    // Reading the stack may run a getter of the script, which can throw as well. That exception is
    // dropped, so that making a report leaves none pending.
    hvalue stack(JS_GetProperty(engine_, thrown, runtime()[name::stack]));
    if (JS_IsException(stack.get()))
        JS_FreeValue(engine_, JS_GetException(engine_));
    else if (JS_ToBool(engine_, stack.get()) > 0)
        text += u"\n" + to_wstring(engine_, stack.get());
    return text;
}

void xcontext::report_exception() const { report_exception(hvalue(JS_GetException(engine_)).get()); }
void xcontext::report_exception(JSValueConst thrown) const { report(thrown, false); }
void xcontext::report_rejection(JSValueConst reason) const { report(reason, true); }

// The page's console says it, or keeps it to itself.
void xcontext::report(JSValueConst thrown, bool is_rejection) const {
    // Null is what counted_call throws for a page out of time. A rejection is reported whatever
    // its reason, as a promise may well be rejected with undefined.
    if (!is_rejection && (JS_IsNull(thrown) || !hvalue::hold(thrown).is_defined())) return;
    // Held, because the console's function is script and could close the view while it runs.
    tool::handle<html::view> v = view();
    script_call_scope scope(v.get());
    tool::ustring text;
    try {
        hvalue console = v ? global(name::console) : hvalue();
        hvalue reporter = JS_IsObject(console.get()) ? get(console.get(), name::reportException) : hvalue();
        if (JS_IsFunction(engine_, reporter.get())) {
            hvalue said =
                call(reporter.get(), console.get(), {hvalue::hold(thrown), hvalue(JS_NewBool(engine_, is_rejection))});
            text = to_wstring(engine_, said.get());
            // An empty answer means that the console has dealt with it, so nothing is printed.
            if (text.is_empty()) return;
        }
    } catch (const exec_exception&) {
        // The reporter itself failed. Its error is printed, and as text is still empty, the first
        // error follows below in its plain form.
        print(html::debug_severity::rejected, error_text(hvalue(JS_GetException(engine_)).get()));
    }
    if (text.is_empty()) text = error_text(thrown, is_rejection);
    if (text[size_t(text.length()) - 1] != '\n') text += u"\n";
    print(html::debug_severity::rejected, text);
}

}  // namespace qjs
