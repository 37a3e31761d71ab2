/*
 * Finds the first character with a strong direction in a text or, depth first, in an element's
 * content. After a change, the nearest element with a "dir" attribute is looked up, and if that
 * says "auto" and the result differs from its used style, it is restyled.
 */
#include "style/text_direction.h"

#include "dom/element.h"
#include "style/computed_style.h"
#include "style/restyle_scope.h"
#include "style/style_codes.h"

#include <unicode/uchar.h>

namespace html {

// Digits, spaces and punctuation decide nothing: in "12 א" the Hebrew letter does.
static int find_direction(tool::wchars text) {
    for (const char16_t c : text) {
        const UCharDirection d = u_charDirection(c);
        if (d == U_LEFT_TO_RIGHT) return direction::ltr;
        if (d == U_RIGHT_TO_LEFT || d == U_RIGHT_TO_LEFT_ARABIC) return direction::rtl;
    }
    return -1;
}

int find_text_direction(const element& e) {
    // What a field shows comes with its behavior, which its style brings.
    if (e.tag == tag::input && !e.has_children()) return find_direction(e.get_attribute(attr::value));
    for (const tool::handle<node>& child : e.children()) {
        int found = -1;
        if (const element* inner = child->as_element()) {
            if (inner->has_attribute(attr::dir) || inner->tag == tag::script || inner->tag == tag::style) continue;
            found = find_text_direction(*inner);
        } else if (child->is_text()) {
            found = find_direction(child->chars());
        }
        if (found >= 0) return found;
    }
    return -1;
}

void follow_text_direction(view& v, element& changed) {
    element* e = &changed;
    while (e && !e->has_attribute(attr::dir)) e = e->parent();
    if (!e || !e->has_style() || e->get_attribute(attr::dir) != u"auto") return;
    const int now = std::max(find_text_direction(*e), int(direction::ltr));
    // The attribute keeps its value, hence "auto" twice; the call is there to set off the
    // restyling.
    if (e->used_style().direction != now) restyle_scope::attribute_changed(v, *e, attr::dir, u"auto", u"auto");
}

}  // namespace html
