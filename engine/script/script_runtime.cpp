#include "script/script_runtime.h"

#include <stdexcept>

namespace qjs {

static thread_local JSRuntime* engine_of_thread = nullptr;

JSRuntime* engine_runtime() { return engine_of_thread; }

void hvalue::let_go() {
    if (engine_of_thread) JS_FreeValueRT(engine_of_thread, value_);
}

runtime& runtime::current() {
    static thread_local runtime of_thread;
    of_thread.init();
    return of_thread;
}

void runtime::init() {
    if (engine_) return;
    engine_ = JS_NewRuntime();
    if (!engine_) throw std::runtime_error("qjs: Cannot create runtime");
    JS_SetRuntimeOpaque(engine_, &record_);
    engine_of_thread = engine_;
}

runtime::~runtime() {
    if (engine_) JS_FreeRuntime(engine_);
    engine_of_thread = nullptr;
}

}  // namespace qjs
