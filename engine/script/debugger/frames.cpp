/*
 * Describes the running functions for a debugger, as a whole stack at a stop or one level at a
 * time when its script asks. Both ways read a ScriptFrame that the engine fills in, and name_of()
 * and file_of() turn it into script values.
 */
#include "script/debugger/frames.h"

#include "script/debugger/value_descriptions.h"

namespace qjs {

namespace {

void set(const xcontext& c, const hvalue& object, const char* key, JSValue value) {
    // The engine takes over the value, hence the release() in the callers. Defining a property,
    // unlike setting it, runs no setter of the page's Object.prototype.
    JS_DefinePropertyValueStr(c, object.get(), key, value, JS_PROP_C_W_E);
}

hvalue name_of(const xcontext& c, const ScriptFrame& frame) {
    // Takes over the reference in the frame, before the check for native ones so that it is freed
    // there too. Call it just once for each frame that was filled in.
    const hvalue name(frame.name);
    if (frame.is_native) return hvalue(make_string_utf8(c, "(native)"));
    return name.is_defined() ? name : hvalue(make_string_utf8(c, "<anonymous>"));
}

JSValue file_of(const xcontext& c, const ScriptFrame& frame) {
    return frame.file == JS_ATOM_NULL ? JS_UNDEFINED : JS_AtomToString(c, frame.file);
}

hvalue function_at(const xcontext& c, int level) {
    ScriptFrame frame;
    // Level 0 means frame 1, since frame 0 is the native call of this very function.
    if (level < 0 || !script_frame_location(c, level + 1, &frame)) return hvalue(JS_UNDEFINED);
    hvalue made(JS_NewObject(c));
    set(c, made, "isNative", JS_NewBool(c, frame.is_native));
    set(c, made, "functionName", name_of(c, frame).release());
    set(c, made, "functionLineNo", JS_NewInt32(c, frame.first_line));
    set(c, made, "fileName", file_of(c, frame));
    set(c, made, "lineNo", JS_NewInt32(c, frame.line));
    return made;
}

// Descriptions of what the function sees: {local, closure, global}
hvalue frame_variables(const xcontext& c, int level) {
    // Local and closure variables come with their content; the global object gets a number by
    // which it can be asked for.
    const hvalue local(script_frame_variables(c, level)), closure(script_frame_closure(c, level));
    hvalue made(JS_NewObject(c));
    set(c, made, "local", describe(c, local.get(), true).release());
    set(c, made, "closure", describe(c, closure.get(), true).release());
    set(c, made, "global", describe(c, hvalue(JS_GetGlobalObject(c)).get(), false).release());
    return made;
}

constinit const auto rows =
    functions(method<frame_variables>("frameVariables", 1), method<function_at>("callStackAt", 1));

}  // namespace

constinit const member_rows frame_functions = rows;

hvalue call_stack(const xcontext& c, int line) {
    hvalue all(new_array(c));
    ScriptFrame frame;
    for (int i = 0; script_frame_location(c, i, &frame); ++i) {
        hvalue one(JS_NewObject(c));
        set(c, one, "id", JS_NewInt32(c, i));
        set(c, one, "name", name_of(c, frame).release());
        if (frame.file != JS_ATOM_NULL) {
            set(c, one, "filename", file_of(c, frame));
            set(c, one, "lineno", JS_NewInt32(c, i ? frame.line : line));
        }
        add_item(c, all.get(), i, one.release());
    }
    return all;
}

}  // namespace qjs
