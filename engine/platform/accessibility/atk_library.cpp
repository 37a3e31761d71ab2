#include "platform/accessibility/atk_library.h"

#include "foundation/shared_libraries.h"

#include <dlfcn.h>

namespace atk {

const library& functions() {
    static const library loaded = [] {
        library all{};
        // The others come with it.
        void* file = tool::shared_libraries::instance().load("libatk-bridge-2.0.so.0");
        all.is_there = file;
#define FENLOW_ATK_BIND(name)                                                             \
    all.name = reinterpret_cast<decltype(all.name)>(file ? dlsym(file, #name) : nullptr); \
    all.is_there = all.is_there && all.name;
        FENLOW_ATK_FUNCTIONS(FENLOW_ATK_BIND)
#undef FENLOW_ATK_BIND
        return all;
    }();
    return loaded;
}

}  // namespace atk
