#include "foundation/program_end.h"

#include <stdlib.h>
#include <unistd.h>

// What compilers call to have objects destroyed. Theirs are hidden: only this library's own objects come here.
extern "C" {

int __cxa_thread_atexit_impl(void (*end)(void*), void* object, void* library);

[[gnu::visibility("hidden")]] int __cxa_atexit(void (*)(void*), void*, void*) { return 0; }

[[gnu::visibility("hidden")]] int __cxa_thread_atexit(void (*end)(void*), void* object, void* library) {
    const bool ends_with_program = gettid() == getpid();
    return ends_with_program ? 0 : __cxa_thread_atexit_impl(end, object, library);
}
}

namespace tool {

void at_program_end(void (*end)(void*), void* of) {
    struct last_call {
        void (*end)(void*);
        void* of;
        pid_t program;
    };
    on_exit(
        [](int, void* data) {
            const last_call& call = *static_cast<last_call*>(data);
            if (call.program == getpid()) call.end(call.of);
        },
        new last_call{end, of, getpid()});
}

}  // namespace tool
