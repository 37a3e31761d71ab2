#include "style/animation/transition_animator.h"

#include "css/property_registry.h"
#include "layout/layout_record.h"
#include "view/view.h"

namespace html {

int css_std_property_animator::start(view& v, element& e, const style&, const style&) {
    if (!to_->transitions) return 0;
    last_step_ = v.frame_time();
    for (const auto& item : to_->transitions->items) {
        pace own{item.value.timing, item.value.delay, item.value.duration};
        property_motion motion(int(item.key), *from_, *to_);
        if (css_property_id(item.key) == css_property_id::background_image) start_fade(*from_, *to_, own);
        // What doesn't move follows the computed style, whatever becomes of that meanwhile.
        parts_.push_back({std::move(motion), own});
    }
    names_ = names_of_parts();
    std::erase_if(parts_, [](const part& p) { return !p.motion.is_moving(); });
    waits_for_sizes_ = std::any_of(parts_.begin(), parts_.end(),
                                   [](const part& p) { return p.motion.needs_size(0) || p.motion.needs_size(1); });
    if (waits_for_sizes_) v.measure_transition(e);
    return step(v, e, last_step_);
}

int css_std_property_animator::step(view& v, element& e, int64_t now) {
    constexpr int frame = 16;
    int64_t passed = now - std::exchange(last_step_, now);
    if (waits_for_sizes_) return frame;
    elapsed_ += goes_back_ ? -passed : passed;
    bool is_on_its_way = move_to(v, e, std::max<int64_t>(0, elapsed_));
    return is_on_its_way && (!goes_back_ || elapsed_ > 0) ? frame : 0;
}

void css_std_property_animator::show_end(view& v, element& e, int end) {
    for (part& p : parts_) p.progress = float(end);
    e.update_animated_style(v);
}

void css_std_property_animator::take_sizes(const element& e, int end) {
    for (part& p : parts_) {
        if (p.motion.needs_size(end)) p.motion.set_size(end, {e.layout().width, e.layout().height});
    }
    waits_for_sizes_ = end == 0;
}

bool css_std_property_animator::retarget(const style& now, const style& before) {
    auto same = [](const style& a, const style& b) { return &a == &b || a.equals(b); };
    const style &start = goes_back_ ? *to_ : *from_, &goal = goes_back_ ? *from_ : *to_;
    if (!same(now, start) || !same(before, goal)) return false;
    goes_back_ = !goes_back_;
    return true;
}

}  // namespace html
