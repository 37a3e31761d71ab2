// qjs::runtime: the script engine of one thread.
#pragma once

#include "script/script_value.h"

namespace qjs {

class runtime {
public:
    static runtime& current();
    ~runtime();
    runtime(const runtime&) = delete;

    void init();
    JSRuntime* engine() const { return engine_; }

private:
    runtime() = default;

    JSRuntime* engine_ = nullptr;
    ScriptRuntime record_{};
};

}  // namespace qjs
