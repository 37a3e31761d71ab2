// Hosts let elements be called again and again: by timers, and with the frames of the view.
#include "api/elements/host_behavior.h"
#include "api/elements/node_call.h"
#include "dom/document.h"
#include "dom/element_timer.h"
#include "foundation/dispatch.h"
#include "style/animation/animation.h"

using namespace api;
using html::element;
using html::view;

namespace {

constexpr int of_host_timers = 2;  // the third number of each, which tells them from those of the engine

// The payload of a host's timer. It keeps the whole id, by which FenlowSetTimerImp finds it again
// to stop it, and is_due answers whether a handler still claims it.
class host_timer final : public tool::resource_x<host_timer, html::element_timer> {
public:
    explicit host_timer(uintptr_t id) : id(id) {}

    bool is_due(view& v, element& e) override {
        // A ctl of another kind, or an ext_ctl that doesn't want timers, claims nothing here.
        auto goes_on = [&](html::ctl& c) {
            const auto* host = tool::as<ext_ctl>(&c);
            return host && host->hear_timer(e, id);
        };
        // Handlers of the window are asked at the root element alone, and just when none of its
        // own behaviors has claimed the timer.
        const bool is_claimed = html::any_behavior(e.behaviors(), goes_on) ||
                                (&e == v.root() && html::any_behavior(v.window_behaviors(), goes_on));
        // Read after the handlers have run: one of them may have stopped this very timer, and then
        // its claim no longer counts.
        return is_claimed && !is_stopped;
    }

    const uintptr_t id;
    bool is_stopped = false;  // maybe by who hears of it right now
};

}  // namespace

fenlow_result FenlowSetTimerImp(fenlow_element* e, uint32_t milliseconds, uintptr_t id) {
    auto set = [](view&, element& e, uint32_t milliseconds, uintptr_t id) -> fenlow_result {
        html::document* page = e.get_document();
        tool::async::dispatch* dispatch = page ? page->dispatch() : nullptr;
        if (!dispatch) return FENLOW_NO_VIEW;
        if (milliseconds) {
            // 3000000000 doesn't fit an int, so it becomes 2147483647.
            const int period = int(std::min(milliseconds, uint32_t(INT32_MAX)));
            // The id travels as two halves: 0x100000002 gives 2 and 1. It is widened first,
            // because shifting a 32-bit uintptr_t by 32 bits is undefined.
            dispatch->start_timer(period, int(id), int(uint64_t(id) >> 32), of_host_timers, &e)->payload =
                new host_timer(id);
            return FENLOW_OK;
        }
        auto stop = [id](const tool::async::timer_def_t& timer) {
            auto* found = tool::as<host_timer>(timer.payload.get());
            // The single = is meant: it marks the timer for an is_due that may be running now, and
            // yields true so that the timer matches.
            return found && found->id == id && (found->is_stopped = true);
        };
        dispatch->stop_timers_if(stop, &e);
        return FENLOW_OK;
    };
    return call_element(set, e, milliseconds, id);
}

namespace {

class frame_events final : public tool::resource_x<frame_events, html::animation> {
public:
    frame_events(int code, intptr_t reason) : code_(code), reason_(reason) {}
    std::string_view name() const override { return "host"; }
    int event_code() const override { return 0; }  // scripts hear nothing of it

    int start(view&, element&, const html::style&, const html::style&) override { return frame_ms; }
    int step(view& v, element& e, int64_t) override {
        // The element is both target and source. A step answers 16 if the event was handled and 0
        // if not, so the host's answer decides.
        html::event_behavior event(&e, &e, code_, reason_);
        return v.send_event(event) ? frame_ms : 0;
    }

private:
    static constexpr int frame_ms = 16;
    const int code_;
    const intptr_t reason_;
};

}  // namespace

fenlow_result FenlowRequestAnimationFrameEventImp(fenlow_element* e, uint32_t code, uintptr_t reason) {
    auto request = [](view& v, element& e, uint32_t code, uintptr_t reason) -> fenlow_result {
        return v.start_animation(e, new frame_events(int(code), intptr_t(reason))) ? FENLOW_OK : FENLOW_FAILED;
    };
    return call_element(request, e, code, reason);
}
