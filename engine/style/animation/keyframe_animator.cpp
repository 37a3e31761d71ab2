#include "style/animation/keyframe_animator.h"

#include "css/values/shorthands.h"
#include "dom/document.h"
#include "foundation/debug_output.h"
#include "foundation/native_function.h"
#include "style/evaluation_context.h"
#include "style/style_bag.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

namespace {

constexpr int frame = 16;

int64_t milliseconds(tool::duration d) {
    constexpr double longest = 1e15;
    return d.is_set() ? int64_t(std::clamp(d.seconds * 1000, -longest, longest)) : 0;
}

// Where the keyframes don't begin or end, the element's own style does.
tool::handle<keyframes> with_both_ends(const tool::handle<keyframes>& declared) {
    if (!declared || declared->frames.is_empty()) return declared;
    const tool::handle<const style_prop_list> own = tool::make_handle<style_prop_list>();
    tool::handle<keyframes> whole = new keyframes(*declared);
    if (whole->frames.front().position > 0) whole->frames.insert(0, {0, own});
    if (whole->frames.back().position < 1) whole->frames.push({1, own});
    return whole;
}

}  // namespace

bool css_std_animate_animator::find_keyframes(element& e, const style& s) {
    document* page = e.get_document();
    if (!page || s.animation->animation_name.is_empty()) return false;
    name_ = s.animation->animation_name;
    tool::handle<style_bag> nearest = s.animation->animation_keyframes.lock();
    if (nearest) keyframes_ = nearest->find_keyframes(name_, page);
    if (!keyframes_) keyframes_ = page->styles().find_keyframes(name_, page);
    if (!keyframes_) keyframes_ = page->styles().master().find_keyframes(name_, page);
    if (!keyframes_) debug_printf(debug_subsystem::css, debug_severity::ignored, "keyframes: %s not found\n", name_);
    keyframes_ = with_both_ends(keyframes_);
    return bool(keyframes_);
}

int css_std_animate_animator::start(view& v, element& e, const style&, const style&) {
    const style& s = *e.computed_style();
    element_ = &e;
    segments_begun_ = 0;
    int64_t now = v.frame_time();
    segment_start_ = segment_end_ = now;
    // Started again by a script, it goes through the same keyframes without waiting.
    if (!keyframes_) {
        if (!find_keyframes(e, s)) return 0;
        int iterations = s.animation->animation_iteration_count;
        int64_t segments = std::max(0, keyframes_->frames.size() - 1);
        segment_total_ = iterations == endless_iterations ? INT64_MAX : segments * std::max(1, iterations);
        duration_ = milliseconds(s.animation->animation_duration);
        segment_end_ += milliseconds(s.animation->animation_delay);
        if (!segments) return 0;
    }
    return step(v, e, now);
}

int css_std_animate_animator::step(view& v, element& e, int64_t now) {
    const style& s = *e.computed_style();
    if (!(s.animation->animation_name == name_)) return 0;
    if (s.animation->animation_play_state == animation_play_state::paused) return frame;
    if (!segments_begun_ && now < segment_end_) return frame;
    if (now >= segment_end_ && !next_segment(v, e, now)) return 0;
    move_to(v, e, now - segment_start_);
    return frame;
}

// ---- Segments

css_std_animate_animator::segment css_std_animate_animator::segment_at(int64_t index, const style& s) const {
    int count = keyframes_->frames.size() - 1, k = int(index % count);
    int direction = s.animation->animation_direction;
    segment next{k, k + 1};
    next.is_backwards = direction == animation_direction::reverse ||
                        (direction == animation_direction::alternate && index % 2 == 1) ||
                        (direction == animation_direction::alternate_reverse && index % 2 == 0);
    if (next.is_backwards) next.from = count - k, next.to = count - k - 1;
    float share = std::abs(keyframes_->frames[next.to].position - keyframes_->frames[next.from].position);
    next.length = int64_t(double(share) * double(duration_));
    return next;
}

// After a long pause, whole rounds have passed. Twice through the keyframes, the directions begin again, too.
void css_std_animate_animator::skip_rounds(int64_t now, const style& s) {
    int64_t round = 2 * (keyframes_->frames.size() - 1), length = 0;
    for (int64_t i = 0; i < round; ++i) length += segment_at(segments_begun_ + i, s).length;
    int64_t left = (segment_total_ - segments_begun_) / round;
    int64_t passed = length ? std::min(left, (now - segment_end_) / length) : left;
    segments_begun_ += passed * round;
    segment_end_ += passed * length;
}

bool css_std_animate_animator::next_segment(view& v, element& e, int64_t now) {
    const style& s = *e.computed_style();
    skip_rounds(now, s);
    segment next;
    while (now >= segment_end_) {
        if (segments_begun_ >= segment_total_) return false;
        next = segment_at(segments_begun_++, s);
        segment_start_ = segment_end_;
        segment_end_ += next.length;
    }
    begin(next, v, e);
    return true;
}

void css_std_animate_animator::begin(const segment& next, view& v, element& e) {
    document* page = e.get_document();
    if (!page) return;
    // What only earlier keyframes name stays as they left it.
    for (part& p : parts_) p.progress = 1;
    tool::handle<style> from = style::make_private(e.computed_style().get());
    apply(v, e, *from);
    tool::handle<style> to;
    for (int frame_index : {next.from, next.to}) {
        const style_prop_list& declared = *keyframes_->frames[frame_index].declarations;
        const style* base = declared.declarations.is_empty() ? e.computed_style().get() : from.get();
        if (frame_index == next.to)
            to = style::make_private(base);
        else if (base != from)
            from = style::make_private(base);
        style& s = to ? *to : *from;
        element_context context(&v, page, e, &s);
        declared.apply(context, s, merge_parts::all, false);
        element* above = e.style_parent();
        s.inherit_from(v, e, above ? above->used_style(v) : *v.root_style());
        s.resolve_images(*page, e);
    }

    pace own{e.computed_style()->animation->animation_timing_function.or_default(), 0, next.length};
    own.timing.reverse = next.is_backwards;
    auto set_up = [&](int property) {
        part fresh{property_motion(property, *from, *to), own};
        auto known = std::find_if(parts_.begin(), parts_.end(),
                                  [property](const part& p) { return p.motion.property() == property; });
        if (known != parts_.end())
            *known = std::move(fresh);
        else
            parts_.push_back(std::move(fresh));
    };
    for (int frame_index : {next.from, next.to}) {
        for (const declaration& d : keyframes_->frames[frame_index].declarations->declarations)
            for_each_moving_part(d.property, set_up);
    }
    start_fade(*from, *to, own);
}

// ---- For scripts

template <class Work>
bool css_std_animate_animator::with_element(Work&& work) {
    const tool::handle<css_std_animate_animator> keep(this);  // the element lets go of what stops
    const tool::handle<element> e = element_.lock();
    const tool::handle<view> v = e ? e->view() : nullptr;
    if (v) work(*v, *e);
    return bool(v);
}

tool::value css_std_animate_animator::stop(arguments) {
    return with_element([&](view& v, element& e) { v.stop_animation(e, this); });
}

tool::value css_std_animate_animator::play(arguments) {
    return with_element([&](view& v, element& e) {
        v.stop_animation(e, this);
        v.start_animation(e, this);
    });
}

tool::value css_std_animate_animator::commit_styles(arguments) {
    return with_element([&](view& v, element& e) {
        e.used_style(v);
        step(v, e, v.frame_time());
        e.update_animated_style(v);
    });
}

const fom_passport_t* css_std_animate_animator::passport() {
    using self = css_std_animate_animator;
    static constexpr tool::asset_member rows[] = {
        tool::asset_method<&self::stop>("cancel", 0),
        tool::asset_method<&self::stop>("finish", 0),
        tool::asset_method<&self::play>("play", 0),
        tool::asset_method<&self::pause>("pause", 0),
        tool::asset_method<&self::commit_styles>("commitStyles", 0),
        tool::asset_property<&self::get_current_time>("currentTime"),
        tool::asset_property<&self::get_start_time>("startTime"),
    };
    static constexpr tool::asset_members all{"animation", rows};
    return tool::passport_of(all);
}

}  // namespace html
