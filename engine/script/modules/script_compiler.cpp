/*
 * Loads a script, compiles it without running it, and returns its bytecode as an array of bytes.
 * Trust comes first, then the address is resolved against the document, if there is one, and the
 * text is parsed as a module or a plain script. Each step that fails throws, so a caller never
 * gets partial code.
 */
#include "script/modules/script_compiler.h"

#include "dom/document.h"
#include "script/document_context.h"
#include "script/script_files.h"

namespace qjs {

tool::array<tool::byte> compile_file(const xcontext& c, tool::string address, std::optional<bool> as_module) {
    // Pages may run scripts that they can't read; compiled ones hold their texts.
    c.page().require_trust();
    const tool::string url = c.document() ? c.document()->resolve_url(address) : address;
    const tool::handle<html::request> file = load_script_file(c, url, true);
    if (!has_arrived(*file)) throw om::type_error("could not load '" + address + "'");
    const tool::string text = script_text(*file);
    // The caller's choice wins, then the ending ".mjs"; only after that is the text itself
    // examined.
    const bool is_module =
        as_module.value_or(url.like("*.mjs") || JS_DetectModule(text.c_str(), size_t(text.length())));
    const hvalue compiled(
        script_eval(c, text.c_str(), size_t(text.length()), url.c_str(),
                    (is_module ? JS_EVAL_TYPE_MODULE : JS_EVAL_TYPE_GLOBAL) | JS_EVAL_FLAG_COMPILE_ONLY, 1));
    // A syntax error is already pending in the context, and the script receives that one.
    if (JS_IsException(compiled.get())) throw exec_exception();
    size_t size = 0;
    uint8_t* code = JS_WriteObject(c, &size, compiled.get(), JS_WRITE_OBJ_BYTECODE);
    if (!code) throw om::type_error("could not serialize '" + address + "'");
    // The buffer belongs to the context's allocator, so the bytes are copied before js_free below.
    const tool::array<tool::byte> copy(tool::bytes(code, size));
    js_free(c, code);
    return copy;
}

}  // namespace qjs
