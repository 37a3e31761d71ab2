/*
 * Limits the time that a document may spend on painting. The first guard that qualifies on a
 * thread registers itself in now_ and hooks into tool::patience, and the static questions go to
 * it. Its end restores the hook and adds a slow run to the page's total.
 */
#include "layout/paint/painting_patience.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "foundation/debug_output.h"
#include "foundation/dispatch.h"
#include "foundation/patience.h"
#include "graphics/path.h"
#include "view/page_rights.h"

namespace html {

constinit thread_local painting_patience* painting_patience::now_ = nullptr;

painting_patience::painting_patience(const element& e) {
    // A guard that returns here keeps page_ null and must never become now_, whose methods use
    // page_ unchecked.
    if (now_ || !e.is_document() || e.get_document()->sees_around) return;
    now_ = this;
    asked_before_ = std::exchange(tool::patience::ask_page, is_over_by_now);
    page_ = e.get_document();
    began_ = tool::async::work_of_thread_ms();
}

painting_patience::~painting_patience() {
    if (now_ != this) return;
    now_ = nullptr;
    tool::patience::ask_page = asked_before_;
    if (const int64_t took = work(); took > slow_painting) page_->extras().slow_painting += int(took);
}

int64_t painting_patience::work() const { return tool::async::work_of_thread_ms() - began_; }

bool painting_patience::is_tangle(const gool::path& p) {
    constexpr float most = 3000;  // some tenths of a second
    return (now_ || is_strangers_doing()) && p.lines_in_row() > most;
}

bool painting_patience::ask() {
    constexpr unsigned seldom = 8;  // the question costs more than most elements, but for those of slow pages
    return is_over_ || ((++asked_ % seldom == 0 || page_->extras().slow_painting) && look());
}

bool painting_patience::was_over() const { return page_->extras().paints_endlessly; }

bool painting_patience::look() {
    element_extras& page = page_->extras();
    // By the initial limits, a painting of 2000 ms leaves the next one 3000. Once a page has been
    // over, it gets 200.
    is_over_ = work() > (page.paints_endlessly ? longest_later_painting : longest_painting - page.slow_painting) ||
               (asked_before_ && asked_before_());  // it is one of many sheets
    if (is_over_ && !std::exchange(page.paints_endlessly, true))
        debug_printf(debug_subsystem::markup, debug_severity::rejected,
                     "%s takes too long to paint, and is shown in part\n", tool::url(page_->url()).to_printable());
    return is_over_;
}

}  // namespace html
