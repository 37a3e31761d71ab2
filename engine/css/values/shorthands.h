// Which properties a shorthand stands for.
#pragma once

#include "css/property_registry.h"

namespace html {

// Empty for a property that stands for itself.
tool::slice<css_property_id> longhands_of(int property);

}  // namespace html
