// import { open } from "@storage": objects that are still there after the next start.
#include "platform/engine_options.h"
#include "script/builtin_module.h"
#include "script/document_context.h"
#include "script/storage/storage_classes.h"

namespace qjs {

namespace {

tool::handle<open_storage> open(call& c, tool::string path, std::optional<bool> is_writable, JSValueConst key) {
    const html::document* page = c.context.document();
    const bool is_own = page ? !page->is_remote() : c.context.page().is_bootstrap();
    if (!is_own && !c.context.has_feature(platform::engine_options::files))
        throw om::type_error("file I/O is disabled");
    const tool::string key_text = JS_IsString(key) ? to_string(c.context, key) : tool::string();
    return new open_storage(c.context, path, is_writable.value_or(true), key_text);
}

JSValue close(open_storage& s) {
    if (!s.is_open()) return JS_UNDEFINED;
    s.close();
    return JS_TRUE;
}

void commit(open_storage& s) { s.commit(); }
hvalue root(open_storage& s) { return s.root(); }
void set_root(open_storage& s, JSValueConst value) { s.set_root(value); }
void register_class(open_storage& s, JSValueConst constructor) { s.register_class(constructor); }

constinit const auto storage_members = members(
    tag("Storage"), method<close>("close", 0), method<commit>("commit", 0), method<create_index>("createIndex", 2),
    method<register_class>("registerClass", 1), accessor<root, set_root>("root"));
constinit const script_class storage_class{
    .name = "Storage", .published_on = nullptr, .holds = holds<open_storage>, .members = storage_members};

constinit const auto exports = functions(method<open>("open", 2));
constinit const builtin_module storage_module{.name = "@storage", .exports = exports};

}  // namespace

void declare_storage(JSContext* c) {
    declare(c, storage_class);
    declare_index_classes(c);
    declare(c, storage_module);
}

}  // namespace qjs
