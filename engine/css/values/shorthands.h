// Which properties a shorthand stands for.
#pragma once

#include "css/property_registry.h"

#include <functional>

namespace html {

// Empty for a property that stands for itself.
tool::slice<css_property_id> longhands_of(int property);
// What transitions and animations change when they change a property.
void for_each_moving_part(int property, const std::function<void(int)>& visit);
// What they change for the name "all".
tool::slice<css_property_id> moving_properties();

}  // namespace html
