// What scripts learn of a file: {st_mode, st_size, isFile …}.
#pragma once

#include "script/script_calls.h"

#include <uv.h>

namespace qjs {

hvalue stat_object(const xcontext&, const uv_fs_t&);

}  // namespace qjs
