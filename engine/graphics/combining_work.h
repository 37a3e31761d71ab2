// What it costs to combine two paths.
#pragma once

namespace gool {

class path;

// The time grows with the square of the lines that may cross, and faster. True for more than about a second.
bool takes_long_to_combine(const path&, const path&);

}  // namespace gool
