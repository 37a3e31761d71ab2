// The time that strangers in a frame have the program work for them: while their scripts run, and while their pages get
// styles and boxes. It is forgotten by and by, and not by another page that comes there. And how long it waits for
// them.
#pragma once

#include "foundation/resource.h"

namespace html {

class document;
class element;

// In milliseconds of the thread's work. Nobody notices short work, as that of an animation: it isn't counted.
inline int longest_work_of_strangers = 5000;
inline constexpr int noticed_work = 100;

// Counts what a script has done since that time, and answers whether all of it together is too much.
bool is_too_much_work(document&, int64_t more, int64_t began);
// The thread's work without what is counted already: scripts may wait for their page's layout.
int64_t uncounted_work();
// Such a page has taken too long to lay out: its scripts and animations would have it take longer still.
bool is_at_its_end(const document&);

// The page of a stranger that the element shows, if it is such a frame.
document* find_stranger_in(const element& frame);

// Open while elements get their styles or boxes, or are moved.
class work_on_pages {
public:
    work_on_pages();
    explicit work_on_pages(const element& e) : work_on_pages() { go_on_with(e); }
    ~work_on_pages();
    work_on_pages(const work_on_pages&) = delete;
    void go_on_with(const element&);
    bool is_at_its_end() const { return stranger_ && html::is_at_its_end(*stranger_); }

private:
    void count();
    // What the patience of layout asks: it alone has taken all of a stranger's time, or he had none left.
    static bool is_over();

    static constinit thread_local work_on_pages* now_;
    work_on_pages* const around_;
    bool (*const asked_before_)();
    const document* page_ = nullptr;  // of the last element; only compared
    tool::handle<document> stranger_;
    int64_t began_ = 0, worked_ = 0;
};

// While a script is held up until something has come, for a minute at most. Strangers could have the program wait for
// them again and again: they share a few seconds in each minute.
inline int longest_wait_of_strangers = 3000;
class patient_wait {
public:
    explicit patient_wait(bool is_strangers);
    ~patient_wait();
    patient_wait(const patient_wait&) = delete;
    int64_t deadline() const;  // as tool::async::clock_ms() has it

private:
    static thread_local int64_t minute_, waited_;
    const bool is_strangers_;
    const int64_t begin_;
};

}  // namespace html
