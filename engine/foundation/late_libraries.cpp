// Finds the functions of libraries that are loaded when somebody calls one of them (cmake/late_libraries.cmake).
#include <atomic>
#include <cstdio>
#include <cstdlib>

#include <dlfcn.h>

namespace {

// As late_functions.inc writes it.
struct late_function {
    std::atomic<void*> address;
    const char* library;
    char name[1];
};

}  // namespace

// Called once for each function, by its stub; by several threads at most as often.
extern "C" __attribute__((used)) void* fenlow_find_late_function(late_function& f) {
    void* library = dlopen(f.library, RTLD_LAZY | RTLD_LOCAL);  // it stays loaded
    void* found = library ? dlsym(library, f.name) : nullptr;
    if (!found) {
        // As when a library is missing at the start of a program.
        std::fprintf(stderr, "fenlow: %s\n", dlerror());
        std::abort();
    }
    f.address.store(found, std::memory_order_relaxed);
    return found;
}
