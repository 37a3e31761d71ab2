// Behaviors of native libraries: `behavior: gauge library(widgets)`.
#include "api/elements/host_behavior.h"
#include "api/elements/node_call.h"
#include "dom/document.h"
#include "script/native_library.h"
#include "view/host_callback.h"

#include <map>
#include <mutex>
#include <string>

namespace {

// Null for a library that makes none. Each is loaded once.
fenlow_behavior_factory factory_of(tool::chars name) {
    static std::mutex lock;
    static std::map<std::string, fenlow_behavior_factory> known;
    std::lock_guard guard(lock);
    const auto [place, is_new] = known.try_emplace(std::string(name.view()));
    if (!is_new) return place->second;
    qjs::native_library library(name);
    if (auto* init = library.find<void(const api_table*, fenlow_behavior_factory*)>("FenlowBehaviorFactoryInit")) {
        init(qjs::native_library::interface(), &place->second);
        library.keep();
    }
    return place->second;
}

}  // namespace

// Styles name libraries that lie beside the program, and no others.
tool::handle<html::ctl> html::make_library_behavior(element& e, tool::chars name) {
    tool::chars library = name;
    const tool::string behavior = library.chop(':');
    if (library.is_empty() || library.contains('/') || !qjs::may_use_native_libraries(e.get_document())) return nullptr;
    const fenlow_behavior_factory make = factory_of(library);
    fenlow_element_procedure procedure = nullptr;
    void* tag = nullptr;
    if (!make || !make(0, behavior.c_str(), api::of_host(&e), &procedure, &tag) || !procedure) return nullptr;
    return new api::ext_ctl(behavior, procedure, tag);
}
