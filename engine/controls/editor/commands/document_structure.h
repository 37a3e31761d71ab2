// Pages get the shape that editors rely on.
#pragma once

#include "dom/element.h"

namespace html::behavior {

// Of the page that the editor holds: what belongs into the head stands there, all else in the body, and text isn't in
// pieces. Nobody can take it back. False when nothing had to move.
bool normalize_document_structure(view&, element& editor);
bool is_head_part(const element&);

}  // namespace html::behavior
