#include "view/strangers_work.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "foundation/debug_output.h"
#include "foundation/dispatch.h"
#include "foundation/patience.h"
#include "foundation/taken_memory.h"
#include "graphics/bitmap.h"
#include "view/page_rights.h"
#include "view/view.h"

#include <ctime>

namespace html {

namespace {

constexpr int noticed = 100;  // milliseconds: shorter work, as that of an animation, isn't counted

// Of the thread. A stretch is what is done for strangers without a break.
struct all_work {
    bool goes_on = false;        // the stretch
    int least = 0;               // that the page may take which is open, so that no pause ends it
    int64_t ms = 0, before = 0;  // of this stretch, and of those before it, as they are forgotten by and by
    int64_t bytes = 0, bytes_before = 0;
    int64_t worked = 0, taken = 0, now = 0;  // when somebody asked last
    long tick = 0;

    void look();
    bool has_time(int64_t more) const {
        constexpr int least_of_script = 10;
        return ms + more <= std::max(least, least_of_script) || before + counted() + more <= longest_work_of_strangers;
    }
    int64_t counted() const { return ms < noticed ? 0 : ms; }
    // Where others have left too little, a page still gets what it takes to show it.
    bool has_room() const {
        const auto most = int64_t(most_memory_of_strangers);
        return bytes <= most || bytes <= bytes_before + most / 16;
    }
};

constinit thread_local all_work theirs;

void all_work::look() {
    const int64_t worked_before = std::exchange(worked, tool::async::work_of_thread_ms());
    const int64_t taken_before =
        std::exchange(taken, int64_t(tool::taken_memory()) + gool::bitmap::pixels_of_all() * int64_t(sizeof(uint32_t)));
    const int64_t asked_before = std::exchange(now, tool::async::clock_ms());
    // What has gone at other times may have been theirs.
    if (goes_on || taken < taken_before) bytes = std::max<int64_t>(0, bytes + taken - taken_before);
    if (std::exchange(goes_on, true)) {
        ms += worked - worked_before;
        return;
    }
    // The time of a stretch itself is no break: on a busy machine, it takes far longer than its work.
    constexpr int share = 10;
    before = std::min<int64_t>(before + counted(), longest_work_of_strangers);
    before = std::max<int64_t>(0, before - (now - asked_before) / share);
    ms = 0, bytes_before = bytes;
}

}  // namespace

void strangers_work::pause() {
    if (theirs.goes_on && !theirs.least) theirs.goes_on = is_script_waiting(nullptr);
}

bool strangers_work::is_over(int more_ms) {
    timespec clock{};
    clock_gettime(CLOCK_MONOTONIC_COARSE, &clock);  // the others take longer than most that asks
    const bool is_new = std::exchange(theirs.tick, clock.tv_nsec) != clock.tv_nsec || !theirs.goes_on;
    if (is_new || more_ms) theirs.look();  // what takes long takes memory, too
    return !theirs.has_time(more_ms) || !theirs.has_room();
}

size_t strangers_work::memory() {
    theirs.look();
    return size_t(theirs.bytes);
}

bool strangers_work::take(size_t bytes) {
    if (memory() + bytes > most_memory_of_strangers) return false;
    theirs.bytes += int64_t(bytes), theirs.taken += int64_t(bytes);
    return true;
}

bool strangers_work::keep(size_t bytes) {
    theirs.look();
    theirs.bytes += int64_t(bytes);
    return theirs.bytes <= int64_t(most_memory_of_strangers);
}

// ---- Lines

static constinit thread_local int lines_of_strangers = 0;

bool open_line::begin(bool is_strangers) {
    constexpr int most = 50;
    end();
    if (!is_strangers) return true;
    is_counted_ = lines_of_strangers < most;
    lines_of_strangers += is_counted_;
    return is_counted_;
}

void open_line::end() { lines_of_strangers -= std::exchange(is_counted_, false); }

// ---- Pages

// What a program has put around it, as the template of its sheets, is no better.
static document* find_stranger(document* page) {
    while (page && !frame_of_stranger(*page)) {
        const element* frame = frame_of(*page);
        page = frame ? frame->get_document() : nullptr;
    }
    return page;
}

work_on_page::work_on_page(document* page) : stranger_(find_stranger(page)) {
    bool (*const ask)(int) = stranger_ ? &strangers_work::is_over : +[](int) { return false; };
    const bool is_picture = page && page->view() && page->view()->is_picture;  // it is for whoever shows it
    if (!page || is_picture || tool::patience::ask_page == ask) return;
    before_ = {std::exchange(tool::patience::ask_page, ask), theirs.least};
    if (!stranger_) return;
    strangers_work::pause();
    theirs.look();
    constexpr int least_at_end = 50;
    theirs.least = html::is_at_its_end(*stranger_) ? least_at_end : std::max(least_work_of_strangers, 1);
}

work_on_page::~work_on_page() {
    if (!before_) return;
    tool::patience::ask_page = before_->ask_page;
    if (!stranger_) return;
    theirs.look();
    theirs.least = before_->least;
    strangers_work::pause();
    if (!strangers_work::is_script_waiting(nullptr)) end_if_too_much(*stranger_);
}

void end_if_too_much(document& stranger) {
    if (!theirs.counted() && theirs.has_room()) return;
    element_extras& page = stranger.extras();
    page.long_work += int(theirs.ms);
    // Others may have taken most of it.
    const int64_t all = theirs.before + theirs.ms;
    const bool is_too_long = all > longest_work_of_strangers && page.long_work > longest_work_of_strangers / 5;
    if (!(is_too_long || !theirs.has_room()) || std::exchange(page.is_at_its_end, true)) return;
    debug_printf(debug_subsystem::markup, debug_severity::rejected, "%s takes too %s, and does no more\n",
                 tool::url(stranger.url()).to_printable(), theirs.has_room() ? "long" : "much memory");
}

bool is_at_its_end(const document& page) {
    const element* frame = frame_of(page);
    const document* around = frame ? frame->get_document() : nullptr;
    return (page.extras_if_any() && page.extras_if_any()->is_at_its_end) || (around && is_at_its_end(*around));
}

// ---- Waiting

patient_wait::patient_wait(bool is_strangers) : is_strangers_(is_strangers), begin_(tool::async::clock_ms()) {
    if (!is_strangers || theirs.goes_on) return;
    theirs.look();  // some is forgotten by now
    theirs.goes_on = false;
}

patient_wait::~patient_wait() {
    if (is_strangers_) theirs.ms += tool::async::clock_ms() - begin_;
}

int64_t patient_wait::deadline() const {
    constexpr int longest = 60'000;
    const int64_t left = longest_work_of_strangers - theirs.before - theirs.ms;
    return begin_ + (is_strangers_ ? std::max<int64_t>(left, least_wait_for_strangers) : longest);
}

}  // namespace html
