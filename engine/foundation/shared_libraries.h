// Functions of system libraries that may not be installed, bound when somebody first asks for them.
#pragma once

#include "foundation/dictionary.h"
#include "foundation/text.h"

#include <atomic>
#include <initializer_list>
#include <vector>

namespace tool {

// Every library that was loaded this way, once; they stay loaded until the process ends. For any thread.
class shared_libraries {
public:
    static shared_libraries& instance();

    // By its file name, from the system's folders, or by a whole path. Null when it isn't there.
    void* load(const string& name);
    // For a library that was found elsewhere: from now on it is loaded under this name.
    void set(const string& name, void* library);

private:
    dictionary<string, void*> libraries_;  // under the global lock
};

// Base of a table of functions that are bound together. Each member has the name of its function, or finds it itself:
//     struct curl_functions : tool::library_functions {
//         curl_functions() : library_functions({"libcurl.so.4"}) {}
//         FENLOW_LIBRARY_FUNCTION(curl_easy_init)
//         decltype(&::curl_easy_cleanup) clean_up = find("curl_easy_cleanup");
//     };
//     const curl_functions& curl() { static const curl_functions bound; return bound; }
class library_functions {
public:
    bool are_there() const { return are_there_; }  // all of them
    const string& missing_file() const { return missing_file_; }  // the first one; empty when only a function is missing

protected:
    explicit library_functions(std::initializer_list<const char*> files);

    struct entry {
        void* address;
        template <class Function>
        operator Function*() const {
            return reinterpret_cast<Function*>(address);
        }
    };
    entry find(const char* name);  // in the first of the files, or what came with them

private:
    std::vector<void*> files_;
    string missing_file_;
    bool are_there_ = true;
};

#define FENLOW_LIBRARY_FUNCTION(name) decltype(&::name) name = find(#name);

class func_proxy_base {
protected:
    constexpr func_proxy_base(const char* library, const char* name) : library_(library), name_(name) {}
    void* get() {
        if (!tried_.load(std::memory_order_acquire)) bind();
        return entry_;
    }

private:
    void bind();

    const char* const library_;
    const char* const name_;
    void* entry_ = nullptr;
    std::atomic<bool> tried_{false};
};

template <class Signature>
class func_proxy;

// A global object: `constinit func_proxy<int(int)> f("libx.so.1", "f"); if (auto* call = f.get()) call(1);`
template <class Result, class... Arguments>
class func_proxy<Result(Arguments...)> : func_proxy_base {
public:
    constexpr func_proxy(const char* library, const char* name) : func_proxy_base(library, name) {}
    // Null when the library or the function is missing; it isn't looked for again.
    auto get() { return reinterpret_cast<Result (*)(Arguments...)>(func_proxy_base::get()); }
};

}  // namespace tool
