// What it takes to build and show a Lottie animation. A few hundred bytes can ask for more than anybody waits for: by
// compositions that show others twice, or by copies of copies.
#pragma once

#include <string_view>

namespace xskia {

// False also for compositions that show themselves.
bool is_film_bearable(std::string_view json);

}  // namespace xskia
