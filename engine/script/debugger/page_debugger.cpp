/*
 * Decides at each line that a script reaches whether to stop there, and numbers the objects a
 * debugger hears of. set_handler() hooks line_reached() into the engine; that asks stops_at(), and
 * stop() calls the handler, whose answer sets the step, the place and the depth for the next
 * decision.
 */
#include "script/debugger/page_debugger.h"

#include "script/binding/result_types.h"
#include "script/context_parts.h"
#include "script/debugger/frames.h"

#include <algorithm>

namespace qjs {

// ---- Values

int described_values::number_of(JSValueConst value) {
    constexpr size_t most = 200;
    // Entries hold their objects, so an address can't pass to another object while it is listed.
    const auto known = std::ranges::find(entries_, JS_VALUE_GET_PTR(value),
                                         [](const entry& e) { return JS_VALUE_GET_PTR(e.value.get()); });
    if (known != entries_.end()) return known->number;
    // The oldest goes, however recently it was asked for: the 201st object becomes 201, and 1 is
    // no longer found.
    if (entries_.size() == most) entries_.erase(entries_.begin());
    entries_.push_back({++last_, hvalue::hold(value)});
    return last_;
}

hvalue described_values::find(int64_t number) const {
    const auto known = std::ranges::find(entries_, number, &entry::number);
    return known == entries_.end() ? hvalue() : known->value;
}

// ---- Stops

void page_debugger::set_handler(const xcontext& c, hvalue function, const tool::string& own_file) {
    const bool is_there = JS_IsFunction(c, function.get());
    handler_ = is_there ? std::move(function) : hvalue();
    own_file_ = hatom(c, JS_NewAtom(c, own_file.c_str()));
    c.page().ScriptContext::line_reached = is_there ? line_reached : nullptr;
    if (is_there) return;
    breakpoints_.clear();
    step_ = none;
    last_stop_ = {};
}

// Called for every line: it compares numbers, and makes nothing.
void page_debugger::line_reached(JSContext* engine, JSAtom file, int line, int is_forced) {
    // While one script waits, the others of its thread run on: who answers couldn't tell their stops apart.
    static thread_local bool is_stopped;
    page_debugger& self = context::of(engine).parts().debugger;
    if (is_stopped || file == self.own_file_) return;
    if (!is_forced && !self.stops_at(engine, file, line)) return;
    is_stopped = true;
    self.stop(engine, file, line);
    is_stopped = false;
}

bool page_debugger::stops_at(JSContext* engine, JSAtom file, int line) const {
    for (const place& breakpoint : breakpoints_) {
        if (breakpoint.is(file, line)) return true;
    }
    // After a stop at depth 3, out waits for depth 2 or less, and over for 3 or less, which skips
    // the calls made from the line.
    switch (step_) {
        case into: return !last_stop_.is(file, line);
        case out: return script_frame_count(engine) < last_depth_;
        case over: return script_frame_count(engine) <= last_depth_;
        default: return false;
    }
}

void page_debugger::stop(const xcontext& c, JSAtom file, int line) {
    const int depth = script_frame_count(c);
    context& page = c.page();
    reported(c, [&] {
        // The handler may set another one while it runs; the copy keeps it alive until it returns.
        const hvalue handler = handler_;
        const hvalue next =
            c.call(handler.get(), JS_UNDEFINED,
                   {hvalue(JS_AtomToString(c, file)), hvalue(JS_NewInt32(c, line)), call_stack(c, line)});
        // Closing replaces the parts of the page, this object among them, so no member may be
        // touched after it.
        if (page.is_closed()) return;
        step_ = to_int(c, next.get());
        last_stop_ = step_ ? place{hatom(c, JS_DupAtom(c, file)), line} : place();
        last_depth_ = depth;
    });
}

}  // namespace qjs
