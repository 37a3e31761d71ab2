// Numbers that pages set for a control: by an attribute, or for many controls at once by their style.
#pragma once

#include "dom/element.h"

#include <optional>

namespace html::behavior {

std::optional<double> number_setting(const element&, int attribute);
// "true", "yes" and the like; an attribute without a text is true as well.
bool flag_setting(const element&, int attribute);

}  // namespace html::behavior
