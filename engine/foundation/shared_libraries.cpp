#include "foundation/shared_libraries.h"

#include "foundation/scope.h"

#include <dlfcn.h>

namespace tool {

shared_libraries& shared_libraries::instance() {
    static shared_libraries& all = *new shared_libraries;  // functions may be called until the very end
    return all;
}

void* shared_libraries::load(const string& name) {
    // A relative path would find whatever lies in the current folder.
    if (name.is_empty() || (name.to_slice().contains('/') && !name.to_slice().starts_with("/"))) return nullptr;
    std::lock_guard guard(global_lock());
    if (void** known = libraries_.find(name)) return *known;
    // Those of a window alone have a thousand functions, most of which nobody calls: each is looked up when it is.
    void* library = dlopen(name.c_str(), RTLD_LAZY | RTLD_LOCAL);
    if (library) libraries_.set(name, library);
    return library;
}

void shared_libraries::set(const string& name, void* library) {
    std::lock_guard guard(global_lock());
    libraries_.set(name, library);
}

library_functions::library_functions(std::initializer_list<const char*> files) {
    for (const char* name : files) {
        if (void* file = shared_libraries::instance().load(name))
            files_.push_back(file);
        else if (missing_file_.is_empty())
            missing_file_ = name;
    }
}

library_functions::entry library_functions::find(const char* name) {
    for (void* file : files_) {
        if (void* address = dlsym(file, name)) return {address};
    }
    are_there_ = false;
    return {nullptr};
}

void func_proxy_base::bind() {
    std::lock_guard guard(global_lock());
    if (tried_.load(std::memory_order_relaxed)) return;
    if (void* library = shared_libraries::instance().load(library_)) entry_ = dlsym(library, name_);
    tried_.store(true, std::memory_order_release);
}

}  // namespace tool
