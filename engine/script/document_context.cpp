#include "script/document_context.h"

#include "script/context_classes.h"
#include "script/object_proxy.h"
#include "script/script_runtime.h"
#include "view/view.h"

#include <stdexcept>

namespace qjs {

context* context::existing(const html::document& page) { return tool::as<context>(page.script_context.get()); }

context* context::of(html::document& page) {
    if (!page.script_context && page.scripts_enabled) {
        page.script_context = new context(&page);
        declare_classes(*existing(page));
    }
    return existing(page);
}

tool::handle<context> context::make_bootstrap() {
    tool::handle<context> made = new context(nullptr);
    declare_classes(*made);
    return made;
}

context::context(html::document* page)
    : xcontext(JS_NewContext(runtime::current().engine())), ScriptContext(), document_(page), is_bootstrap_(!page) {
    if (!engine()) throw std::runtime_error("cannot create context");
    ScriptContext::ended = ended;
    JS_SetContextOpaque(engine(), static_cast<ScriptContext*>(this));
}

context::~context() = default;

html::view* context::view() const {
    html::document* page = document();
    return page ? page->view() : nullptr;
}

bool context::is_sandboxed() const { return document() && document()->sandboxed; }

void context::close() {
    if (std::exchange(is_closed_, true)) return;
    // What is released here may call others, who may ask for the page: it is still whole.
    while (!proxies_.is_alone()) tool::handle<object_proxy>(proxies_.next())->let_go();
    runtime().forget_rejections_of(engine());
    runtime().free_later(engine());
}

// By the engine, when nothing of the context is left; perhaps in the middle of a garbage collection.
void context::ended(ScriptContext* record) {
    auto& self = static_cast<context&>(*record);
    self.runtime().delete_later(self);
}

void context::add_proxy(object_proxy& proxy) { proxy.link_after(proxies_); }

namespace {

JSValue make_array_of_bytes(const xcontext& c, const char* class_name, tool::bytes content) {
    const hvalue constructor(JS_GetPropertyStr(c, hvalue(JS_GetGlobalObject(c)).get(), class_name));
    hvalue buffer(JS_NewArrayBufferCopy(c, content.data(), content.size()));
    if (JS_IsException(buffer.get())) return JS_EXCEPTION;
    JSValue argument = buffer.get();
    return JS_CallConstructor(c, constructor.get(), 1, &argument);
}

}  // namespace

JSValue context::make_clamped_byte_array(tool::bytes b) const {
    return make_array_of_bytes(*this, "Uint8ClampedArray", b);
}
JSValue context::make_byte_array(tool::bytes b) const { return make_array_of_bytes(*this, "Uint8Array", b); }

}  // namespace qjs
