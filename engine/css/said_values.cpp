#include "css/said_values.h"

#include "style/computed_style.h"
#include "style/evaluation_context.h"

#include <algorithm>

namespace html {

using tool::value;

// Variables and formulas get their values when the style is computed.
static bool has_function(const value& v) {
    return v.is(value::kind::function) || (v.is_array() && std::ranges::any_of(v.style_items(), has_function));
}

// Whether the property can have the value; nothing takes it back.
static bool makes_sense(view* v, element& e, const declaration& d) {
    document* page = e.get_document();
    if (!v || !page || d.value.is_undefined() || has_function(d.value)) return true;
    style s;
    element_context context(v, page, e, &s);
    const uint32_t list_kind = d.value.is_array() ? d.value.units() : uint32_t(value::space_list);
    return s.apply_property(context, d.property, d.value.style_items(), list_kind, nullptr);
}

void declare(view* v, element& e, const said_values& said, bool is_important) {
    e.edit_runtime_style(v, [&](style_prop_map& own) {
        bool changed = false;
        for (const declaration& d : said.declarations) {
            if (!makes_sense(v, e, d)) continue;
            // The last word counts: what was important before no longer is, and the other way round.
            changed |= own.add_declaration(d.property, value(), !is_important);
            if (!own.add_declaration(d.property, d.value, is_important)) continue;
            if (const tool::ustring* text = said.texts.find(d.property)) own.keep_text(d.property, *text, is_important);
            changed = true;
        }
        return changed;
    });
}

}  // namespace html
