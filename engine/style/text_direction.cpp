#include "style/text_direction.h"

#include "dom/element.h"
#include "style/style_codes.h"

#include <unicode/uchar.h>

namespace html {

int find_text_direction(const element& e) {
    for (const tool::handle<node>& child : e.children()) {
        if (const element* inner = child->as_element()) {
            if (inner->has_attribute(attr::dir) || inner->tag == tag::script || inner->tag == tag::style) continue;
            if (const int found = find_text_direction(*inner); found >= 0) return found;
        } else if (child->is_text()) {
            for (const char16_t c : child->chars()) {
                const UCharDirection d = u_charDirection(c);
                if (d == U_LEFT_TO_RIGHT) return direction::ltr;
                if (d == U_RIGHT_TO_LEFT || d == U_RIGHT_TO_LEFT_ARABIC) return direction::rtl;
            }
        }
    }
    return -1;
}

}  // namespace html
