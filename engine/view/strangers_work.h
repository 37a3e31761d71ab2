// Pages of strangers may hold the program up for five seconds, and keep 512 MB, all of them together. Whatever the
// thread does for them counts: reading, styles, layout, painting, printing, scripts, and waiting for their servers.
#pragma once

#include "foundation/resource.h"

#include <optional>

namespace html {

class document;

inline int longest_work_of_strangers = 5000;  // milliseconds of the thread's work
inline int least_work_of_strangers = 300;     // for each page, so that it shows after a slow one
inline int least_wait_for_strangers = 1000;
inline size_t most_memory_of_strangers = size_t(512) << 20;  // bytes

class strangers_work {
public:
    // What follows is for the program, unless a page or a script of strangers waits for it.
    static void pause();
    // Whether one of their scripts does, whoever it has called; only below that place on the stack, if there is one.
    inline static constinit thread_local bool (*is_script_waiting)(const void* below) = [](const void*) { return false; };
    // All since the last pause or question was for strangers. Whether they have no time left, had they this much more
    // to do, or no memory. It is asked often.
    static bool is_over(int more_ms = 0);
    static size_t memory();
    // Whether there is room for so much more, which then counts.
    static bool take(size_t bytes);
    // The same for what has come already, while nobody worked for them.
    static bool keep(size_t bytes);
};

// A film, or a connection, that a page keeps open. The system has so many threads and files for a program; strangers take
// no more of them than they need.
class open_line {
public:
    open_line() = default;
    ~open_line() { end(); }
    open_line(const open_line&) = delete;

    bool begin(bool is_strangers);  // false when they have too many
    void end();

private:
    bool is_counted_ = false;
};

// Open while a page is read, gets its styles and boxes, moves, is painted or printed. That of a program takes what it
// needs.
class work_on_page {
public:
    explicit work_on_page(document*);
    ~work_on_page();
    work_on_page(const work_on_page&) = delete;

private:
    struct state {
        bool (*ask_page)(int);
        int least;
    };
    const tool::handle<document> stranger_;
    std::optional<state> before_;
};

// After a stretch of work for the page.
void end_if_too_much(document& stranger);
// Such a page has had all its time, or lies in one: it shows as far as it has got, and does no more.
bool is_at_its_end(const document&);

// While the program stands still until something has come, for a minute at most. For strangers, that is work.
class patient_wait {
public:
    explicit patient_wait(bool is_strangers);
    ~patient_wait();
    patient_wait(const patient_wait&) = delete;
    int64_t deadline() const;  // as tool::async::clock_ms() has it

private:
    const bool is_strangers_;
    const int64_t begin_;
};

}  // namespace html
