// What hosts, scripts and servers are told about the engine's version.
#pragma once

namespace tool {

inline constexpr int engine_version[] = {6, 0, 4, 5};
inline constexpr int engine_build = 1074;

}  // namespace tool
