// Scripts of strangers have only so much time, also for what a single call does, and so have their pages while
// they are laid out or painted. Long work asks whether it is over.
#pragma once

namespace tool {

class patience {
public:
    // For each step of a loop that may take seconds. Whoever is told so leaves out the rest: that script ends with its
    // next step. Everybody else has all the time.
    static bool is_over() { return (was_over_ || ++asked_ % seldom == 0) && is_over_by_now(); }
    // For a step that takes long itself.
    static bool is_over_by_now() { return was_over_ = (ask && ask()) || (ask_page && ask_page()); }

    // Of the thread's scripts; null where none run.
    inline static constinit thread_local bool (*ask)() = nullptr;
    // Of the page that is laid out or painted, if it has an end.
    inline static constinit thread_local bool (*ask_page)() = nullptr;

private:
    static constexpr unsigned seldom = 1 << 10;

    inline static constinit thread_local unsigned asked_ = 0;
    inline static constinit thread_local bool was_over_ = false;
};

}  // namespace tool
