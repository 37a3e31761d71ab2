#include "script/endless_scripts.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "script/document_context.h"

#include <ctime>

namespace qjs {

namespace {

// What a page is allowed, once it has gone too far.
class patience final : public tool::resource_x<patience> {
public:
    std::string_view class_name() const override { return "qjs.patience"; }
    int ms = longest_work_ms;

    static patience* with(const html::document& page) {
        if (!page.extras_if_any()) return nullptr;
        for (const tool::handle<tool::resource>& r : page.extras_if_any()->resources) {
            if (auto* found = tool::as<patience>(r.get())) return found;
        }
        return nullptr;
    }
    static int left_with(const html::document* page) {
        const patience* known = page ? with(*page) : nullptr;
        return known ? known->ms : longest_work_ms;
    }
    static void lose(html::document& page) {
        if (!with(page)) page.extras().resources.push(new patience);
        with(page)->ms /= 2;
    }
};

thread_local unsigned calls_from_outside;

// Waiting for people, or for a busy machine, isn't the script's fault.
int64_t work_of_thread_ms() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return int64_t(now.tv_sec) * 1000 + now.tv_nsec / 1'000'000;
}

// The engine asks each time that some thousand steps are done.
int is_endless(JSRuntime* engine, void*) {
    static thread_local struct {
        JSContext* page;
        unsigned call;
        int64_t since;
    } running;
    JSContext* stranger = script_calling_stranger(engine);
    if (!stranger) return running.page = nullptr, false;
    const int64_t now = work_of_thread_ms();
    if (running.page != stranger || running.call != calls_from_outside) running = {stranger, calls_from_outside, now};
    html::document* page = context::of(stranger).document();
    if (now - running.since < patience::left_with(page)) return false;
    if (page) patience::lose(*page);
    return true;
}

}  // namespace

void end_endless_scripts(JSRuntime* engine) { JS_SetInterruptHandler(engine, is_endless, nullptr); }
void note_call_from_outside() { ++calls_from_outside; }

}  // namespace qjs
