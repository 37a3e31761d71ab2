#include "foundation/late_libraries.h"

#include "foundation/debug_output.h"

#include <dlfcn.h>
#include <atomic>
#include <cstdio>
#include <cstdlib>

namespace {

struct late_library {
    std::string_view name;
    const char* file;
    enum { unknown, there, missing };
    std::atomic<int> state{unknown};
};
// Another one at the end for builds that are linked with all of them.
constinit late_library libraries[] = {
#include "late_libraries.inc"
    {"", ""}};

// As late_functions.inc writes it.
struct late_function {
    std::atomic<void*> address;
    const char* library;
    char name[1];
};

}  // namespace

bool tool::has_library(const char* name) {
    for (late_library& l : libraries) {
        if (l.name != name) continue;
        if (l.state == late_library::unknown) {
            const bool is_there = dlopen(l.file, RTLD_LAZY | RTLD_LOCAL);  // it stays loaded
            if (l.state.exchange(is_there ? late_library::there : late_library::missing) == late_library::unknown &&
                !is_there)
                html::debug_printf(html::debug_subsystem::markup, html::debug_severity::rejected,
                                   "%s is missing: what needs it is left out\n", l.file);
        }
        return l.state == late_library::there;
    }
    return true;
}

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
