/*
 * Turns declared shadow values into a linked chain of shadow_def with the first shadow at the
 * head. A value that isn't a keyword or a ready-made shadow is split at its commas, and one bad
 * shadow refuses the whole list.
 */
#include "css/values/shadow_syntax.h"

namespace html {

using tool::value;

namespace {

tool::handle<shadow_def> parse_one(tool::slice<value> items) {
    tool::handle<shadow_def> shadow = new shadow_def;
    // Lengths fill these in the order written, so 2px 3px 4px sets x, y and blur and leaves the
    // spread alone.
    size_v* const lengths[] = {&shadow->x, &shadow->y, &shadow->blur, &shadow->spread};
    int count = 0;
    for (const value& item : items) {
        if (item.is_symbol()) {
            if (shadow->inset || item.get_chars() != u"inset") return nullptr;
            shadow->inset = true;
        } else if (item.is(value::kind::color) || item.is_function_call()) {
            if (shadow->color.is_defined() || !set_color(shadow->color, item)) return nullptr;
        } else if (count == 4 || !lengths[count++]->set_from_value(item, bare_number::dips)) {
            return nullptr;
        }
    }
    if (count < 2 || shadow->blur.value() < 0) return nullptr;
    return shadow;
}

}  // namespace

tool::handle<const shadow_def> parse_shadows(const declared_value& v) {
    if (v.first().is_null(value::none)) return shadow_def::none();
    if (v.first().is_inherit()) return shadow_def::inherit();
    if (auto* made = tool::as<shadow_def>(v.first().get_resource())) return made;
    if (v.list_kind != value::comma_list) return parse_one(v.items);
    tool::handle<const shadow_def> chain;
    // Goes from the last to the first, so that a new shadow can point at the chain already made.
    for (size_t i = v.items.size(); i-- > 0;) {
        tool::handle<shadow_def> shadow = parse_one(v.items[i].style_items());
        if (!shadow) return nullptr;
        shadow->next = chain;
        chain = shadow;
    }
    return chain;
}

}  // namespace html
