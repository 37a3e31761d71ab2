#include "script/builtin_module.h"

#include <mutex>
#include <unordered_map>

namespace qjs {

namespace {

// By name, since that is all that the engine tells when it wants the exports.
struct module_list {
    std::mutex lock;
    std::unordered_map<std::string, const builtin_module*> by_name;
};
module_list& known() {
    static module_list all;
    return all;
}

int fill(JSContext* c, JSModuleDef* made) {
    const hatom name(JS_GetModuleName(c, made));
    const char* text = JS_AtomToCString(c, name);
    std::unique_lock guard(known().lock);
    const builtin_module& m = *known().by_name.at(text);
    guard.unlock();
    JS_FreeCString(c, text);
    const auto& rows = m.exports.members;
    if (m.has_default) {
        const JSValue all = JS_NewObject(c);
        install(c, all, m.exports);
        if (JS_SetModuleExport(c, made, "default", all) < 0) return -1;
    }
    if (m.global) {
        const hvalue global(JS_GetGlobalObject(c));
        if (JS_SetModuleExport(c, made, m.global, JS_GetPropertyStr(c, global.get(), m.global)) < 0) return -1;
    }
    return JS_SetModuleExportList(c, made, rows.data(), int(rows.size()));
}

}  // namespace

void declare(JSContext* c, const builtin_module& m) {
    {
        std::lock_guard guard(known().lock);
        known().by_name.emplace(m.name, &m);
    }
    JSModuleDef* made = JS_NewCModule(c, m.name, fill);
    if (!made) throw std::bad_alloc();
    JS_AddModuleExportList(c, made, m.exports.members.data(), int(m.exports.members.size()));
    if (m.has_default) JS_AddModuleExport(c, made, "default");
    if (m.global) JS_AddModuleExport(c, made, m.global);
}

}  // namespace qjs
