/*
 * Climbs from made elements over their owners to a written one, and from inline ones on to the
 * block around them.
 */
#include "dom/made_elements.h"

namespace html {

element& written(element& made) {
    element* e = &made;
    while (e->is_made_for_layout()) e = e->owner();
    return *e;
}

element& written_block(view& v, element& e) {
    element* block = &written(e);
    while (block->style_parent() && block->is_inline(v)) block = &written(*block->style_parent());
    return *block;
}

}  // namespace html
