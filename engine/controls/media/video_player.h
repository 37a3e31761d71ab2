// What plays films: a library of the system that may not be there.
#pragma once

#include "controls/media/frame_exchange.h"
#include "foundation/dispatch.h"

#include <atomic>
#include <functional>
#include <memory>

namespace html::behavior {

class video_ctl;

// How a player's threads reach their control. It closes when the control leaves, or takes another player.
class video_link final : public tool::resource {
public:
    explicit video_link(video_ctl& control) : control(&control), loop_(tool::async::dispatch::current()) {}

    // From any thread; runs on the page's, if the control is still there.
    void post(std::function<void(video_ctl&)> task);
    void frame_is_ready(const gool::rect& changed = {});

    frame_exchange frames;
    std::atomic<bool> is_open = true;
    video_ctl* control;  // for the page's thread

private:
    const tool::handle<tool::async::dispatch> loop_;
};

// All members are called on the page's thread. The destructor waits for the player's own threads.
class video_player {
public:
    virtual ~video_player() = default;

    // Whether it tells itself when it plays, and may be used again after unload().
    virtual bool starts_itself() const { return false; }
    virtual void unload() {}
    virtual bool play() = 0;
    virtual void stop() = 0;  // keeps the position
    virtual double duration() const = 0;
    virtual double position() const = 0;
    virtual bool set_position(double seconds) = 0;
    virtual double volume() const = 0;  // from 0 to 1
    virtual bool set_volume(double) = 0;
    virtual double balance() const { return 0; }  // from -1 to 1
    virtual bool set_balance(double) { return false; }
};

// Null when the library isn't there, or can't play it.
std::unique_ptr<video_player> play_by_gstreamer(const tool::string& address, tool::handle<video_link>);
std::unique_ptr<video_player> play_by_vlc(const tool::string& address, tool::handle<video_link>);

}  // namespace html::behavior
