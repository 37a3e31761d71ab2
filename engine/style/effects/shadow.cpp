/*
 * Compares, hashes and writes out chains of shadows. Each method deals with one shadow and passes
 * on to the next, so the order in the chain counts. The roles none and inherit are single shared
 * objects, which to_value() turns into keywords before it looks at lengths.
 */
#include "style/effects/shadow.h"

#include "foundation/hashes.h"

namespace html {

const tool::handle<const shadow_def>& shadow_def::none() {
    static const tool::handle<const shadow_def> shared = new shadow_def(role::none);
    return shared;
}
const tool::handle<const shadow_def>& shadow_def::inherit() {
    static const tool::handle<const shadow_def> shared = new shadow_def(role::inherit);
    return shared;
}

bool shadow_def::equals(const shadow_def& o) const {
    // The same handle, or null on both sides, ends the comparison early; otherwise both must go on
    // and their rests be equal.
    return meaning == o.meaning && inset == o.inset && x == o.x && y == o.y && blur == o.blur && spread == o.spread &&
           color == o.color && (next == o.next || (next && o.next && next->equals(*o.next)));
}

bool shadow_def::is_compatible(const shadow_def& o) const {
    return inset == o.inset && bool(next) == bool(o.next) && (!next || next->is_compatible(*o.next));
}

uint32_t shadow_def::hash() const {
    uint32_t h = uint32_t(meaning) * 2 + inset;
    for (const size_v* length : {&x, &y, &blur, &spread}) h = tool::hash_combine(h, length->hash());
    h = tool::hash_combine(h, color.hash());
    return next ? tool::hash_combine(h, next->hash()) : h;
}

tool::value shadow_def::to_value(const shadow_def* chain) {
    if (!chain) return {};
    if (chain->is_none()) return tool::value::make_null(tool::value::none);
    if (chain->is_inherit()) return tool::value::make_inherit();
    tool::array<tool::value> all;
    for (const shadow_def* s = chain; s; s = s->next.get()) {
        tool::array<tool::value> parts;
        if (s->inset) parts.push(tool::value::make_symbol("inset"));
        // The blur keeps its place even when undefined, so that a fourth length can be told to be
        // the spread.
        for (const size_v* length : {&s->x, &s->y, &s->blur}) parts.push(length->to_value());
        if (s->spread.is_defined()) parts.push(s->spread.to_value());
        all.push(tool::value::make_array(parts));
    }
    // A single shadow stands alone, without a list around it.
    return all.size() == 1 ? all[0] : tool::value::make_array(all, tool::value::comma_list);
}

}  // namespace html
