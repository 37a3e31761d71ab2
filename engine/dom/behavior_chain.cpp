// The behaviors of an element: attached by name, asked in order.
#include "dom/element_extras.h"
#include "view/events/behavior.h"

namespace html {

ctl* element::behaviors() const { return extras_ ? extras_->behaviors.get() : nullptr; }

}  // namespace html
