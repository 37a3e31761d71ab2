// Scripts of strangers that never come back would stop the program. Its own are left alone.
#pragma once

#include <quickjs.h>

namespace qjs {

// Ends them after so much work without a break. What they have done before counts, but for a tenth of the time.
void end_endless_scripts(JSRuntime*);
// In bytes. Elements, attributes and texts may end with the script, or be kept in a list: strangers make no more of
// them once those of the program have so much together, nor do they get messages of servers. The engine counts what
// scripts have besides.
inline size_t most_memory_beside_strangers = size_t(1) << 30;
// None was running: the time begins anew.
void note_call_from_outside();

}  // namespace qjs
