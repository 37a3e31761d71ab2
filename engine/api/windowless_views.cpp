#include "api/window_call.h"
#include "platform/windowless/records.h"

int32_t FenlowProcXImp(fenlow_window window, const void* record) { return api::dispatch_proc_x(window, record); }

fenlow_bool FenlowUpdateWindowImp(fenlow_window window) {
    auto update = [](html::view& v) {
        v.flush_updates();
        return true;
    };
    return api::called_window(window).call(update).value_or(false);
}
