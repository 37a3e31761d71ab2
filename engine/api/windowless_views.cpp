/*
 * Passes a host's record for a window on to the dispatcher.
 */
#include "api/window_call.h"
#include "platform/windowless/records.h"

int32_t FenlowProcXImp(fenlow_window window, const void* record) { return api::dispatch_proc_x(window, record); }
