/*
 * Widens and narrows scrollbars one unit at a time. Mouse moves enter a bar in a list, with its
 * direction and the time of its next step. One timer is set for the earliest of these times; when
 * it fires, the due steps are made and finished bars leave the list.
 */
#include "view/scrolling/overlay_bars.h"

#include "view/input/timers.h"
#include "view/view.h"

#include <algorithm>

namespace html {

namespace {

constexpr int rest_ms = 100, linger_ms = 1000, step_ms = 16;

}  // namespace

void overlay_bars::mouse_moved(element& e, scrollbar& b, bool unfolds) {
    const int64_t begins = view_.frame_time() + (unfolds ? rest_ms : linger_ms);
    const auto known = std::find_if(changing_.begin(), changing_.end(), [&](const bar& one) { return one.it == &b; });
    if (known == changing_.end()) {
        if (b.unfolded == (unfolds ? scrollbar::full_width : 0)) return;
        changing_.push_back({&e, &b, unfolds, begins});
    } else if (known->unfolds != unfolds || (unfolds && !b.unfolded)) {
        // While a bar is still folded, each move over it starts the wait anew: the mouse has to
        // rest for 100 ms.
        known->unfolds = unfolds;
        known->next_step = begins;
    }
    wait();
}

void overlay_bars::wait() {
    if (changing_.empty()) return;
    const auto next = std::min_element(changing_.begin(), changing_.end(),
                                       [](const bar& a, const bar& b) { return a.next_step < b.next_step; });
    view_.start_timer(std::max(1, int(next->next_step - view_.frame_time())), input_timer::overlay_bars);
}

void overlay_bars::on_timer() {
    const int64_t now = view_.frame_time();
    std::erase_if(changing_, [&](bar& one) {
        const tool::handle<element> of = one.of.lock();
        if (!of || of->view() != &view_) return true;
        const int end = one.unfolds ? scrollbar::full_width : 0;
        // A late timer makes up for missed steps: 40 ms after the due time, those at 0, 16 and 32
        // ms are made.
        for (; one.next_step <= now && one.it->unfolded != end; one.next_step += step_ms) {
            one.it->unfolded += one.unfolds ? 1 : -1;
            view_.refresh_element(*of, one.it->box());
        }
        return one.it->unfolded == end;
    });
    wait();
}

}  // namespace html
