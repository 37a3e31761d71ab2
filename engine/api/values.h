// The values of hosts are the engine's own, seen as 16 bytes.
#pragma once

#include "api/fenlow.h"
#include "foundation/value.h"

namespace api {

// A list, a map or a text of a host has at most so many items: a wrong number mustn't take all memory.
inline constexpr int most_items = 1 << 24;

inline tool::value& own(fenlow_value* v) { return *reinterpret_cast<tool::value*>(v); }
inline const tool::value& own(const fenlow_value* v) { return *reinterpret_cast<const tool::value*>(v); }
inline tool::slice<tool::value> own(const fenlow_value* first, uint32_t count) {
    return {reinterpret_cast<const tool::value*>(first), first ? count : 0};
}
inline const fenlow_value* of_host(const tool::value* v) { return reinterpret_cast<const fenlow_value*>(v); }
inline fenlow_value* of_host(tool::value* v) { return reinterpret_cast<fenlow_value*>(v); }

}  // namespace api
