// Scripts of strangers that never come back would stop the program. Its own are left alone.
#pragma once

#include <quickjs.h>

namespace qjs {

// Ends them after so much work without a break. What they have done before counts, but for a tenth of the time.
void end_endless_scripts(JSRuntime*);
// None was running: the time begins anew.
void note_call_from_outside();

}  // namespace qjs
