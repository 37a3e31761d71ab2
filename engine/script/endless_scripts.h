// Scripts of strangers that never come back would stop the program. Its own are left alone.
#pragma once

#include <quickjs.h>

namespace qjs {

// Ends them after so much work without a break. What they have done before counts, but for a tenth of the time.
void end_endless_scripts(JSRuntime*);
// In bytes. Elements, attributes and texts may end with the script, or be kept in a list: strangers make no more of
// them once those of the program have so much together, nor do they get messages of servers.
inline size_t most_memory_beside_strangers = size_t(1) << 30;
// For the scripts of one page of strangers. The program's have what the system gives.
inline size_t most_memory_of_stranger = size_t(512) << 20;
// None was running: the time begins anew.
void note_call_from_outside();

}  // namespace qjs
