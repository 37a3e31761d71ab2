#include "view/script_animator.h"

#include "view/events/delivery.h"
#include "view/view.h"

namespace html {

int script_animator::start(view& v, element& e, const style&, const style&) { return step(v, e, start_time); }

int script_animator::step(view& v, element& e, int64_t now) {
    double progress = 0;
    if (duration_ms) {
        const bool is_over = now - start_time >= *duration_ms;
        progress = is_over ? 1 : double(now - start_time) / *duration_ms;
        if (pace.is_given()) progress = double(pace.at(float(progress)));
        if (is_over) return call_(v, e, progress), 0;
    }
    return call_(v, e, progress) ? interval_ms : 0;
}

namespace {

class event_animation final : public tool::resource_x<event_animation, animation> {
public:
    event_animation(int code, int reason) : code_(code), reason_(reason) {}
    int start(view&, element&, const style&, const style&) override { return frame_ms; }
    int step(view& v, element& e, int64_t) override {
        event_behavior notice(&e, &e, code_, reason_);
        return offer_to_behaviors(v, e, notice) ? frame_ms : 0;
    }

private:
    static constexpr int frame_ms = 16;
    const int code_, reason_;
};

}  // namespace

bool request_animation_frame_event(view& v, tool::handle<element> e, int event_code, int reason) {
    return v.exec_on_window_thread([&] { v.start_animation(*e, new event_animation(event_code, reason)); });
}

}  // namespace html
