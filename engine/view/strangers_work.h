// The time that strangers in a frame have the program work for them: while their scripts run, and while their pages are
// read, and get styles and boxes. It is forgotten by and by, and not by another page that comes there. How long the
// program waits for them, and what it holds for them.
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

// Open while a page is read, gets its styles and boxes, or is moved. That of a program takes what it needs.
class work_on_page {
public:
    explicit work_on_page(document*);
    ~work_on_page();
    work_on_page(const work_on_page&) = delete;

private:
    static bool is_over();  // long loops ask that
    // This alone, or there was none left.
    bool has_taken_all();

    static constinit thread_local work_on_page* now_;
    struct {
        work_on_page* work;
        bool (*ask)();
        bool (*ask_page)();
    } before_{};
    bool is_open_ = false;
    tool::handle<document> stranger_;
    int64_t began_ = 0, worked_ = 0;
    size_t held_ = 0;
    bool is_over_ = false, is_too_large_ = false;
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

// ---- Memory

// In bytes: what the scripts of such a page hold, with the elements, texts and pictures of all of them.
inline size_t most_memory_of_strangers = size_t(512) << 20;

// What has come while the thread worked for strangers. What has gone at other times may have been theirs.
class strangers_memory {
public:
    static void pause() { is_theirs_ = false; }  // until the next question, the thread works for others
    static size_t held();
    // Whether there is room for so much more, which then counts.
    static bool take(size_t bytes);

private:
    static constinit thread_local bool is_theirs_;
    static constinit thread_local int64_t held_, seen_;
};

}  // namespace html
