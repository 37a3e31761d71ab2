/*
 * Loads a shared library, passes the engine's table of functions to its init function and gives
 * the script the object that the library has filled in. A library that gives no object is closed
 * again on return; one that does stays loaded, because the object's code lives in it.
 */
#include "script/native_library.h"

#include "dom/document.h"
#include "foundation/file_names.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "platform/engine_options.h"
#include "script/document_context.h"
#include "script/value_conversion.h"
#include "view/page_rights.h"

#include <dlfcn.h>

extern "C" const api_table* FenlowAPI();

namespace qjs {

bool may_use_native_libraries(const html::document* page) {
    // Without a page only the option decides, as there is nothing that could be remote.
    return html::may_use(page, platform::engine_options::native_libraries) && !(page && page->is_remote());
}

native_library::native_library(tool::chars name)
    : library_([&] {
          // "math" and "math.so" lead to the same file. RTLD_NOW makes unresolved symbols fail
          // here and not at a later call.
          tool::string path = tool::file_name_of_text(tool::get_home_path(tool::utf8::to_wide_string(name)));
          if (!path.to_slice().ends_with(".so")) path += ".so";
          return dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
      }()) {}

native_library::~native_library() {
    if (library_ && !is_kept_) dlclose(library_);
}

void* native_library::find_entry(const char* name) const { return library_ ? dlsym(library_, name) : nullptr; }

const api_table* native_library::interface() { return FenlowAPI(); }

JSValue load_native_library(const xcontext& c, tool::string name) {
    if (c.page().is_alone() || !c.has_feature(platform::engine_options::native_libraries))
        throw om::type_error("native libraries are disabled");
    native_library library(name);
    if (!library) return JS_UNDEFINED;
    auto* init = library.find<void(const api_table*, fenlow_value*)>("FenlowLibraryInit");
    // Declared after `library`, so it is destroyed before the library can be closed. The library
    // writes straight into it, which needs tool::value and fenlow_value to have the same layout.
    tool::value object;
    if (init) init(native_library::interface(), reinterpret_cast<fenlow_value*>(&object));
    if (object.is_undefined()) return JS_NULL;
    // Before the conversion, so that the library stays loaded even if that throws.
    library.keep();
    return value_to_js(c, object);
}

}  // namespace qjs
