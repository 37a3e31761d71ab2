// Lottie animations: <lottie src="wave.json" autoplay loop>.
#pragma once

#include "graphics/vector_animation.h"
#include "view/events/behavior.h"

namespace html::behavior {

// Only a handle to it is declared in this header, so its definition isn't needed here.
class lottie_playback;

// Holds the state of one animation: the settings, the animation itself and the playback that
// exists while it runs. The accessors defined inline only read or write a field, so setting speed,
// loop or forward doesn't restart or repaint anything by itself; the new value counts from the
// next time that field is read.
class lottie_ctl final : public ctl {
public:
    lottie_ctl();
    ~lottie_ctl() override;
    tool::string name() const override { return "lottie"; }
    // The same number as video_ctl answers, so control_type() can't tell the two apart; name()
    // can.
    int control_type() const override { return 39; }
    const script_members* members() const override;

    bool attached(view&, element&) override;
    void detached(view*, element&) override;
    void on_attribute_change(view&, element&, int attribute) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool intrinsic_width(view&, element&, int&) override;
    bool intrinsic_height(view&, element&, int&) override;
    bool draw_content(view&, element&, gool::graphics&, gool::point) override;

    // ---- For scripts
    using arguments = tool::slice<tool::value>;
    tool::value load(view&, element&, arguments);
    tool::value play(view&, element&, arguments);  // from, to: frames, or fractions of them all
    tool::value stop(view&, element&, arguments);
    tool::value update(view&, element&, arguments) { return false; }
    tool::value get_speed(view&, element&) { return speed_; }
    void set_speed(view&, element&, const tool::value& v) { speed_ = v.get_double(); }
    tool::value get_loop(view&, element&) { return loops_; }
    void set_loop(view&, element&, const tool::value& v) { loops_ = v.to_bool(); }
    tool::value get_forward(view&, element&) { return is_forward_; }
    void set_forward(view&, element&, const tool::value& v) { is_forward_ = v.to_bool(); }
    // Playing means that playback_ holds a handle, so there is no second flag to keep in step.
    // Whoever ends a playback has to clear the handle, or scripts go on reading true.
    tool::value get_playing(view&, element&) { return bool(playback_); }
    tool::value get_duration(view&, element&);
    tool::value get_markers(view&, element&);
    tool::value get_frame(view&, element&) { return frame_; }
    void set_frame(view&, element&, const tool::value&);
    tool::value get_frames(view&, element&) { return frames_; }
    tool::value get_position(view&, element&);
    void set_position(view&, element&, const tool::value&);

    // Shows the next frame. Answers the milliseconds until the one after it; 0 at the end.
    int step(view&, element&);
    void playback_ended(const lottie_playback&);

private:
    void read_settings(view&, element&);
    bool set_source(view&, element&, const tool::string& address);
    void arrived(request&);
    void read(view&, element&, request&);
    bool start(view&, element&);
    // Differs from the script's stop() only in having no arguments, so the number of parameters
    // decides which one a call reaches.
    bool stop(view&, element&);
    void show(view&, element&, int frame);

    tool::string source_;
    // Unless something changes them, it runs forward, once, and only when asked.
    bool loops_ = false, plays_at_once_ = false, is_forward_ = true;
    double speed_ = 1;
    tool::handle<gool::vector_animation> animation_;
    bool is_endless_ = false;  // took all the time that a stranger's page has
    int frames_ = 0, first_ = 0, last_ = 0, frame_ = 0;  // the next one to show
    tool::handle<lottie_playback> playback_;             // while it plays
};

}  // namespace html::behavior
