// The transitions that a style declares: how each property moves to a new value.
#pragma once

#include "foundation/dictionary.h"
#include "style/easing.h"

namespace html {

class style;

struct transition_item {
    int property = 0;
    easing timing;
    int duration = 0, delay = 0;  // milliseconds
    // Where a transition runs backwards; −1 means as forwards.
    easing reverse_timing;
    int reverse_duration = -1, reverse_delay = -1;

    uint32_t hash() const;
    friend bool operator==(const transition_item&, const transition_item&) = default;
};

// One item for each property, from the shorthand and the longhands alike.
class transition_def final : public tool::resource_x<transition_def> {
public:
    // Shared by every "transition: none"; whoever writes takes a copy first.
    static const tool::handle<const transition_def>& shared_default();

    // Adds an item under each longhand of its property. False when it has no timing.
    bool add_item(const transition_item&);
    // Whether going from one style to the other needs a transition.
    bool differs(const style& from, const style& to) const;
    bool equals(const transition_def&) const;
    uint32_t hash() const;

    tool::dictionary<unsigned, transition_item> items;
    tool::value delay, duration, property, timing_function;  // as declared, for reading back
};

// How an element's whole look changes into another. Interned: equal effects are one object.
class animated_effect final : public tool::resource_x<animated_effect> {
public:
    enum class kind {
        none,
        blend,
        blend_atop,
        slide_top,
        slide_bottom,
        slide_left,
        slide_right,
        slide_over_top,
        slide_over_bottom,
        slide_over_left,
        slide_over_right,
        remove_top,
        remove_bottom,
        remove_left,
        remove_right,
        scroll_top,
        scroll_bottom,
        scroll_left,
        scroll_right
    };
    static tool::handle<const animated_effect> intern(kind, const transition_item&);
    static kind kind_of(tool::wchars name);  // none for names that it doesn't know

    bool equals(const animated_effect& other) const { return type == other.type && item == other.item; }
    uint32_t hash() const { return tool::hash_combine(item.hash(), uint32_t(type)); }

    kind type = kind::none;
    transition_item item;
};

}  // namespace html
