// Libraries of a host, tests/api/widgets.c for one.
#include "platform/engine_options.h"
#include "tests/script/script_page.h"

#include <dlfcn.h>

#include <filesystem>

namespace {

using tests::script_page;

// `RTLD_NOLOAD` gives a handle only if the library is already in the process, and loads nothing.
// That handle counts as a reference, so it is closed again.
bool is_loaded() {
    const std::string path = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "widgets.so";
    void* library = dlopen(path.c_str(), RTLD_NOLOAD | RTLD_NOW);
    if (library) dlclose(library);
    return library;
}

// Only `#g` names both a library and a behavior that work: `#h` has a path in place of a name,
// `#n` a behavior that isn't found. The import is made global because names in a module can't be
// seen from outside it.
constexpr char page[] =
    "<style>#g { behavior: gauge library(widgets) } #h { behavior: gauge library(./widgets) } #n { behavior: other "
    "library(widgets) "
    "}</style><body>"
    "<script type=module>import { loadLibrary } from '@fenlow'; globalThis.loadLibrary = loadLibrary</script>"
    "<p id=g>g</p><p id=h>h</p><p id=n>n</p>";

void expect_nothing(script_page& p) {
    p.settle();
    p.expect({{"loadLibrary('widgets')", "TypeError: native libraries are disabled"},
              {"document.$('#g').xcall('level')", "TypeError: unknown name 'level'"}});
    EXPECT_FALSE(is_loaded());
}

// The page that may load the library comes last, because `is_loaded()` asks about the whole
// process and would be true from then on.
TEST(NativeLibraries, AreForPagesThatTheHostTrusts) {
    script_page early(page);
    expect_nothing(early);
    platform::options().script_features = platform::engine_options::native_libraries;
    // The option is on now, but this page has an http address, so nothing changes for it.
    script_page remote(page, "http://localhost/page.html");
    expect_nothing(remote);
    script_page around("<body><iframe sandbox=allow-scripts id=f></iframe>");
    around.settle();
    // The page goes into a template literal of the script, so it must not contain backticks or
    // `${`.
    around.eval((std::string("document.$('#f').frame.loadHtml(`") + page + "`)").c_str());
    around.settle();
    EXPECT_FALSE(is_loaded());

    script_page p(page);
    p.settle();
    // The library's function doubles its argument: 21 gives 42. The name works with or without
    // `.so`, and a library that doesn't exist gives undefined and no exception.
    p.expect({
        {"document.$('#g').xcall('level')", "7"},
        {"document.$('#h').xcall('level')", "TypeError: unknown name 'level'"},
        {"document.$('#n').xcall('level')", "TypeError: unknown name 'level'"},
        {"loadLibrary('widgets')(21)", "42"},
        {"loadLibrary('widgets.so')(2)", "4"},
        {"String(loadLibrary('none'))", "undefined"},
    });
    // The options are shared by the process, so later tests would otherwise run with native
    // libraries on.
    platform::options().script_features = 0;
}

}  // namespace
