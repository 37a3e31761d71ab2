// setTimeout, setInterval and their kin: the timers of a page's scripts.
#pragma once

#include "dom/element.h"
#include "foundation/dispatch.h"
#include "script/script_calls.h"

#include <vector>

namespace qjs {

// Lives with the script context of its page; fires from the page's event loop.
class script_timers final : tool::async::timer_cb {
public:
    enum class kind { once = 4, repeating = 5, element = 6 };

    explicit script_timers(context& page) : page_(page) {}
    ~script_timers();
    // Answers its number; 0 for a page that no view shows.
    int64_t start(JSValueConst function, int milliseconds, kind, std::vector<hvalue> arguments = {});
    void stop(int64_t number, kind);
    // Known by its function, which is called on the element for as long as it answers `true`. 0 ms stop it.
    void start_for(html::element&, int milliseconds, JSValueConst function);
    void stop_all_of(const html::element&);

private:
    bool on_timer(const tool::async::timer_def_t&) override;
    tool::async::dispatch* loop();

    struct running_timer {
        int64_t number;
        bool stopped;
    };
    context& page_;
    tool::handle<tool::async::dispatch> loop_;  // below the page's own; made for the first timer
    running_timer* running_ = nullptr;
};

}  // namespace qjs
