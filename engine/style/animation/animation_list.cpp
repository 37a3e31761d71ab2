/*
 * Keeps the comma lists of the animation properties in the style and deals them out again by
 * number. keep_animation_list() stores pairs of property and value in the order of their
 * declaration, animation_count() reads from them how many animations there are, and
 * animation_settings() replays them onto a private copy of the style. Because the order is kept, a
 * later pair overrides an earlier one.
 */
#include "style/animation/animation_list.h"

#include "css/values/property_rule.h"
#include "style/rare_style.h"
#include "style/style_bag.h"

namespace html {

using tool::value;

void keep_animation_list(style& s, int property, const declared_value& v) {
    const value before = s.rare->animation_lists;
    const bool is_whole = property == int(css_property_id::animation), is_list = v.list_kind == value::comma_list;
    // A single longhand after a list is appended as well, since it has to reach the animations
    // behind the first.
    if (!is_list && (is_whole || before.is_undefined())) {
        if (before.is_defined()) s.rare.edit().animation_lists = {};
        return;
    }
    tool::array<value> all;
    if (!is_whole && before.is_defined()) all.push_range(before.style_items());
    const value pair[] = {property, whole_value(v)};
    all.push(value::make_array(pair));
    s.rare.edit().animation_lists = value::make_array(all);
}

int animation_count(const style& s) {
    int count = s.has_animation();
    if (!s.rare.is_set() || s.rare->animation_lists.is_undefined()) return count;
    for (const value& pair : s.rare->animation_lists.style_items()) {
        const int property = pair.style_items()[0].get_int();
        const bool names_them =
            property == int(css_property_id::animation) || property == int(css_property_id::animation_name);
        // The last pair that names them decides: a shorthand with three animations and then a list
        // of two names count as 2.
        if (names_them) count = int(pair.style_items()[1].style_items().size());
    }
    return count;
}

tool::handle<const style> animation_settings(view& v, element& e, const style& s, int number) {
    if (!number) return &s;
    const tool::handle<style> own = style::make_private(&s);
    const tool::handle<style_bag> sheet = s.animation->animation_keyframes.lock();
    element_context context(&v, e.get_document(), e, own.get());
    for (const value& pair : s.rare->animation_lists.style_items()) {
        // A list that is too short begins again.
        const tool::slice<value> all = pair.style_items()[1].style_items();
        if (all.is_empty()) continue;
        // Number 3 takes item 1 of a list of two, as 3 % 2 is 1.
        own->apply_property(context, pair.style_items()[0].get_int(), all[size_t(number) % all.size()].style_items(),
                            value::space_list, sheet.get());
    }
    return own;
}

}  // namespace html
