#include "script/endless_scripts.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "foundation/dispatch.h"
#include "script/document_context.h"
#include "view/page_rights.h"

namespace qjs {

namespace {

// What the strangers in a frame have had the program wait. It is forgotten by and by, and not by another page that
// comes there.
class long_work final : public tool::resource_x<long_work> {
public:
    std::string_view class_name() const override { return "qjs.long_work"; }

    static bool is_too_much(html::document& page, int64_t more, int64_t began) {
        html::element& frame = *html::outside_of_strangers(&page);
        if (!find(frame)) frame.extras().resources.push(new long_work);
        return find(frame)->add(more, began) > longest_work_ms;
    }

private:
    static long_work* find(html::element& frame) {
        if (!frame.extras_if_any()) return nullptr;
        for (const tool::handle<tool::resource>& r : frame.extras().resources) {
            if (auto* found = tool::as<long_work>(r.get())) return found;
        }
        return nullptr;
    }
    // Only what lies between two calls is a break: on a busy machine, a call takes far longer than its work.
    int64_t add(int64_t more, int64_t began) {
        constexpr int share = 10;
        if (!more) return ms_;
        ms_ = std::max<int64_t>(0, ms_ - std::max<int64_t>(0, began - worked_until_) / share);
        worked_until_ = tool::async::clock_ms();
        return ms_ += more;
    }

    int64_t ms_ = 0, worked_until_ = 0;
};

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
    if (!stranger) return last.is_strangers = false;
    const int64_t now = tool::async::work_of_thread_ms();
    if (last.is_strangers) last.worked += now - last.now;
    last.is_strangers = true, last.now = now;
    // Whichever of his pages does it. Nobody notices short work, as that of an animation: it isn't counted.
    constexpr int shortest_ms = 10, noticed_ms = 100;
    if (last.worked < shortest_ms) return false;
    const int64_t more = last.worked < noticed_ms ? 0 : last.worked - last.counted;
    last.counted += more;
    html::document* page = context::of(stranger).document();
    return page ? long_work::is_too_much(*page, more, last.began) : last.worked > longest_work_ms;
}

}  // namespace

void end_endless_scripts(JSRuntime* engine) { JS_SetInterruptHandler(engine, is_endless, nullptr); }
void note_call_from_outside() { ++calls_from_outside; }

}  // namespace qjs
