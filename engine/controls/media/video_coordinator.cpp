/*
 * Gathers the repaints of several films into one repaint of a common element per period. A film
 * finds this control by the coordinate event and then posts frame_ready, which sets a flag and
 * starts an animation if none runs. Each step of the animation repaints if the flag is set, and
 * ends the animation after a row of idle steps. Control and animation hold handles to each other,
 * so detached() or the last idle step has to break the ring.
 */
#include "controls/media/video_coordinator.h"

#include "controls/media/video_events.h"
#include "controls/shared/settings.h"
#include "style/animation/animation.h"
#include "view/events/script_members.h"
#include "view/view.h"

namespace html::behavior {

class coordinated_repainting final : public tool::resource_x<coordinated_repainting, animation> {
public:
    explicit coordinated_repainting(video_coordinator_ctl& control) : control_(&control) {}
    std::string_view name() const override { return "videoCoordinator"; }
    int start(view& v, element& e, const style&, const style&) override { return control_->step(v, e); }
    int step(view& v, element& e, int64_t) override { return control_->step(v, e); }

private:
    const tool::handle<video_coordinator_ctl> control_;
};

namespace {

constexpr script_member rows[] = {
    script_property<&video_coordinator_ctl::get_rate, &video_coordinator_ctl::set_rate>("FPS")};
constinit const script_members coordinator_members{"videoCoordinator", rows};

}  // namespace

video_coordinator_ctl::video_coordinator_ctl() : ctl(event_group::behavior) {}
video_coordinator_ctl::~video_coordinator_ctl() = default;
const script_members* video_coordinator_ctl::members() const { return &coordinator_members; }

bool video_coordinator_ctl::attached(view& v, element& e) {
    static const int rate = attr::id_of_name("video-fps");
    if (const std::optional<double> wanted = number_setting(e, rate)) set_rate(v, e, *wanted);
    return true;
}

void video_coordinator_ctl::detached(view* v, element& e) {
    if (v && running_) v->stop_animation(e, running_.get());
    running_ = nullptr;
}

void video_coordinator_ctl::set_rate(view&, element&, const tool::value& rate) {
    constexpr int usual = 32;
    const double wanted = rate.get_double();
    // 30 a second gives int(33.3), so 33 ms. At least 1, because a step that answers 0 ends the
    // animation.
    period_ = wanted > 0 ? std::max(1, int(1000 / wanted)) : usual;
}

bool video_coordinator_ctl::handle_behavior_event(view& v, element& e, event_behavior& b) {
    if (b.code_word == unsigned(video_event::coordinate)) {
        // The film reads this element back from its event and sends its frame_ready there.
        b.from = &e;
        return true;
    }
    if (b.code_word != unsigned(video_event::frame_ready)) return false;
    has_frame_ = true;
    if (!running_) {
        const tool::handle<coordinated_repainting> started = running_ = new coordinated_repainting(*this);
        v.start_animation(e, started);
    }
    return true;
}

int video_coordinator_ctl::step(view& v, element& e) {
    constexpr int most_idle_steps = 10;
    if (std::exchange(has_frame_, false)) {
        idle_steps_ = 0;
        v.refresh_element(e);
        return period_;
    }
    // Ten idle steps are waited out and the eleventh ends it: at 33 ms, about 363 ms after the
    // last repaint.
    if (++idle_steps_ <= most_idle_steps) return period_;
    idle_steps_ = 0;
    running_ = nullptr;
    return 0;
}

}  // namespace html::behavior
