#include "platform/x11/libraries.h"

#include "foundation/shared_libraries.h"

#include <dlfcn.h>

namespace x11 {

const libraries& x() {
    static const libraries loaded = [] {
        libraries all{};
        void* files[7];
        size_t count = 0;
        for (const char* name : {"libX11.so.6", "libXi.so.6", "libXrandr.so.2", "libXfixes.so.3", "libXext.so.6",
                                 "libXcursor.so.1", "libxkbcommon.so.0"})
            files[count++] = tool::shared_libraries::instance().load(name);
        all.are_there = true;
        auto find = [&](const char* name) {
            void* found = nullptr;
            for (void* file : files) {
                if (file && !found) found = dlsym(file, name);
            }
            all.are_there = all.are_there && found;
            return found;
        };
#define FENLOW_X11_BIND(name) all.name = reinterpret_cast<decltype(&::name)>(find(#name));
        FENLOW_X11_FUNCTIONS(FENLOW_X11_BIND)
#undef FENLOW_X11_BIND
        return all;
    }();
    return loaded;
}

}  // namespace x11
