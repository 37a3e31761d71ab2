// Drives the views that have no window, by the records of their hosts.
#pragma once

#include "api/fenlow_records.h"

namespace api {

// The handle is any value but null by which the host calls the view. On the thread that has created it. Answers 0 when
// there is no such view, or nothing was drawn.
int32_t dispatch_proc_x(void* handle, const void* record);

}  // namespace api
