/*
 * Decides what a change from one computed style to another starts, redirects or stops.
 * start_animations() is the way in: an effect takes the whole change for itself, otherwise a
 * transition is considered first and the keyframes after it. A transition or a set of keyframes
 * that still fits the new style goes on, and is replaced only where it doesn't.
 */
#include "style/animation/animation_start.h"

#include "style/animation/animation_list.h"
#include "style/animation/keyframe_animator.h"
#include "style/animation/transition_animator.h"

namespace html {

namespace {

bool has_transitions(const style& s) { return s.transitions && s.transitions->items.size() > 0; }
// A hidden element begins anew when it shows.
bool has_keyframes(const style& s) { return s.has_animation() && s.is_displayed(); }

// What comes down from a moving ancestor arrives bit by bit already.
bool follows_ancestor(const element& e, const style& now, const style& before) {
    // The search goes up to the nearest ancestor whose used style is written by animations, but
    // the comparison below is with the direct parent, from which the values are inherited.
    const element* moving = e.layout_parent();
    while (moving && !moving->used_style().animated) moving = moving->layout_parent();
    if (!moving) return false;
    const style& above = e.layout_parent()->used_style();
    // True when no listed property moves on its own account. A color that changed and now equals
    // the parent's has merely come down, so it gets no transition; a changed opacity isn't among
    // the inherited ones and is enough for the answer false.
    return std::none_of(now.transitions->items.begin(), now.transitions->items.end(), [&](const auto& item) {
        using id = css_property_id;
        constexpr id inherited[] = {id::color, id::font_size, id::line_height, id::letter_spacing, id::text_indent};
        bool may_come_down = std::find(std::begin(inherited), std::end(inherited), id(item.key)) != std::end(inherited);
        auto differs = [&](const style& other) { return property_motion(int(item.key), other, now).is_moving(); };
        return differs(before) && (!may_come_down || differs(above));
    });
}

void start_transition(view& v, element& e, const tool::handle<const style>& now, tool::handle<const style> before) {
    auto* running = tool::as<css_std_property_animator>(e.find_animator(tool::type_of<css_std_property_animator>()));
    if (!has_transitions(*now)) {
        if (running) stop_animation(v, e, running);
        return;
    }
    // Where no listed property differs, a running transition is left to reach its end. One that
    // can take the new target itself needs no successor.
    if (!now->transitions->differs(*before, *now) || (running && running->retarget(*now, *before))) return;
    if (follows_ancestor(e, *now, *before)) return;
    if (running) {
        // The new one goes on from where this one is.
        tool::handle<style> halfway = style::make_private(before.get());
        // Has to come before the stop: the values reached so far become the start of the next
        // transition, which would otherwise jump back to the old style.
        running->apply(v, e, *halfway);
        before = halfway;
        stop_animation(v, e, running);
    }
    start_animation(v, e, new css_std_property_animator(before, now), *now, *before);
}

tool::array<tool::string> names_of_keyframes(view& v, element& e, const style& s) {
    tool::array<tool::string> names;
    for (int i = 0; has_keyframes(s) && i < animation_count(s); ++i)
        names.push(animation_settings(v, e, s, i)->animation->animation_name);
    return names;
}

// Where two write the same property, the last of the list has to be the oldest.
void start_keyframes(view& v, element& e, const style& now, const style& before) {
    const bool had_keyframes = has_keyframes(before), has_some = has_keyframes(now);
    if (!had_keyframes && !has_some) return;
    using animator = css_std_animate_animator;
    const tool::array<tool::string> names = names_of_keyframes(v, e, now);
    // The same names in the same order mean the same animations, so a change of, say, the duration
    // doesn't send them back to the beginning.
    if (had_keyframes && names == names_of_keyframes(v, e, before)) {
        // Those that are paused or over write on the new style, too.
        for (animation* a = e.animations().get(); a; a = a->next.get()) {
            if (auto* running = tool::as<animator>(a)) running->restart_clock();
        }
        return go_on_with_animations(v);
    }
    while (animation* running = had_keyframes ? e.find_animator(tool::type_of<animator>()) : nullptr)
        stop_animation(v, e, running);
    // With "fade, slide" slide is started first and fade second. The chain then holds fade before
    // slide, and slide, applied last, wins.
    for (int i = names.size() - 1; i >= 0; --i) start_animation(v, e, new animator(i), now, before);
}

}  // namespace

void start_animations(view& v, element& e, document& page, const tool::handle<const style>& now,
                      const tool::handle<const style>& before, need needed) {
    if (!are_animations_enabled(v) || e.has_flag(element::attaching_behaviors)) return;
    const bool is_first = before == style::empty();
    // While a page is read, nothing moves to where it belongs.
    if (!is_first && page.stored_state().has(element_state::ready)) {
        // An effect returns early, so neither transitions nor keyframes are looked at for this
        // change. A change that moves boxes goes the usual way.
        if (now->transition_effect && needed != need::nothing && !moves_boxes(needed))
            return start_effect(v, e, *now, *before);
        start_transition(v, e, now, before);
    }
    start_keyframes(v, e, *now, *before);
}

}  // namespace html
