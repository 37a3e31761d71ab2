/*
 * Runs one animation of a style's list through its keyframes. step() turns the clock into a
 * position from 0 to 1, make_tracks() computes a style for each keyframe and sorts the frames by
 * property, and show() finds for each track the two frames around the position and sets the
 * progress between them. Tracks are made anew when the computed style is another one. The return
 * value of step() controls the timer: 0 ends the animation, and a long wait keeps it alive without
 * work.
 */
#include "style/animation/keyframe_animator.h"

#include "css/values/shorthands.h"
#include "dom/document.h"
#include "foundation/debug_output.h"
#include "foundation/native_function.h"
#include "foundation/patience.h"
#include "style/animation/animation_list.h"
#include "style/animation/iteration_count.h"
#include "style/evaluation_context.h"
#include "style/style_adjustments.h"
#include "style/style_bag.h"
#include "style/style_codes.h"
#include "style/style_computation.h"
#include "view/view.h"

#include <cmath>

namespace html {

namespace {

constexpr int frame = 16;
// About twelve days in milliseconds. It isn't 0, which would end the animation, so a paused or
// finished one stays in the chain and keeps its look.
constexpr int until_the_style_changes = 1 << 30;

// A negative delay stays negative, and -0.5s becomes -500; the limits keep the conversion to an
// integer within its range.
int64_t milliseconds(tool::duration d) {
    constexpr double longest = 1e15;
    return d.is_set() ? int64_t(std::clamp(d.seconds * 1000, -longest, longest)) : 0;
}

// "rotate: 90deg" in a keyframe takes the place of what the element's style has joined to its "transform".
void join_declared_transforms(style& s, const style_prop_list& declared) {
    using id = css_property_id;
    const bool has_some =
        std::any_of(declared.declarations.begin(), declared.declarations.end(), [](const declaration& d) {
            return id(d.property) == id::translate || id(d.property) == id::rotate || id(d.property) == id::scale;
        });
    if (!has_some) return;
    // The copied transform already has the element's own parts joined in, so it is emptied before
    // the keyframe's are joined.
    s.transform = nullptr;
    join_transforms(s);
}

}  // namespace

const animation_style& css_std_animate_animator::settings(view& v, element& e) {
    // Reading the settings of a later animation means replaying the lists onto a copied style, so
    // the result is kept until the computed style is a different object.
    if (settings_of_ != e.computed_style()) {
        settings_of_ = e.computed_style();
        settings_ = animation_settings(v, e, *settings_of_, number_);
    }
    return *settings_->animation;
}

bool css_std_animate_animator::find_keyframes(element& e, const animation_style& a) {
    document* page = e.get_document();
    if (!page || a.animation_name.is_empty()) return false;
    name_ = a.animation_name;
    tool::handle<style_bag> nearest = a.animation_keyframes.lock();
    // The sheet that the style remembers comes first, then the sheets of the page, then the master
    // sheet. The first that knows the name wins; one without frames is found but starts nothing.
    if (nearest) keyframes_ = nearest->find_keyframes(name_, page, &e);
    if (!keyframes_) keyframes_ = page->styles().find_keyframes(name_, page, &e);
    if (!keyframes_) keyframes_ = page->styles().master().find_keyframes(name_, page, &e);
    if (!keyframes_) debug_printf(debug_subsystem::css, debug_severity::ignored, "keyframes: %s not found\n", name_);
    return keyframes_ && !keyframes_->frames.is_empty();
}

int css_std_animate_animator::start(view& v, element& e, const style&, const style&) {
    const animation_style& a = settings(v, e);
    element_ = &e;
    begin_ = v.frame_time();
    elapsed_ = 0;
    is_over_ = false;
    // Started again by a script, it goes through the same keyframes without waiting.
    declared_delay_ = milliseconds(a.animation_delay);
    // declared_delay_ still takes the style's value, so that step() sees no change there and
    // leaves this 0 alone.
    delay_ = keyframes_ ? 0 : declared_delay_;
    if (!keyframes_ && !find_keyframes(e, a)) return 0;
    return step(v, e, begin_);
}

int css_std_animate_animator::step(view& v, element& e, int64_t now) {
    const animation_style& a = settings(v, e);
    // The style now names other keyframes under this number, so this animation ends.
    if (!(a.animation_name == name_)) return 0;
    // The style may have changed how it runs.
    if (const int64_t declared = milliseconds(a.animation_delay); std::exchange(declared_delay_, declared) != declared)
        delay_ = declared;
    const bool is_paused = a.animation_play_state == animation_play_state::paused;
    // While paused the last value stays, and with it the position.
    if (!is_paused) elapsed_ = now - begin_;
    const std::optional<double> position = position_at(elapsed_, a);
    const bool waits = elapsed_ < delay_;
    // Asked twice: here for sizes still missing from an earlier step, and below for those that
    // show() has just asked for.
    if (waits_for_sizes()) return frame;
    if (position) {
        if (own_style_ != e.computed_style()) make_tracks(v, e);
        show(v, e, *position);
        if (waits_for_sizes()) return frame;
    } else if (!waits) {
        // Past the end with no fill to hold the last position. While it waits for its delay, an
        // empty position is no reason to end.
        return 0;
    }
    const bool is_endless = a.animation_iteration_count == endless_iterations;
    const double rounds = iterations_of(a.animation_iteration_count),
                 length = milliseconds(a.animation_duration) * rounds;
    // An endless animation is ruled out by itself, because a duration of 0 times infinity is not a
    // number and can't be compared.
    const bool is_over = !waits && !is_endless && double(elapsed_ - delay_) >= length;
    // Told once, at the passage into the end; a filled animation stays and is stepped again when
    // the style changes.
    if (is_over && !is_over_) tell_of_animation(v, e, *this, false);
    is_over_ = is_over;
    if (is_paused || is_over_) return until_the_style_changes;
    // With a delay of 500 and 120 elapsed the next step is due in 380 milliseconds.
    return waits ? int(std::min<int64_t>(delay_ - elapsed_, until_the_style_changes)) : frame;
}

// ---- Positions

std::optional<double> css_std_animate_animator::position_at(int64_t elapsed, const animation_style& a) const {
    const double duration = double(milliseconds(a.animation_duration));
    const double times = iterations_of(a.animation_iteration_count);
    // A delay of -500 at the start gives 500 here, and with a duration of 1000 the animation
    // begins half way through its first round.
    const int64_t active = elapsed - delay_;
    const int fill = a.animation_fill_mode;
    using mode = animation_fill_mode;
    // Without a duration it is either before its start or at its end. If it is endless too, the
    // check for infinity below gives no position, and step() ends it.
    double rounds = duration > 0 ? double(active) / duration : active < 0 ? -1 : times;
    if (active < 0) {
        if (fill != mode::backwards && fill != mode::both) return {};
        rounds = 0;
    }
    if (rounds >= times) {
        if ((fill != mode::forwards && fill != mode::both) || std::isinf(times)) return {};
        rounds = times;
    }
    double round = std::floor(rounds), within = rounds - round;
    // The end of the last round belongs to that round and not to the start of another: after 2
    // rounds it is round 1 at 1 instead of round 2 at 0. With "alternate" round 1 runs backwards,
    // so the fill holds position 0. No rounds at all stay at round 0.
    if (rounds == times && within == 0 && times) --round, within = 1;
    const int direction = a.animation_direction;
    const bool is_odd = std::fmod(round, 2) != 0;
    const bool is_backwards = direction == animation_direction::reverse ||
                              (direction == animation_direction::alternate && is_odd) ||
                              (direction == animation_direction::alternate_reverse && !is_odd);
    return is_backwards ? 1 - within : within;
}

// A negative frame stands for a missing first or last keyframe. It has no place of its own, so the
// caller says at which end it is.
float css_std_animate_animator::position_of(int frame, bool is_last) const {
    return frame < 0 ? float(is_last) : keyframes_->frames[frame].position;
}

void css_std_animate_animator::make_tracks(view& v, element& e) {
    document* page = e.get_document();
    if (!page) return;
    own_style_ = e.computed_style();
    frame_styles_.clear();
    tracks_.clear();
    parts_.clear();
    element* above = e.style_parent();
    // When time runs out, the frames not reached are left out of the tracks, which then end in the
    // element's own style. The first frame is computed in any case.
    for (int i = 0; i < keyframes_->frames.size() && !(i && tool::patience::is_over()); ++i) {
        const style_prop_list& declared = *keyframes_->frames[i].declarations;
        // Starts from the element's own style, so that what the keyframe doesn't declare keeps the
        // element's value. The index in frame_styles_ is that of the keyframe.
        const tool::handle<style> s = style::make_private(own_style_.get());
        element_context context(&v, page, e, s.get());
        declared.apply(context, *s, merge_parts::all, false);
        s->inherit_from(v, e, above ? above->used_style(v) : *v.root_style());
        s->resolve_images(*page, e);
        join_declared_transforms(*s, declared);
        frame_styles_.push(s);
        auto add = [&](int property) {
            auto known = std::find_if(tracks_.begin(), tracks_.end(),
                                      [property](const track& t) { return t.property == property; });
            if (known == tracks_.end()) known = tracks_.insert(tracks_.end(), track{property});
            // Of those at one place, the last counts.
            tool::array<int>& all = known->frames;
            if (!all.is_empty() && position_of(all.back(), false) == position_of(i, false)) all.pop();
            all.push(i);
        };
        for (const declaration& d : declared.declarations) for_each_moving_part(d.property, add);
    }
    // Important declarations outrank animations, so their properties lose their tracks.
    for (int property : important_properties(v, *page, e)) {
        for_each_moving_part(
            property, [&](int part) { std::erase_if(tracks_, [part](const track& t) { return t.property == part; }); });
    }
    for (track& t : tracks_) {
        // A single keyframe at 50% becomes the frames -1, 0, -1 at 0, 0.5 and 1. Afterwards a
        // track has at least two frames and covers the whole way, which show() relies on.
        if (position_of(t.frames[0], false) > 0) t.frames.insert(0, -1);
        if (position_of(t.frames.back(), true) < 1) t.frames.push(-1);
        // Parts lie at the same index as their tracks. This motion from the style to itself is a
        // placeholder until enter_segment() sets the real one.
        parts_.push_back({property_motion(t.property, *own_style_, *own_style_), {}});
    }
}

void css_std_animate_animator::enter_segment(track& t, part& p, int segment) {
    t.segment = segment;
    const int from = t.frames[segment], to = t.frames[segment + 1];
    p.motion = property_motion(t.property, style_of(from), style_of(to));
    // A keyframe may have a pace of its own.
    const easing own = style_of(from).animation->animation_timing_function;
    // Keyframe styles are copies of the element's, so an equal easing counts as not declared. The
    // pace then comes from settings_, which is about this animation, while the element's style is
    // about the first of the list.
    const bool is_own = from >= 0 && !(own == own_style_->animation->animation_timing_function);
    p.own_pace.timing = (is_own ? own : settings_->animation->animation_timing_function).or_default();
    if (t.property == int(css_property_id::background_image)) start_fade(style_of(from), style_of(to), p.own_pace);
}

void css_std_animate_animator::show(view& v, element& e, double position) {
    bool is_entered = false;
    for (size_t i = 0; i < tracks_.size(); ++i) {
        track& t = tracks_[i];
        int segment = 0;
        // A position right on a keyframe belongs to the segment that begins there. The search
        // stops at the last segment, so that position 1 finds one as well.
        while (segment + 2 < t.frames.size() && position >= double(position_of(t.frames[segment + 1], false)))
            ++segment;
        if (segment == t.segment) continue;
        enter_segment(t, parts_[i], segment);
        parts_[i].progress = 0;
        is_entered = true;
    }
    // The segments are entered for all tracks before this, so one request covers them; the
    // progress stays at 0 until the sizes are there.
    if (is_entered && ask_for_sizes(v, e)) return;
    for (size_t i = 0; i < tracks_.size(); ++i) {
        const track& t = tracks_[i];
        part& p = parts_[i];
        const double from = position_of(t.frames[t.segment], false), to = position_of(t.frames[t.segment + 1], true);
        // Position 0.75 between frames at 0.5 and 1 is a share of 0.5. A segment without length
        // counts as passed.
        const double share = to > from ? std::clamp((position - from) / (to - from), 0.0, 1.0) : 1;
        // The easing is skipped at the end, so the target is reached exactly.
        p.progress = share < 1 ? p.own_pace.timing.at(float(share)) : 1;
        if (p.progress != 0) p.motion.resolve(v, e);
        if (t.property == int(css_property_id::background_image)) set_fade_progress(p.progress);
    }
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
        // The keyframes found earlier survive the stop, and by them start() knows to leave out the
        // delay.
        v.stop_animation(e, this);
        v.start_animation(e, this);
    });
}

tool::value css_std_animate_animator::commit_styles(arguments) {
    return with_element([&](view& v, element& e) {
        // The order matters: the style is brought up first, step() then computes the progress for
        // the present frame time, and the last call writes it into the used style.
        e.used_style(v);
        step(v, e, v.frame_time());
        e.update_animated_style(v);
    });
}

const fom_passport_t* css_std_animate_animator::passport() {
    using self = css_std_animate_animator;
    // "cancel" and "finish" both take the animation off the element; "finish" doesn't move it to
    // its end first.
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
