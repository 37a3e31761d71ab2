// The markup of what an editor holds, with the places of its selection.
#pragma once

#include "dom/element.h"

namespace html::behavior {

struct source_text {
    tool::ustring markup;
    int anchor = -1, caret = -1;  // how many characters stand before them
};
source_text write_source(const element& content, const bookmark& anchor, const bookmark& caret);

}  // namespace html::behavior
