/*
 * Exposes the functions that build and translate markup as accessors on the global object,
 * together with read-only details of the translation under way. Each accessor carries a slot
 * number, by which one getter and one setter find the field in the script context. The slots own
 * their values, so reading adds a reference and writing hands one over.
 */
#include "script/language/markup_globals.h"

#include "script/binding/class_table.h"
#include "script/components/virtual_nodes.h"
#include "script/document_context.h"

namespace qjs {

namespace {

// The order must match slot_names and the array in slot_of, which are both indexed by these
// numbers.
enum slot_number : int { markup_function, translate_text, translate_node, translate_tags };
constexpr const char* slot_names[] = {"JSX", "JSX_translateText", "JSX_translateNode", "JSX_translateTags"};

// The function is the page's own, the rest may be shared.
JSValue& slot_of(const call& c) {
    ScriptContext& page = context::of(c.context);
    JSValue* slots[] = {&page.markup_function, &page.translation->translate_text, &page.translation->translate_node,
                        &page.translation->translate_tags};
    return *slots[c.number];
}

hvalue get_slot(call& c) { return hvalue::hold(slot_of(c)); }
void set_slot(call& c, JSValueConst value) {
    // The old value is held until the function ends, so it is released after the slot has stopped
    // referring to it.
    const hvalue before(std::exchange(slot_of(c), JS_UNDEFINED));
    if (!JS_IsObject(value)) throw om::type_error(tool::string(slot_names[c.number]) + ": an object expected");
    // release() leaves the new reference to the slot; otherwise the temporary would drop it.
    slot_of(c) = hvalue::hold(value).release();
}

template <slot_number Number>
constexpr auto slot() {
    return accessor<get_slot, set_slot>(slot_names[Number], JS_PROP_CONFIGURABLE, Number);
}

tool::string translation_context(JSContext* c) { return context::of(c).translation->context; }
tool::string translation_file(JSContext* c) { return context::of(c).translation->file; }
int translation_line(JSContext* c) { return context::of(c).translation->line; }

constinit const auto markup_globals =
    functions(slot<markup_function>(), slot<translate_text>(), slot<translate_node>(), slot<translate_tags>(),
              getter<translation_context>("JSX_translationContext"),
              getter<translation_file>("JSX_translationFileName"), getter<translation_line>("JSX_translationLineNo"));

}  // namespace

void declare_markup_globals(JSContext* c) {
    // The slot takes over the new reference without releasing an earlier value, so this belongs to
    // the setup of a context, before scripts can set JSX.
    context::of(c).markup_function = JS_NewCFunction(c, make_virtual_node, "JSX", 3);
    install(c, hvalue(JS_GetGlobalObject(c)).get(), markup_globals);
}

}  // namespace qjs
