// qjs::context: what the scripts of one page run in, and what it keeps for them.
#pragma once

#include "dom/document.h"
#include "foundation/linked_list.h"
#include "script/script_calls.h"

namespace qjs {

class object_proxy;

// A page owns one (html::document::script_context), and with the page it closes. The object itself lives as long as any
// function that was made in it: one that another window has kept may still run, and finds no document then.
class context final : public tool::resource_x<context>, public xcontext, private ScriptContext {
public:
    // Null until something needs it first.
    static context* existing(const html::document&);
    // Made now if need be; null for pages that run no scripts.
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
    bool is_bootstrap() const { return is_bootstrap_; }
    bool is_sandboxed() const;

    // Lets go of all script values. Whoever keeps some for a page is told here.
    void close();
    bool is_closed() const { return is_closed_; }

    int64_t next_id() { return ++last_id_; }
    // Over a copy of the bytes; JS_EXCEPTION when there is no room.
    JSValue make_clamped_byte_array(tool::bytes) const;
    JSValue make_byte_array(tool::bytes) const;

    // What others hold of the page's objects.
    void add_proxy(object_proxy&);

private:
    explicit context(html::document*);
    static void ended(ScriptContext*);
    void final_release() override { close(); }

    const tool::weak_handle<html::document> document_;
    const bool is_bootstrap_;
    bool is_closed_ = false;
    int64_t last_id_ = 0;
    tool::l2elem<object_proxy> proxies_;
};

}  // namespace qjs
