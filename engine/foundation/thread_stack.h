// How deep a thread can go.
#pragma once

#include <cstddef>

namespace tool {

// What the calling thread has left of its stack, in bytes.
size_t stack_left();

// Whether that is enough for pages; says so when it isn't. api/fenlow.h tells hosts the size.
bool has_stack_for_pages();

}  // namespace tool
