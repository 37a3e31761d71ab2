/*
 * Turns C++ export tables into script modules, in two phases. declare files the description under
 * its name and announces the export names to the engine; when a script first imports the module,
 * the engine calls fill, which finds the description by name and gives each announced name its
 * value. The map holds bare pointers, so a description must outlive every context that may import
 * it.
 */
#include "script/builtin_module.h"

#include <mutex>
#include <unordered_map>
#include <vector>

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

std::vector<const member_rows*> all_exports(const builtin_module& m) {
    std::vector<const member_rows*> all = {&m.exports};
    for (const member_rows* more : m.more_exports) {
        if (more) all.push_back(more);
    }
    return all;
}

int fill(JSContext* c, JSModuleDef* made) {
    const hatom name(c, JS_GetModuleName(c, made));
    const char* text = JS_AtomToCString(c, name);
    std::unique_lock guard(known().lock);
    const builtin_module& m = *known().by_name.at(text);
    // Unlocked before the exports are made: getters run below, and one that declared a module
    // would wait for this lock for ever.
    guard.unlock();
    JS_FreeCString(c, text);
    // Getters are asked once.
    hvalue all(JS_NewObject(c));
    for (const member_rows* rows : all_exports(m)) {
        install(c, all.get(), *rows);
        for (const member& row : rows->members) {
            if (JS_SetModuleExport(c, made, row.name, JS_GetPropertyStr(c, all.get(), row.name)) < 0) return -1;
        }
    }
    if (m.global) {
        const hvalue global(JS_GetGlobalObject(c));
        if (JS_SetModuleExport(c, made, m.global, JS_GetPropertyStr(c, global.get(), m.global)) < 0) return -1;
    }
    return m.has_default ? JS_SetModuleExport(c, made, "default", all.release()) : 0;
}

}  // namespace

void declare(JSContext* c, const builtin_module& m) {
    {
        std::lock_guard guard(known().lock);
        // emplace keeps an entry that is already there, so declaring the same module for a second
        // context changes nothing here.
        known().by_name.emplace(m.name, &m);
    }
    JSModuleDef* made = JS_NewCModule(c, m.name, fill);
    if (!made) throw std::bad_alloc();
    // JS_SetModuleExport fails for a name that wasn't announced, so this must walk the same rows
    // as fill.
    for (const member_rows* rows : all_exports(m))
        JS_AddModuleExportList(c, made, rows->members.data(), int(rows->members.size()));
    if (m.has_default) JS_AddModuleExport(c, made, "default");
    if (m.global) JS_AddModuleExport(c, made, m.global);
}

}  // namespace qjs
