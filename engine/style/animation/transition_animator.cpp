/*
 * Runs the transitions that the new style lists, from the old style to the new. start makes the
 * parts and may have them measured; step then moves a clock of its own, which retarget can turn
 * round so that the same parts run back.
 */
#include "style/animation/transition_animator.h"

#include "css/property_registry.h"

namespace html {

int css_std_property_animator::start(view& v, element& e, const style&, const style&) {
    if (!to_->transitions) return 0;
    last_step_ = frame_time(v);
    for (const auto& item : to_->transitions->items) {
        pace own{item.value.timing, item.value.delay, item.value.duration};
        property_motion motion(int(item.key), *from_, *to_);
        if (css_property_id(item.key) == css_property_id::background_image) start_fade(*from_, *to_, own);
        // What doesn't move follows the computed style, whatever becomes of that meanwhile.
        parts_.push_back({std::move(motion), own});
    }
    // Taken before the parts that don't move are dropped, so their names are listed too.
    names_ = names_of_parts();
    std::erase_if(parts_, [](const part& p) { return !p.motion.is_moving(); });
    ask_for_sizes(v, e);
    return step(v, e, last_step_);
}

int css_std_property_animator::step(view& v, element& e, int64_t now) {
    constexpr int frame = 16;
    // The clock is read even while sizes are awaited, so that time isn't counted as part of the
    // transition.
    int64_t passed = now - std::exchange(last_step_, now);
    if (waits_for_sizes()) return frame;
    elapsed_ += goes_back_ ? -passed : passed;
    bool is_on_its_way = move_to(v, e, std::max<int64_t>(0, elapsed_));
    // On the way back move_to still answers true at 0, so reaching the start has to be tested
    // here.
    return is_on_its_way && (!goes_back_ || elapsed_ > 0) ? frame : 0;
}

bool css_std_property_animator::retarget(const style& now, const style& before) {
    auto same = [](const style& a, const style& b) { return &a == &b || a.equals(b); };
    const style &start = goes_back_ ? *to_ : *from_, &goal = goes_back_ ? *from_ : *to_;
    // Only an exact return turns round. elapsed_ stays: turned at 120 ms, the transition is at 80
    // after 40 more.
    if (!same(now, start) || !same(before, goal)) return false;
    goes_back_ = !goes_back_;
    return true;
}

}  // namespace html
