// Filters, transitions and keyframe animations.
#include "css/values/property_rule.h"
#include "css/values/shorthands.h"
#include "css/values/value_evaluation.h"
#include "foundation/text_convert.h"
#include "style/animation/animation_list.h"
#include "style/animation/iteration_count.h"
#include "style/effects/filter_list.h"
#include "style/style_bag.h"
#include "style/style_codes.h"
#include "style/transition.h"

namespace html {

using tool::value;

namespace {

bool is_color(const value& v) { return v.is(value::kind::color) || is_color_function_value(v); }
// A bare integer 0 passes as a length, as CSS allows; other bare numbers do not, so a filter such
// as blur(3) is refused while blur(0) is taken.
bool is_length_like(const value& v) {
    return v.is(value::kind::length) || v.is_function_call(u"length") ||
           (v.is(value::kind::integer) && v.get_int() == 0);
}

// ---- Filters are kept as they are written; painting reads them

bool is_filter(const value& v) {
    if (v.is_string()) return v.units() == value::url;
    const tool::function_value* call = v.is_function_call() ? v.get_function() : nullptr;
    if (!call) return false;
    const tool::ustring& name = call->name;
    const value& only = call->param(0);
    if (name == u"invert") return true;
    if (name == u"drop-shadow") {
        // The parts of the shadow are counted, not checked for their order, and the parameters are
        // counted together. "2px 2px 4px red" gives three lengths and one colour and passes;
        // something that is neither lands in others and spoils it.
        int lengths = 0, colors = 0, others = 0;
        for (const auto& param : call->params) {
            for (const value& item : param.value.style_items())
                ++(is_length_like(item) ? lengths : is_color(item) ? colors : others);
        }
        return lengths >= 2 && lengths <= 4 && colors <= 1 && !others;
    }
    if (call->params.size() != 1) return false;
    if (name == u"blur")
        return is_length_like(only) && (!only.is(value::kind::length) || only.length_thousandths() >= 0);
    if (name == u"hue-rotate") return only.is(value::kind::angle) || only.is_number();
    for (const char16_t* amount : {u"brightness", u"contrast", u"grayscale", u"opacity", u"saturate", u"sepia"}) {
        if (name == amount)
            return only.is_number() || (only.is(value::kind::length) && only.units() == uint32_t(length_unit::percent));
    }
    return false;
}

// Both filter properties use this with their own member of the style. The new list is stored as
// the last step, so a declaration with one unknown filter returns false and leaves the earlier
// filters as they were.
template <auto Field>
bool apply_filter(style& s, const declared_value& v) {
    tool::handle<filter_list> list = new filter_list;
    // "none" skips the reading but still stores the list, empty. The field is then not null, which
    // sets a style that says "none" apart from one that says nothing.
    if (!v.first().is_null(value::none)) {
        if (!std::all_of(v.items.begin(), v.items.end(), is_filter)) return false;
        list->items.push_range(v.items);
    }
    s.*Field = list;
    return true;
}

// ---- Transitions: a property with times and an easing, or an effect on the element as a whole
// Counted in single precision, in which 0.57 seconds are 570 ms.
int milliseconds(double seconds) { return int(std::clamp(float(seconds) * 1000, -2e9f, 2e9f)); }

// No items become an undefined value, one stays itself and several become an array. make_items
// depends on the undefined case to see that a list was not given, and the longhands hand these
// values back when read.
value one_or_list(const tool::array<value>& items) {
    return items.size() == 1 ? items[0] : items.is_empty() ? value() : value::make_array(items);
}

// The shorthand and the longhands write the same four lists, of which the items are made.
void make_items(transition_def& d) {
    // The items follow wholly from the four lists, so they are thrown away and made again after
    // each change; without this a second call would add to what the first one left.
    d.items.clear();
    // A list that is too short begins again.
    auto at = [](const value& list, size_t i) {
        // The index wraps around: with the durations 1s, 2s and three names, the third name gets 2
        // % 2 = 0, so 1s again. The test for an empty list comes first, since a remainder by zero
        // is undefined.
        return list.style_items().is_empty() ? value() : list.style_items()[i % list.style_items().size()];
    };
    // Who says only how long it takes means all properties.
    const bool is_for_all = d.property.is_undefined() && d.duration.is_defined();
    const value names = is_for_all ? value::make_symbol("all") : d.property;
    for (size_t i = 0; i < names.style_items().size(); ++i) {
        value name = at(names, i);
        if (!name.is_string()) continue;
        transition_item item;
        item.duration = milliseconds(at(d.duration, i).get_duration());
        item.delay = milliseconds(at(d.delay, i).get_duration());
        item.timing = easing::from_value(at(d.timing_function, i));
        if (!item.timing.is_given()) item.timing = easing::from_name("quad-out");
        auto add = [&](int property) {
            item.property = property;
            d.add_item(item);
        };
        if (name.get_chars() == u"all") {
            for (css_property_id property : moving_properties()) add(int(property));
            continue;
        }
        const int property = css_property::id_of_name(text_in(name));
        if (property != int(css_property_id::direction) && property != int(css_property_id::transition)) add(property);
    }
}

// How properties change that have no way between their values; here they do at once.
bool is_manner(const value& word) { return word.get_chars() == u"normal" || word.get_chars() == u"allow-discrete"; }

// Tells a real name from a stray word. apply_transition lets a later word replace the name as long
// as this says no, so in "foo opacity 1s" opacity wins, whereas in "opacity foo 1s" it stays.
bool is_name_of_change(const value& name) {
    return name.get_chars() == u"all" || css_property::find_id(text_in(name)) >= 0 ||
           animated_effect::kind_of(name.get_chars()) != animated_effect::kind::none;
}

bool apply_transition(style& s, const declared_value& v) {
    // Transitions and the effect exclude each other: the code below sets one of them, so both are
    // cleared first, or an effect from an earlier declaration would stay beside the new
    // transitions.
    s.transition_effect = nullptr;
    s.transitions = nullptr;
    if (v.first().is_null(value::none)) return s.transitions = transition_def::shared_default(), true;

    tool::array<value> names, durations, delays, timings;
    bool is_list = v.list_kind == value::comma_list;
    for (size_t i = 0; i < (is_list ? v.items.size() : 1); ++i) {
        tool::slice<value> parts = is_list ? v.items[i].style_items() : v.items;
        if (parts.is_empty()) continue;
        value name, times[2], timing = value::make_symbol("quad-out");
        int given = 0;
        bool makes_sense = true;
        for (const value& part : parts) {
            // The first time is the duration, the second the delay: "opacity 1s 200ms" puts 1s in
            // times[0] and 200ms in times[1]. The index stops at 1, so it can't run past the
            // array.
            if (part.is(value::kind::duration))
                times[std::min(given++, 1)] = part;
            else if (easing::from_value(part).is_given())
                timing = part;
            else if (!part.is_string())
                makes_sense = false;
            else if (!is_manner(part) && (name.is_undefined() || !is_name_of_change(name)))
                name = part;
        }
        if (name.is_undefined()) name = value::make_symbol("all");
        if (!makes_sense) continue;
        for (value& time : times) {
            // Missing times become 0s, since the four lists are filled in step and make_items
            // pairs them by index.
            if (time.is_undefined()) time = tool::duration{0, tool::time_unit::s};
        }
        const animated_effect::kind effect = animated_effect::kind_of(name.get_chars());
        // The name of an effect counts only where there are no commas. It is then kept interned
        // together with its times, and s.transitions stays null.
        if (!is_list && effect != animated_effect::kind::none) {
            transition_item item;
            item.timing = easing::from_value(timing);
            item.duration = milliseconds(times[0].get_duration());
            item.delay = milliseconds(times[1].get_duration());
            s.transition_effect = animated_effect::intern(effect, item);
            return true;
        }
        names.push(name);
        durations.push(times[0]);
        delays.push(times[1]);
        timings.push(timing);
    }
    tool::handle<transition_def> own = new transition_def;
    own->property = one_or_list(names);
    own->duration = one_or_list(durations);
    own->delay = one_or_list(delays);
    own->timing_function = one_or_list(timings);
    make_items(*own);
    s.transitions = own;
    return own->items.size() > 0;
}

template <auto List>
void set_transition_part(style& s, value part) {
    // The present definition may be shared, as the one for "none" is, so a copy is changed and put
    // in its place.
    tool::handle<transition_def> own = s.transitions ? new transition_def(*s.transitions) : new transition_def;
    own.get()->*List = std::move(part);
    make_items(*own);
    // A definition equal to an empty one goes back to null, so a style whose parts have been reset
    // one after another is the same as one where they were never set.
    s.transitions = own->equals({}) ? nullptr : own;
}

template <auto List>
property_rule transition_part_rule() {
    return {[](style& s, const declared_value& v) {
                tool::array<value> list;
                // Only the first item of a group counts. An empty group still gives an undefined
                // entry, because leaving it out would shift the later ones against the names.
                for (const value& group : v.items)
                    list.push(group.style_items().is_empty() ? value() : group.style_items()[0]);
                set_transition_part<List>(s, one_or_list(list));
                return true;
            },
            [](const style& s) { return s.transitions ? (*s.transitions).*List : value(); },
            [](style& s) {
                if (s.transitions) set_transition_part<List>(s, {});
            }};
}

// ---- Keyframe animations

int iteration_count(const value& v) {
    if (v.is_string() && v.get_chars() == u"infinite") return endless_iterations;
    // 0 means that the value is no count, and apply_animation then tries the item as something
    // else. Below zero just the code for endless is accepted.
    if (v.is_number() && v.get_double() < 0) return v.get_int() == endless_iterations ? endless_iterations : 0;
    return v.is_number() ? iteration_code(v.get_double()) : 0;
}

void set_animation_name(style& s, const declared_value& v, const value& name) {
    // The constants of the declaration go with the name; set alone, a new name would stand beside
    // the constants of an earlier declaration.
    s.animation.edit().animation_keyframes = const_cast<style_bag*>(v.constants);
    s.animation.edit().animation_name = name_text(name);
}

// Before zero a delay means that the animation has begun already; a duration makes no sense there.
bool set_time(tool::duration& out, const value& v, bool may_be_negative) {
    if (!v.is(value::kind::duration)) return false;
    // A negative duration is understood but leaves the time unset, and the answer is still true:
    // "-1s" as a duration wipes an earlier one, while as a delay it is kept with its units.
    bool counts = may_be_negative || v.get_duration() >= 0;
    out = counts ? tool::duration{v.get_duration(), tool::time_unit(v.units())} : tool::duration();
    return true;
}

template <auto Field>
property_rule duration_rule() {
    return {[](style& s, const declared_value& v) {
                return set_time(s.animation.edit().*Field, v.first(), Field == &animation_style::animation_delay);
            },
            [](const style& s) { return ((*s.animation).*Field).is_set() ? value((*s.animation).*Field) : value(); },
            reset_field<group_field<&style::animation, Field>>};
}

// All but the name begins anew.
bool apply_animation(style& s, const declared_value& v) {
    // The entire declaration is handed over first, since what follows reads one group: of "a 1s, b
    // 2s" just "a 1s" reaches the fields below.
    keep_animation_list(s, int(css_property_id::animation), v);
    animation_style& a = s.animation.edit();
    a.animation_delay = a.animation_duration = {};
    a.animation_iteration_count = {};
    a.animation_timing_function = {};
    a.animation_fill_mode = {};
    a.animation_direction = {};
    a.animation_play_state = {};
    int times = 0;
    for (const value& item : v.list_kind == value::comma_list ? v.first().style_items() : v.items) {
        // The order of the tests settles what a word means: counts, times, keywords, easings, and
        // a name last, so an animation called "reverse" is read as a direction.
        if (int count = iteration_count(item)) {
            a.animation_iteration_count = count;
        } else if (item.is(value::kind::duration)) {
            // The second time is the delay and later ones are ignored. With "1s 2s 3s" times is 0,
            // 1, 2, so 1s is the duration, 2s the delay and 3s changes nothing.
            if (times == 0) set_time(a.animation_duration, item, false);
            if (times++ == 1) set_time(a.animation_delay, item, true);
        } else if (!set_keyword(a.animation_direction, item) && !set_keyword(a.animation_fill_mode, item) &&
                   !set_keyword(a.animation_play_state, item)) {
            easing timing = easing::from_value(item);
            if (timing.is_given())
                a.animation_timing_function = timing;
            else if (item.is_string())
                set_animation_name(s, v, item);
        }
    }
    return true;
}

template <auto Field>
using animation_field = group_field<&style::animation, Field>;

}  // namespace

void add_effect_rules(property_rules& rules) {
    auto add = [&](css_property_id id, property_rule rule) { rules[size_t(id)] = rule; };
    using id = css_property_id;
    using anim = animation_style;
    // Of a list, the first item counts here.
    auto add_listed = [&]<css_property_id Id>(std::integral_constant<css_property_id, Id>, property_rule rule) {
        // The replacing lambda captures nothing, so it reaches the old function through this
        // static. Each Id makes its own copy of the outer lambda's body and so its own static;
        // were Id an ordinary argument, the properties would share the first rule.
        static const auto apply_one = rule.apply;
        rule.apply = [](style& s, const declared_value& v) {
            keep_animation_list(s, int(Id), v);
            const bool is_list = v.list_kind == value::comma_list && !v.items.is_empty();
            return apply_one(s,
                             {v.context, is_list ? v.items[0].style_items() : v.items, value::space_list, v.constants});
        };
        add(Id, rule);
    };

    add(id::filter, {apply_filter<&style::filter>, nullptr, reset_field<field<&style::filter>>});
    add(id::backdrop_filter,
        {apply_filter<&style::backdrop_filter>, nullptr, reset_field<field<&style::backdrop_filter>>});
    add(id::transition,
        {apply_transition, nullptr, [](style& s) { s.transitions = nullptr, s.transition_effect = nullptr; }});
    add(id::transition_property, transition_part_rule<&transition_def::property>());
    add(id::transition_duration, transition_part_rule<&transition_def::duration>());
    add(id::transition_delay, transition_part_rule<&transition_def::delay>());
    add(id::transition_timing_function, transition_part_rule<&transition_def::timing_function>());

    property_rule name{[](style& s, const declared_value& v) { return set_animation_name(s, v, v.first()), true; },
                       [](const style& s) { return name_to_value(s.animation->animation_name, value::symbol); },
                       reset_field<animation_field<&anim::animation_name>>};
    add(id::animation, {apply_animation, name.read});
    add_listed(std::integral_constant<id, id::animation_name>(), name);
    add_listed(std::integral_constant<id, id::animation_duration>(), duration_rule<&anim::animation_duration>());
    add_listed(std::integral_constant<id, id::animation_delay>(), duration_rule<&anim::animation_delay>());
    add_listed(std::integral_constant<id, id::animation_iteration_count>(),
               {[](style& s, const declared_value& v) {
                    return s.animation.edit().animation_iteration_count = iteration_count(v.first()), true;
                },
                [](const style& s) {
                    const int code = s.animation->animation_iteration_count;
                    // Codes of -1000 and below hold a count that iterations_of unpacks, 0 means
                    // unset and reads as undefined, and what remains is given back as the code
                    // with the units 1.
                    return code <= -1000 ? value(iterations_of(code)) : code ? value(code, 1) : value();
                },
                reset_field<animation_field<&anim::animation_iteration_count>>});
    add_listed(std::integral_constant<id, id::animation_timing_function>(),
               {[](style& s, const declared_value& v) {
                    return (s.animation.edit().animation_timing_function = easing::from_value(v.first())).is_given();
                },
                nullptr, reset_field<animation_field<&anim::animation_timing_function>>});
    add_listed(std::integral_constant<id, id::animation_direction>(),
               keyword_rule<animation_field<&anim::animation_direction>>());
    add_listed(std::integral_constant<id, id::animation_fill_mode>(),
               keyword_rule<animation_field<&anim::animation_fill_mode>>());
    add_listed(std::integral_constant<id, id::animation_play_state>(),
               keyword_rule<animation_field<&anim::animation_play_state>>());
}

}  // namespace html
