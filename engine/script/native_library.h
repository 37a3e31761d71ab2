// Native libraries that hosts bring along: their objects come to scripts, their behaviors to pages.
#pragma once

#include "foundation/text.h"
#include "script/script_calls.h"

struct api_table;  // api/fenlow.h

namespace qjs {

// Where the host allows them: programs, and pages of this machine that nobody has put into a sandbox.
bool may_use_native_libraries(const html::document*);

// Loaded for as long as it lives, or until the process ends when it is kept.
class native_library {
public:
    // By its name in the folder of the program, or by a whole path. The ending ".so" may be left out.
    explicit native_library(tool::chars name);
    ~native_library();
    native_library(const native_library&) = delete;
    explicit operator bool() const { return library_; }
    template <class Function>
    Function* find(const char* name) const {
        return reinterpret_cast<Function*>(find_entry(name));
    }
    void keep() { is_kept_ = true; }

    // What libraries call the engine by.
    static const api_table* interface();

private:
    void* find_entry(const char* name) const;

    void* const library_;
    bool is_kept_ = false;
};

// For scripts: the object of the library; undefined when there is no such library, null when it has no object.
JSValue load_native_library(const xcontext&, tool::string name);

}  // namespace qjs
