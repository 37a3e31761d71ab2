#include "dom/edited_text.h"

namespace html {

bool is_edited_markup(const element& e) {
    for (const element* above = e.parent(); above && !above->is_document(); above = above->parent()) {
        if (above->tag == tag::htmlarea) return true;
    }
    return false;
}

}  // namespace html
