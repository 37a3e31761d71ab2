// Clocks of other places.
#pragma once

#include "foundation/text.h"

#include <cstdint>
#include <optional>

namespace tool {

// By how much the clocks of "UTC", "+05:30" or "America/New_York" were ahead of UTC at that moment. Nothing for zones
// that there aren't.
std::optional<int> zone_offset_minutes(const ustring& zone, int64_t unix_ms);

}  // namespace tool
