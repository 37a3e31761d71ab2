#include "script/endless_scripts.h"

#include "foundation/dispatch.h"
#include "script/document_context.h"
#include "script/engine/script_engine.h"
#include "view/strangers_work.h"

namespace qjs {

namespace {

thread_local unsigned calls_from_outside;

// The engine asks each time that some thousand steps are done.
int is_endless(JSRuntime* engine, void*) {
    static thread_local struct {
        unsigned call;
        bool is_strangers;
        int64_t began, now, worked, counted;
    } last;
    JSContext* stranger = script_calling_stranger(engine);
    if (last.call != calls_from_outside) last = {calls_from_outside, false, tool::async::clock_ms(), 0, 0, 0};
    // What he has trusted scripts do, as listeners of his frame, is his work, too.
    if (!stranger) return last.is_strangers &= bool(script_is_stranger_waiting(engine)), false;
    const int64_t now = html::uncounted_work();
    if (last.is_strangers) last.worked += now - last.now;
    last.is_strangers = true, last.now = now;
    html::document* page = context::of(stranger).document();
    if (page && html::is_at_its_end(*page)) return true;
    constexpr int shortest_ms = 10;
    if (last.worked < shortest_ms) return false;
    const int64_t more = last.worked < html::noticed_work ? 0 : last.worked - last.counted;
    last.counted += more;
    // Whichever of his pages does it.
    return page ? html::is_too_much_work(*page, more, last.began) : last.worked > html::longest_work_of_strangers;
}

}  // namespace

void end_endless_scripts(JSRuntime* engine) { JS_SetInterruptHandler(engine, is_endless, nullptr); }
void note_call_from_outside() { ++calls_from_outside; }

}  // namespace qjs
