// Opens a window and prints its events until it is closed:
//   ninja -C build/dev window_events && build/dev/bin/window_events
#include "tests/platform/event_log.h"

#include <cstdio>
#include <limits>

int main() {
    tool::handle<tests::event_log> log = new tests::event_log;
    log->listener = [](const std::string& line) {
        std::puts(line.c_str());
        std::fflush(stdout);
    };
    wing::window_hints hints;
    hints.title = "Events";
    hints.size = {400, 300};
    tool::handle<wing::window> window = wing::open_window(hints, *log);
    if (!window) {
        std::fprintf(stderr, "%s\n", wing::last_error().text.c_str());
        return 1;
    }
    while (window->controller() && !window->should_close()) wing::pump(std::numeric_limits<int64_t>::max());
    wing::destroy_window(*window);
}
