/*
 * Steps a bookmark through a range in either direction; the start belongs to the range, the end
 * doesn't.
 */
#include "dom/range_walker.h"

namespace html {

range_walker::range_walker(const bookmark& a, const bookmark& b, bool forwards)
    : start_(a.normalized()), end_(b.normalized()), forwards_(forwards) {
    // The two places may come in either order.
    if (bookmark::compare(start_, end_) > 0) std::swap(start_, end_);
}

bool range_walker::is_in_range() {
    const node* n = current.node.get();
    // No comparison is needed while the walk stays in a text that holds neither end.
    if (n && n == inside_) return true;
    if (!current.is_valid()) return false;
    if (forwards_ ? bookmark::compare(current, end_) >= 0 : bookmark::compare(current, start_) < 0) return false;
    inside_ = n->is_text() && n != start_.node && n != end_.node ? n : nullptr;
    return true;
}

bool range_walker::next(bookmark& out) {
    passed_ = 0;
    if (!started_) {
        current = forwards_ ? start_ : end_;
        started_ = true;
        // The end itself is out of range, so a backward walk steps before its first answer.
        if (!forwards_ && current.is_valid()) current.node->prev_char(current, passed_);
    } else if (const tool::handle<node> at = current.node) {
        forwards_ ? at->next_char(current, passed_) : at->prev_char(current, passed_);
    }
    started_ = is_in_range();
    if (!started_) {
        inside_ = nullptr;
        return false;
    }
    out = current;
    return true;
}

}  // namespace html
