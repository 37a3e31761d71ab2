// Some of those for whom the program works have only so much time, as a script or a page of strangers. Long work asks
// whether it is over, and knows nothing of whom it is for. Everybody else has all the time.
#pragma once

#include <ctime>
#include <utility>

namespace tool {

class patience {
public:
    // For each step of a loop that may take seconds. Whoever is told so leaves out the rest.
    static bool is_over() { return (was_over_ || ++asked_ % seldom == 0) && is_over_by_now(); }
    // For a step that takes long itself, or may take so many milliseconds more.
    static bool is_over_by_now(int more_ms = 0) {
        return was_over_ = ask_page ? ask_page(more_ms) : ask && ask(more_ms);
    }
    // For calls by the thousand, each of which may take long: asks when the clock has gone on since the last one.
    static void note_call() {
        timespec now{};
        if (ask) clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
        if (std::exchange(tick_, now.tv_nsec) != now.tv_nsec) is_over_by_now();
    }
    // For what stays with the page, whichever script has asked for it.
    static bool is_over_for_page(int more_ms = 0) { return ask_page && ask_page(more_ms); }
    // What may take minutes, and asks nobody on the way, is only for those with all the time.
    static bool has_end() { return is_over_by_now(1 << 30); }

    // Of the thread's scripts; null where none run.
    inline static constinit thread_local bool (*ask)(int more_ms) = nullptr;
    // Of the page that is read, laid out or painted, whichever script has led there; null outside of that, and while a
    // script runs that is called on the way.
    inline static constinit thread_local bool (*ask_page)(int more_ms) = nullptr;

private:
    static constexpr unsigned seldom = 1 << 10;

    inline static constinit thread_local unsigned asked_ = 0;
    inline static constinit thread_local long tick_ = 0;
    inline static constinit thread_local bool was_over_ = false;
};

}  // namespace tool
