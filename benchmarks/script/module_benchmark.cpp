// lodash-es, 639 modules, loaded by a page and by the bare engine: "page" should take at most 1.5 times as long.
#include "script/script_runtime.h"
#include "script/script_view.h"

#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <iterator>

namespace {

// Times the import of lodash-es, once with a fresh engine for each round and once with a fresh
// view. Both run the same import text under the same address, from which the relative path is
// resolved. For the bare engine, normalize turns each name into a path and load compiles the file
// found there.
constexpr char address[] = WEB_MODULES "/page.html";
constexpr char import_all[] = "import _ from './modules/lodash-es/lodash.js'; globalThis.size = _.size([1])";

// ---- The least that a program has to do for modules

char* normalize(JSContext* c, const char* base, const char* name, void*) {
    // From "/m/page.html" the name "./modules/a.js" becomes "/m/modules/a.js". The engine
    // recognizes loaded modules by name, so one file must not appear under two spellings.
    const std::string path = (std::filesystem::path(base).parent_path() / name).lexically_normal().string();
    // The engine frees the name with its own allocator, so it has to be allocated there.
    return js_strndup(c, path.c_str(), path.size());
}

JSModuleDef* load(JSContext* c, const char* name, void*) {
    std::ifstream file(name, std::ios::binary);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    JSValue module = JS_Eval(c, text.c_str(), text.size(), name, JS_EVAL_TYPE_MODULE | JS_EVAL_FLAG_COMPILE_ONLY);
    auto* compiled = static_cast<JSModuleDef*>(JS_VALUE_GET_PTR(module));
    // The context keeps the module in its list, so the pointer stays valid after the value is
    // released.
    JS_FreeValue(c, module);
    return compiled;
}

void bare_engine(benchmark::State& state) {
    for (auto _ : state) {
        JSRuntime* engine = JS_NewRuntime();
        JS_SetModuleLoaderFunc(engine, normalize, load, nullptr);
        JSContext* c = JS_NewContext(engine);
        JS_FreeValue(c, JS_Eval(c, import_all, sizeof import_all - 1, address, JS_EVAL_TYPE_MODULE));
        // Values go before their context, and the context before its runtime.
        JS_FreeContext(c);
        JS_FreeRuntime(engine);
    }
}
BENCHMARK(bare_engine)->Unit(benchmark::kMillisecond);

void page(benchmark::State& state) {
    const std::string markup = "<script type=module>" + std::string(import_all) + "</script>";
    for (auto _ : state) {
        tool::handle<qjs::xview> view = new qjs::xview;
        view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()},
                          tool::string("file://") + tool::chars(address));
        view->close();
    }
}
BENCHMARK(page)->Unit(benchmark::kMillisecond);

}  // namespace
