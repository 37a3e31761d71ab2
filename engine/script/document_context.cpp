/*
 * Makes, serves and takes down the script context of a page. context::of() finds it among the
 * page's resources or makes it, fills its global object, then runs the debugger's client and the
 * init script, in that order. Two things must happen before the object is deleted, in either
 * order: its last handle goes, and the engine's context ends. close() empties it before that, so
 * that functions kept by others can still run and find fresh, empty parts.
 */
#include "script/document_context.h"

#include "dom/character_references.h"
#include "dom/element_extras.h"
#include "foundation/debug_output.h"
#include "foundation/text_convert.h"
#include "script/context_classes.h"
#include "script/context_parts.h"
#include "script/debugger/debug_module.h"
#include "script/dom/wrapper_cache.h"
#include "script/object_proxy.h"
#include "script/script_runtime.h"
#include "script/script_startup.h"
#include "script/script_view.h"

#include <stdexcept>

namespace qjs {

context* context::existing(const html::document& page) {
    if (!page.extras_if_any()) return nullptr;
    for (const tool::handle<tool::resource>& r : page.extras_if_any()->resources) {
        if (auto* c = tool::as<context>(r.get())) return c;
    }
    return nullptr;
}

context* context::of(html::document& page) {
    if (context* c = existing(page)) return c;
    if (!html::runs_scripts(page) || page.load_state == html::document::progress::unloaded) return nullptr;
    // Trusted pages share the current runtime. Others need a free one, and without it the page
    // loses its right to run scripts.
    qjs::runtime* const own = html::is_trusted(&page) ? &runtime::current() : runtime::find_free();
    if (!own) {
        html::debug_printf(html::debug_subsystem::script, html::debug_severity::rejected,
                           "%s runs no scripts, as too many other pages do, or their functions are kept\n",
                           tool::url(page.url()).to_printable());
        html::rights_of(page).runs_scripts = false;
        return nullptr;
    }
    // It joins the resources before populate(), so that whoever asks for the page's context
    // meanwhile finds this one instead of making a second.
    const tool::handle<context> made = new context(&page, *own);
    page.extras().resources.push(made);
    made->populate();
    start_debugger(*made);
    run_init_script(*made);
    // Asked anew, as the scripts that just ran may have changed what the page holds.
    return existing(page);
}

tool::handle<context> context::make_bootstrap() {
    tool::handle<context> made = new context(nullptr, runtime::current());
    made->populate();
    return made;
}

context::context(html::document* page, qjs::runtime& own)
    : xcontext(JS_NewContext(own.engine())),
      ScriptContext(),
      document_(page),
      rights_(page ? &html::rights_of(*page) : new html::page_rights({{}, true})),
      is_bootstrap_(!page),
      thread_loop_(tool::async::dispatch::current()),
      parts_(new parts_of_page(*this)) {
    if (!engine()) throw std::runtime_error("cannot create context");
    ScriptContext::ended = ended;
    // Stored as the type that of(JSContext*) casts back to: with several bases, the address of the
    // whole object may be a different one.
    JS_SetContextOpaque(engine(), static_cast<ScriptContext*>(this));
    if (!is_trusted()) runtime().stranger = this;
}

context::~context() = default;

static JSValue take_startup_data(const xcontext& c) {
    auto* v = tool::as<xview>(c.view());
    // The data is moved out of the view, so a later context of the same view gets an empty object.
    // So does one whose data can't be read, after the exception is cleared.
    const tool::array<tool::byte> bytes = v ? std::exchange(v->startup_data, {}) : tool::array<tool::byte>();
    if (!bytes.is_empty()) {
        const JSValue data = JS_ReadObject(c, bytes.begin(), size_t(bytes.size()), JS_READ_OBJ_REFERENCE);
        if (!JS_IsException(data)) return data;
        JS_FreeValue(c, JS_GetException(c));
    }
    return JS_NewObject(c);
}

// What markup and translated texts in scripts go to.
void context::choose_translation() {
    // For a page that is alone this points into parts_, so it has to be called again whenever
    // parts_ is replaced, as in close().
    ScriptContext::translation = is_alone() ? &parts_->translation : &runtime().translation;
}

void context::populate() {
    choose_translation();
    const hvalue global(JS_GetGlobalObject(engine()));
    if (!is_bootstrap()) JS_SetPropertyStr(engine(), global.get(), "data", take_startup_data(*this));
    declare_classes(*this);
    // Nobody can end a sine of a million digits: strangers get no precision of their choice.
    if (!is_trusted()) JS_DeleteProperty(*this, global.get(), hatom(*this, JS_NewAtom(*this, "BigFloatEnv")), 0);
}

const uint16_t* context::find_entity(JSContext* c, const char* name) {
    context& self = of(c);
    tool::array<char16_t> found;
    // The engine gets a bare pointer, so the text has to stay in the parts. Known character
    // references come first; the document is asked only about other names.
    tool::ustring& text = self.parts().entity;
    if (html::append_character_reference(tool::utf8::to_wide_string(tool::chars(name)), found))
        text = tool::ustring(found.to_slice());
    else if (!self.document() || !self.document()->resolve_entity(name, text))
        return nullptr;
    return reinterpret_cast<const uint16_t*>(text.c_str());
}

html::view* context::view() const {
    html::document* page = document();
    return page ? page->view() : nullptr;
}

tool::async::dispatch* context::dispatch() const {
    // A page whose document is gone has no loop, though its thread may have one.
    return is_bootstrap_ ? thread_loop_.get() : document() ? document()->dispatch() : nullptr;
}

// With neither a view nor a loop, the work is dropped without being run.
void context::post(std::function<void()> work) const {
    if (html::view* v = view())
        v->post(std::move(work));
    else if (tool::async::dispatch* loop = dispatch())
        loop->post(std::move(work));
}

bool context::may_see_page(const html::document* other) const {
    const html::document* own = document();
    // Once its own document is gone there is nothing to compare, and trust alone decides.
    return !other || other == own || (own ? html::may_see(*own, *other) : is_trusted());
}

void context::require_trust() const {
    if (!is_trusted()) throw om::type_error("operation disabled");
}
void context::refuse_orphans() const {
    if (!document() && !is_trusted()) throw om::type_error("the page is closed");
}

void context::close() {
    // Marked as closed first, so that a call that comes back here while values are released
    // returns at once.
    if (std::exchange(is_closed_, true)) return;
    // What is released here may call others, who may ask for the page: it is still whole.
    while (!proxies_.is_alone()) tool::handle<object_proxy>(proxies_.next())->let_go();
    // Who still has a function of the page may call it: it finds everything empty.
    std::exchange(parts_, std::make_unique<parts_of_page>(*this));
    choose_translation();
    hvalue(std::exchange(markup_function, JS_UNDEFINED));
    runtime().forget_rejections_of(engine());
    if (!is_trusted()) runtime().drop_shared_values();
    runtime().free_later(engine());
}

void context::end() {
    has_ended_ = true;
    // If handles are left, the last one deletes the object, in final_release().
    if (!ref_count()) delete this;
}
void context::final_release() {
    if (has_ended_)
        delete this;
    else
        close();
}

// The tree is being changed. When a page goes with its frame, its elements hear of their end with the next update.
void context::detach(void* v) {
    // A script may close the page in the middle of what it has asked of the view.
    if (v && runtime::runs_scripts()) runtime().end_later(tool::value::make_resource(static_cast<html::view*>(v)));
    const bool goes_with_frame = v && document() && document()->parent();
    // The posted work holds a handle, so the context outlasts its page until close() has run.
    if (goes_with_frame && runtime().nodes->has_moved())
        static_cast<html::view*>(v)->post([keep = tool::handle<context>(this)] { keep->close(); });
    else
        close();
}

// By the engine, when nothing of the context is left; perhaps in the middle of a garbage collection.
void context::ended(ScriptContext* record) {
    auto& self = static_cast<context&>(*record);
    if (!self.is_trusted()) self.runtime().stranger = nullptr;
    self.runtime().delete_later(self);
}

void context::add_proxy(object_proxy& proxy) { proxy.link_after(proxies_); }

hvalue context::document_object() const { return hvalue(wrap_node(engine(), document())); }

hvalue& context::module_url_resolver() {
    // For a page that is alone the reference leads into parts_, so it must not be kept across
    // close().
    return is_alone() ? parts_->module_url_resolver : runtime().module_url_resolver;
}

namespace {

JSValue make_array_of_bytes(const xcontext& c, const char* class_name, tool::bytes content) {
    const hvalue constructor(JS_GetPropertyStr(c, hvalue(JS_GetGlobalObject(c)).get(), class_name));
    hvalue buffer(JS_NewArrayBufferCopy(c, content.data(), content.size()));
    if (JS_IsException(buffer.get())) return JS_EXCEPTION;
    // The constructor only borrows its argument: buffer still owns it, and frees it on return.
    JSValue argument = buffer.get();
    return JS_CallConstructor(c, constructor.get(), 1, &argument);
}

}  // namespace

JSValue context::make_clamped_byte_array(tool::bytes b) const {
    return make_array_of_bytes(*this, "Uint8ClampedArray", b);
}
JSValue context::make_byte_array(tool::bytes b) const { return make_array_of_bytes(*this, "Uint8Array", b); }

}  // namespace qjs
