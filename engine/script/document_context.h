// qjs::context: what the scripts of one page run in, and what it keeps for them.
#pragma once

#include "dom/document.h"
#include "foundation/dispatch.h"
#include "foundation/linked_list.h"
#include "script/script_calls.h"
#include "view/page_rights.h"

namespace qjs {

class object_proxy;

// A page owns one, among the resources that leave with it, and with the page it closes. The object itself lives as long
// as any function that was made in it: one that another window has kept may still run, and finds no document then.
class context final : public tool::resource_x<context>, public xcontext, public ScriptContext {
public:
    // Null until something needs it first.
    static context* existing(const html::document&);
    // Made now if need be; null for pages that run no scripts, and for those that are gone.
    static context* of(html::document&);
    static context& of(JSContext* c) {
        return static_cast<context&>(*static_cast<ScriptContext*>(JS_GetContextOpaque(c)));
    }
    // Without a page, for programs that run scripts alone.
    static tool::handle<context> make_bootstrap();
    ~context() override;
    std::string_view class_name() const override { return "qjs.context"; }

    html::document* document() const override { return document_.get(); }
    html::view* view() const override;
    // The page's event loop, or that of the thread.
    tool::async::dispatch* dispatch() const override;
    bool is_bootstrap() const { return is_bootstrap_; }
    // Functions may outlive their page, and keep its rights.
    bool is_trusted() const { return rights_->is_trusted(); }
    bool is_sandboxed() const { return rights_->is_in_sandbox; }
    // Whether its scripts may have the node. Everybody sees what stands nowhere.
    bool may_see(const html::node& n) const { return !is_alone() || may_see_page(n.get_document()); }
    // Throws om::type_error where the scripts aren't the program's.
    void require_trust() const;
    // Throws om::type_error in the functions of a stranger whose page has gone: what they open would seem to be the
    // program's.
    void refuse_orphans() const;
    // Done with the next work of the page, where its scripts may run.
    void post(std::function<void()>) const;

    // Lets go of all script values.
    void close();
    bool is_closed() const { return is_closed_; }
    // By the runtime, once nothing is left of the engine's context. It stays for those who hold it.
    void end();

    int64_t next_id() { return ++last_id_; }
    // What the functions of the page's own calls find as `this`.
    hvalue document_object() const;
    // Pages from the network and sandboxed ones change nothing for the others of their thread.
    bool is_alone() const { return is_sandboxed() || !rights_->origin.server.is_empty(); }
    // Asked for the addresses of modules.
    hvalue& module_url_resolver();
    struct parts_of_page;  // script/context_parts.h
    parts_of_page& parts() { return *parts_; }
    // Over a copy of the bytes; JS_EXCEPTION when there is no room.
    JSValue make_clamped_byte_array(tool::bytes) const;
    JSValue make_byte_array(tool::bytes) const;

    // For markup in scripts: the text of &name; as the engine wants it, until the next call.
    static const uint16_t* find_entity(JSContext*, const char* name);

    // What others hold of the page's objects.
    void add_proxy(object_proxy&);

    void detach(void* view) override;

private:
    context(html::document*, qjs::runtime&);
    bool may_see_page(const html::document*) const;
    void populate();
    void choose_translation();
    static void ended(ScriptContext*);
    void final_release() override;

    const tool::weak_handle<html::document> document_;
    const tool::handle<const html::page_rights> rights_;
    const bool is_bootstrap_;
    const tool::handle<tool::async::dispatch> thread_loop_;
    bool is_closed_ = false, has_ended_ = false;
    int64_t last_id_ = 0;
    tool::l2elem<object_proxy> proxies_;
    std::unique_ptr<parts_of_page> parts_;
};

}  // namespace qjs
