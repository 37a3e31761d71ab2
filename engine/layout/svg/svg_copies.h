// What USE elements show of others: a copy, so that it takes its colours from where it is shown.
#pragma once

#include "dom/element.h"
#include "graphics/geometry.h"

namespace html::svg {

// Its children are what is drawn. Null when the element refers to nothing.
tool::handle<element> copy_referenced(view&, element& use);
// Of a page: a few lines could ask for millions, by copies that hold copies. What is beyond these isn't shown.
inline int most_copied_elements = 100'000;
// From the plane of the copy to that of the USE element, which may name a size for symbols.
// What shows of a copy with a plane of its own, in that plane; empty where all does.
gool::rectf get_copy_clip(view&, const element& use, const element& copy, gool::sizef view_box);
gool::affine_t get_copy_transform(view&, const element& use, const element& copy, gool::sizef view_box);

}  // namespace html::svg
