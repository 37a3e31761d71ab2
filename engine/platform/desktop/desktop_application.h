// xwing::application: the application of the views that have windows of their own.
#pragma once

#include "graphics/skia/skia_application.h"

#include <functional>
#include <vector>

namespace atk {
class reader_watch;
}

namespace xwing {

class settings_portal;
class window_host;

// What the loop of one thread knows. Windows live on the thread that has opened them.
struct thread_windows {
    std::vector<window_host*> open;              // as they were opened
    window_host* modal = nullptr;                // the innermost one that the program waits for
    std::unique_ptr<settings_portal> settings;   // while some are open
    std::unique_ptr<atk::reader_watch> readers;  // likewise
    int depth = 0, code = 0;                     // of loops within each other
    bool quits = false;

    thread_windows();
    ~thread_windows();
};

// Stands beside that of the process, which serves views without a window as well. Made on the first call, on the thread
// of the first windows; never destroyed. All that is said of windows here means those of the calling thread.
class application final : public tool::resource_x<application, xskia::application> {
public:
    static application& instance();

    // Until the main window has closed, or somebody quits. Sleeps while there is nothing to do. Answers the code that
    // `quit` was given, else 0. While no window has opened yet, it goes on as long as there is more to come.
    int run(const std::function<bool()>& has_more = {});
    void quit(int code = 0);  // threads without a loop end that of the first one
    // One round of the loop, which waits until the deadline (of async::clock_ms) at most. Dialogs run it, too.
    void run_once(int64_t deadline);

    // False once somebody has quit, or the last window has closed: a loop that calls `run_once` ends, too.
    bool is_needed() const;
    // As they were opened.
    std::vector<tool::handle<window_host>> open_windows() const;

    // ---- What the platform knows of a view's window
    gool::size client_size(const html::view&) const override;
    gool::size frame_size(const html::view&) const override;
    gool::rect monitor_work_area(const html::view&) const override;
    std::optional<gool::point> cursor_position(const html::view&) const override;
    gool::point position_on_screen(const html::view&) const override;
    std::optional<bool> is_key_down(int key) const override;
    gool::size pixels_per_inch(const html::view&) const override;
    bool request_animation_frame(html::view&) override;
    void add_media_vars(const html::view&, tool::dictionary<tool::ustring, tool::value>&) const override;

private:
    friend class window_host;
    application();
    ~application() override;

    void window_opened(window_host&);
    void window_closed(window_host&);

    static thread_windows& here();
};

}  // namespace xwing
