/*
 * Marks what an input method composes, first as a whole and then the converted part of it.
 */
#include "controls/shared/composed_text.h"

#include "dom/text_marks.h"
#include "view/input/keyboard.h"
#include "view/view.h"

namespace html::behavior {

void mark_composition(view& v, const bookmark& from, int length) {
    static const tool::string composed[] = {"composed"}, converted[] = {"converted"};
    const auto mark = [&](int start, int end, const tool::string(&name)[1]) {
        if (start < end) add_marks(v, {from.node.get(), from.pos + start}, {from.node.get(), from.pos + end}, name);
    };
    mark(0, length, composed);
    const wing::text_part part = v.keyboard().converted();
    // With 5 characters and a part from 2 to 9, only 2 to 5 are marked; an empty part marks
    // nothing.
    mark(part.from, std::min(part.to, length), converted);
}

}  // namespace html::behavior
