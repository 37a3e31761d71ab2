// qjs::object_proxy: how values hold script objects.
#pragma once

#include "foundation/dispatch.h"
#include "foundation/linked_list.h"
#include "foundation/value.h"
#include "script/script_calls.h"

#include <optional>

namespace qjs {

// Any thread may use and release it; the object itself is only touched on its own. Once the page is gone, or its thread
// doesn't answer, questions get their defaults: false, 0, nothing.
class object_proxy final : public tool::resource_x<object_proxy, tool::object_proxy>,
                           public tool::l2elem<object_proxy> {
public:
    object_proxy(JSContext*, JSValueConst);
    // The object, as a new reference. Scripts of another thread get a copy.
    static JSValue object_of(JSContext*, tool::object_proxy&);
    // The objects of a page lead to its classes and prototypes: pages that may not see it get plain copies.
    static bool is_for(JSContext*, const tool::object_proxy&);
    // By the page, when it closes.
    void let_go();

    int count() const override;
    tool::value get_by_index(int) const override;
    bool set_by_index(int, const tool::value&) override;
    tool::value get_by_key(const tool::value& key) const override;
    bool set_by_key(const tool::value& key, const tool::value&) override;
    bool set_bytes(tool::bytes) override { return false; }
    bool equals(const tool::object_proxy&) const override;
    // Valid until a script runs; what another thread gets, until anybody asks again.
    bool get_bytes(tool::bytes&, int& element_size, bool& is_signed, bool& is_floating) const override;
    // What the function throws is the answer, as an error text.
    tool::value call(const tool::value& self, tool::slice<tool::value> arguments) override {
        return try_call(self, arguments).value_or(tool::value());
    }
    // Nothing when nobody has answered.
    std::optional<tool::value> try_call(const tool::value& self, tool::slice<tool::value> arguments);
    // On the calling thread.
    bool for_each(const std::function<bool(const tool::value&, const tool::value&)>&) const override;
    tool::value isolate() const override;
    tool::ustring to_string() const;
    // What it stands for, as the objects of elements do.
    tool::value native() const;

private:
    bool is_home() const { return engine_runtime() == thread_; }
    template <class Question>
    auto ask(Question) const -> std::invoke_result_t<Question, const xcontext&>;
    template <class Question>
    auto try_ask(Question) const -> std::optional<std::invoke_result_t<Question, const xcontext&>>;
    void final_release() override;

    const tool::handle<tool::async::dispatch> home_, page_loop_;  // the latter ends with the page's window
    JSRuntime* const thread_;                                     // that of the home thread's programs
    // Of the home thread only:
    context* page_;
    hvalue object_;
    mutable tool::array<tool::byte> bytes_for_others_;
};

}  // namespace qjs
