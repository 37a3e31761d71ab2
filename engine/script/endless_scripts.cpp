#include "script/endless_scripts.h"

#include "foundation/dispatch.h"
#include "script/document_context.h"
#include "script/engine/script_engine.h"
#include "script/script_runtime.h"
#include "view/strangers_work.h"

namespace qjs {

namespace {

thread_local unsigned calls_from_outside;

bool is_full(JSRuntime* engine) {
    const size_t beside = std::min(html::strangers_memory::held(), html::most_memory_of_strangers);
    JS_SetMemoryLimit(engine, html::most_memory_of_strangers - beside);
    return script_is_full(engine);
}

// The engine asks each time that some thousand steps are done, be they a stranger's or anybody's. Its work is also what
// it has trusted scripts do, as listeners of its frame.
int is_endless(JSRuntime* engine, void*) {
    static thread_local struct {
        unsigned call;
        bool has_begun;
        int64_t began, now, worked, counted;
    } last;
    // Whoever calls from outside may still ask what has become of it.
    const context* stranger = script_runs_at(engine) ? runtime::of(engine).stranger : nullptr;
    if (last.call != calls_from_outside) last = {calls_from_outside, false, tool::async::clock_ms(), 0, 0, 0};
    if (!last.has_begun && !stranger) return false;
    const int64_t now = html::uncounted_work();
    const bool is_first = !std::exchange(last.has_begun, true);
    if (!is_first && (stranger || runtime::is_stranger_waiting())) last.worked += now - last.now;
    last.now = now;
    if (!stranger) return false;
    if (is_full(engine) && is_full(engine)) return true;  // the first time has ended what was held by garbage
    html::document* page = stranger->document();
    if (page && html::is_at_its_end(*page)) return true;
    constexpr int shortest_ms = 10;
    if (last.worked < shortest_ms) return false;
    const int64_t more = last.worked < html::noticed_work ? 0 : last.worked - last.counted;
    last.counted += more;
    // Whichever of its pages does it.
    return page ? html::is_too_much_work(*page, more, last.began) : last.worked > html::longest_work_of_strangers;
}

}  // namespace

void end_endless_scripts(JSRuntime* engine) { JS_SetInterruptHandler(engine, is_endless, nullptr); }
void note_call_from_outside() {
    ++calls_from_outside;
    html::strangers_memory::pause();
}

}  // namespace qjs
