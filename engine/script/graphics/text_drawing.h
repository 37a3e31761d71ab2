// How texts look on a drawing context.
#pragma once

#include "script/graphics/drawing_context.h"
#include "script/graphics/drawing_memory.h"
#include "script/script_calls.h"

namespace qjs {

// In the context's font, laid out in pixels of its view. Null while nothing can be drawn. Valid until the next call.
drawing_memory::laid_out_text* lay_out_text(const xcontext&, drawing_context&, tool::wchars text);

}  // namespace qjs
