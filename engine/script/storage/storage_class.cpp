// import { open } from "@storage": objects that are still there after the next start.
#include "platform/engine_options.h"
#include "script/builtin_module.h"
#include "script/document_context.h"
#include "script/storage/storage_classes.h"
#include "script/uv/file_work.h"
#include "script/uv/native_handles.h"

namespace qjs {

namespace {

// Scripts know it as Storage. Reading `db.root.notes[i]` in a loop, they hold nothing between two steps: so the root
// stays, and with it what was read of it, until nobody has asked for it for a while.
class held_storage final : public tool::resource, public tool::weakable {
public:
    explicit held_storage(tool::handle<open_storage> s) : storage(std::move(s)) {}
    // An index holds the storage too, which can therefore outlive this object; the root must not
    // stay kept with nobody left to drop it.
    ~held_storage() override { let_go(); }

    // The first read that finds an object starts the timer, and later ones only move the time,
    // since is_kept_ says that one is running. With reads at 0 and 80 ms, the check at 100 finds
    // 20 ms gone and waits again; the one at 200 finds 120 and lets go.
    hvalue root() {
        hvalue found = storage->root();
        if (!is_kept_ && JS_IsObject(found.get())) let_go_later();
        asked_at_ = tool::async::clock_ms();
        storage->kept_root = found;
        return found;
    }
    // The field is empty before the old root is released at the end of the scope, so whatever that
    // release sets off no longer finds it here.
    void let_go() { const hvalue ending = std::exchange(storage->kept_root, hvalue()); }

    const tool::handle<open_storage> storage;

private:
    void let_go_later() {
        constexpr int a_while_ms = 100;
        is_kept_ = true;
        // The weak handle keeps a waiting timer from holding this object, and through it the
        // storage. Once the object is gone, the check does nothing.
        const auto check = [weak = tool::weak_handle<held_storage>(this)] {
            const tool::handle<held_storage> self = weak.lock();
            if (!self) return;
            self->is_kept_ = false;
            tool::async::clock_ms() - self->asked_at_ < a_while_ms ? self->let_go_later() : self->let_go();
        };
        new tool::async::timer(loop_for_handles(storage->scripts()), check, a_while_ms);
    }

    bool is_kept_ = false;
    int64_t asked_at_ = 0;
};

// A remote document needs the files feature, and so does a page without a document unless it is
// the bootstrap one. The refusal comes before the storage is made, so nothing has been opened by
// then.
tool::handle<held_storage> open(call& c, file_path path, std::optional<bool> is_writable, JSValueConst key) {
    const html::document* page = c.context.document();
    const bool is_own = page ? !page->is_remote() : c.context.page().is_bootstrap();
    if (!is_own && !c.context.has_feature(platform::engine_options::files))
        throw om::type_error("file I/O is disabled");
    const tool::string key_text = JS_IsString(key) ? to_string(c.context, key) : tool::string();
    return new held_storage(new open_storage(c.context, path.text, is_writable.value_or(true), key_text));
}

// The kept root is dropped only after close() has returned; when that throws, the root stays until
// the timer lets go of it. A storage that is closed already answers undefined, not true.
JSValue close(held_storage& s) {
    if (!s.storage->is_open()) return JS_UNDEFINED;
    s.storage->close();
    s.let_go();
    return JS_TRUE;
}

void commit(held_storage& s) { s.storage->commit(); }
hvalue root(held_storage& s) { return s.root(); }
void set_root(held_storage& s, JSValueConst value) { s.storage->set_root(value); }
void register_class(held_storage& s, JSValueConst constructor) { s.storage->register_class(constructor); }
hvalue create_index(held_storage& s, tool::wchars type, std::optional<bool> is_unique) {
    return qjs::create_index(*s.storage, type, is_unique);
}

constinit const auto storage_members = members(
    tag("Storage"), method<close>("close", 0), method<commit>("commit", 0), method<create_index>("createIndex", 2),
    method<register_class>("registerClass", 1), accessor<root, set_root>("root"));
constinit const script_class storage_class{
    .name = "Storage", .published_on = nullptr, .holds = holds<held_storage>, .members = storage_members};

constinit const auto exports = functions(method<open>("open", 2));
constinit const builtin_module storage_module{.name = "@storage", .exports = exports};

}  // namespace

void declare_storage(JSContext* c) {
    declare(c, storage_class);
    declare_index_classes(c);
    declare(c, storage_module);
}

}  // namespace qjs
