// <video src="film.webm">: the frames are the element's foreground image.
#pragma once

#include "controls/media/video_player.h"
#include "view/events/behavior.h"
#include "view/strangers_work.h"

#include <optional>

namespace html::behavior {

class host_video;

// Owns at most one player at a time, together with its link and the latest frame. The control's
// own state belongs to the page's thread; a player's threads reach it only by way of the
// video_link.
class video_ctl : public ctl {
public:
    video_ctl();
    ~video_ctl() override;
    tool::string name() const override { return "video"; }
    int control_type() const override { return 39; }
    const script_members* members() const override;

    bool attached(view&, element&) override;
    void detached(view*, element&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool intrinsic_width(view&, element&, int&) override;
    bool intrinsic_height(view&, element&, int&) override;
    tool::handle<gool::image> get_image(view&, element&) override { return frame_; }

    // ---- What the player tells, on the page's thread
    void started();
    void frame_arrived();
    // With tells_stop, a stop event goes out before the ended one.
    void ended(bool tells_stop);
    void failed(const tool::ustring& problem);

    // ---- For scripts
    using arguments = tool::slice<tool::value>;
    tool::value load(view&, element&, arguments);
    tool::value unload(view&, element&, arguments);
    tool::value play(view&, element&, arguments);
    tool::value stop(view&, element&, arguments);
    tool::value rewind(view&, element&, arguments);
    tool::value get_playing(view&, element&) { return is_playing_; }
    tool::value get_ended(view&, element&) { return has_ended_; }
    tool::value get_duration(view&, element&) { return player_ ? player_->duration() : 0.0; }
    // -1 means that there is no player, since 0 is a real position.
    tool::value get_position(view&, element&) { return player_ ? player_->position() : -1.0; }
    void set_position(view&, element&, const tool::value&);
    tool::value get_width(view&, element&) { return size().width; }
    tool::value get_height(view&, element&) { return size().height; }
    tool::value get_rendering_box(view&, element&);
    tool::value get_volume(view&, element&) { return player_ ? player_->volume() : 0.0; }
    void set_volume(view&, element&, const tool::value&);
    tool::value get_balance(view&, element&) { return player_ ? player_->balance() : 0.0; }
    void set_balance(view&, element&, const tool::value&);

protected:
    tool::handle<host_video> take_host_video();  // from now on, frames come from there

private:
    gool::size size() const { return frame_ ? frame_->get_size() : gool::size(); }
    bool open(view&, element&, const tool::string& address);
    void unload();
    bool play(view&, element&);
    void stop(view&, element&);
    void tell(int code, int reason = 0, tool::value data = {});

    // Null when nothing is open. Its destructor waits for threads that use the link, so unload()
    // closes that first.
    std::unique_ptr<video_player> player_;
    tool::handle<video_link> link_;
    // Filled by frame_arrived(); null before the first frame and after unload(). The element's
    // natural size is taken from it.
    tool::handle<gool::bitmap> frame_;
    open_line line_;
    // Weak, so a film doesn't keep the other element alive. Once that is gone, the film repaints
    // itself again.
    tool::weak_handle<element> coordinator_;  // repaints this film together with others
    // has_ended_ makes the next play() go back to 0, and has_failed_ lets only the first report of
    // a failure through. unload() clears all three.
    bool is_playing_ = false, has_ended_ = false, has_failed_ = false;
};

}  // namespace html::behavior
