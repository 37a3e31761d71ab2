/*
 * Builds the module "@sys" in the two steps that QuickJS asks for: declaring it names the exports,
 * and fill() gives them their values later. Both steps go through the same table with the same
 * tests of what the host allows. They have to agree, because QuickJS refuses a value for a name
 * that wasn't declared.
 */
#include "script/uv/system_module.h"

#include "platform/engine_options.h"
#include "script/uv/datagrams.h"
#include "script/uv/files.h"
#include "script/uv/name_lookup.h"
#include "script/uv/processes.h"
#include "script/uv/streams.h"
#include "script/uv/system_information.h"

namespace qjs {

namespace {

using platform::engine_options;

hvalue constructor_of(const xcontext& c, const script_class& made) {
    // The class must be declared in this context first, so that it has a prototype to read the
    // constructor from.
    declare(c, made);
    return c.get(hvalue(JS_GetClassProto(c, made.id)).get(), "constructor");
}

// What the host must have allowed for an export, and what makes it.
struct system_export {
    unsigned feature;
    const char* name;
    hvalue (*make)(const xcontext&);
};
constexpr system_export exports[] = {
    {0, "Error", make_error_constructor},
    {engine_options::sockets, "dns", make_name_lookup},
    {engine_options::sockets, "TCP", [](const xcontext& c) { return constructor_of(c, tcp_class); }},
    {engine_options::sockets, "TTY", [](const xcontext& c) { return constructor_of(c, terminal_class); }},
    {engine_options::sockets, "Pipe", [](const xcontext& c) { return constructor_of(c, pipe_class); }},
    {engine_options::sockets, "UDP", [](const xcontext& c) { return constructor_of(c, udp_class); }},
    {engine_options::files, "fs", make_file_functions},
    {engine_options::system_information, "spawn", make_spawn},
};

// Feature 0 marks an export that needs no permission.
bool is_allowed(const xcontext& c, unsigned feature) { return !feature || c.has_feature(feature); }

int fill(JSContext* context, JSModuleDef* made) {
    const xcontext c(context);
    const JSValue status = guarded(context, [&] {
        for (const system_export& one : exports) {
            // JS_SetModuleExport takes over the reference, hence release().
            if (is_allowed(c, one.feature)) JS_SetModuleExport(context, made, one.name, one.make(c).release());
        }
        if (is_allowed(c, engine_options::system_information))
            JS_SetModuleExportList(context, made, system_information.members.data(),
                                   int(system_information.members.size()));
        return JS_UNDEFINED;
    });
    // -1 tells QuickJS that filling failed, so the import fails too.
    return JS_IsException(status) ? -1 : 0;
}

}  // namespace

void declare_system_module(JSContext* context) {
    const xcontext c(context);
    // fill() is only registered here; no export is made before QuickJS calls it for a script that
    // imports the module.
    JSModuleDef* made = JS_NewCModule(context, "@sys", fill);
    if (!made) throw std::bad_alloc();
    for (const system_export& one : exports) {
        if (is_allowed(c, one.feature)) JS_AddModuleExport(context, made, one.name);
    }
    if (is_allowed(c, engine_options::system_information))
        JS_AddModuleExportList(context, made, system_information.members.data(),
                               int(system_information.members.size()));
}

}  // namespace qjs
