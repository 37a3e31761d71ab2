/*
 * Turns reads, writes and calls on a held script object into questions: lambdas that must run on
 * the thread of the object. At home try_ask runs them at once; from elsewhere it posts them to the
 * loop of the page and waits. Script values are converted on the home thread, so other threads
 * deal in tool::value. let_go cuts the proxy off from its page, and the last release brings the
 * deletion home as well.
 */
#include "script/object_proxy.h"

#include "foundation/functor.h"
#include "script/document_context.h"
#include "script/foreign_page.h"
#include "script/scalar_conversion.h"
#include "script/value_conversion.h"
#include "view/view.h"

namespace qjs {

using tool::value;

namespace {

// Keys go by their text, so the number 1 and the string "1" name the same property.
hatom key_of(const xcontext& c, const value& key) {
    return hatom(c, JS_ValueToAtom(c, hvalue(make_string(c, key.to_string())).get()));
}

// Throws what a getter or a conversion has left pending.
hvalue checked(JSValue result) {
    // The error itself stays pending in the context; exec_exception only says that there is one.
    if (JS_IsException(result)) throw exec_exception();
    return hvalue(result);
}

value item_of(const xcontext& c, JSValueConst list, int index) {
    // A negative index wraps: -1 asks for the property 4294967295, which a list normally doesn't
    // have, and gives undefined.
    return js_to_value(c, checked(JS_GetPropertyUint32(c, list, uint32_t(index))).get());
}

int length_of(const xcontext& c, JSValueConst list) { return to_int(c, c.get(list, name::length).get()); }

struct entry {
    value key, item;
};

// Numbered items of a list, named ones of anything else.
tool::array<entry> entries_of(const xcontext& c, JSValueConst object) {
    tool::array<entry> entries;
    if (JS_IsArray(c, object) > 0) {
        // The length is read again in each round, because getters may change the list. Holes come
        // as undefined.
        for (int i = 0; i < length_of(c, object); ++i) entries.push({value(i), item_of(c, object, i)});
        return entries;
    }
    JSPropertyEnum* names = nullptr;
    uint32_t count = 0;
    constexpr int flags = JS_GPN_STRING_MASK | JS_GPN_SYMBOL_MASK | JS_GPN_ENUM_ONLY;
    if (JS_GetOwnPropertyNames(c, &names, &count, object, flags) < 0) throw exec_exception();
    std::vector<hatom> keys;
    // Each hatom takes over the atom of its name. All are taken and the table is freed before the
    // first getter runs, so a getter that throws leaks nothing.
    for (uint32_t i = 0; i < count; ++i) keys.emplace_back(c, names[i].atom);
    js_free(c, names);
    for (const hatom& key : keys) {
        // Symbols are listed by their description, so a symbol and a plain name can give equal
        // keys.
        hvalue text(JS_AtomToString(c, key));
        entries.push({value(to_wstring(c, text.get())), js_to_value(c, c.get(object, key).get())});
    }
    return entries;
}

// Deletes a proxy on its own thread, or where its thread's queue ends.
class last_will final : public tool::resource_x<last_will, tool::functor> {
public:
    explicit last_will(object_proxy* proxy) : proxy_(proxy) {}
    // Deletes right here instead of when the last handle goes: final_release still has a handle of
    // its own, which may go later, on the wrong thread. If the task is dropped without having run,
    // the unique_ptr does it.
    void invoke() override { proxy_ = nullptr; }

private:
    std::unique_ptr<object_proxy> proxy_;
};

}  // namespace

// Has to run on the thread of the object, since the current queue and runtime become its home. A
// page without a view has no loop of its own and uses that queue.
object_proxy::object_proxy(JSContext* c, JSValueConst object)
    : home_(tool::async::dispatch::current()),
      page_loop_(xcontext(c).view() ? &xcontext(c).view()->dispatch() : home_.get()),
      thread_(engine_runtime()),
      page_(&context::of(c)),
      object_(hvalue::hold(object)) {
    // Lets the page find the proxy when it closes and call let_go.
    page_->add_proxy(*this);
}

// Gives the script value back while its runtime still exists. From then on the empty page_ tells
// questions that there is nobody to ask.
void object_proxy::let_go() {
    unlink();
    page_ = nullptr;
    object_.clear();
}

void object_proxy::final_release() {
    // Its runtime may have ended, and nobody may run the queue any more.
    if (home_->is_own_thread()) return delete this;
    // Deleting the proxy frees a script value, which this thread must not do.
    tool::handle<last_will> will = new last_will(this);
    home_->post([will] { will->invoke(); });
}

// Runs it on the home thread. The answer belongs to the question: when nobody waits for it any more, it may still come.
template <class Question>
auto object_proxy::try_ask(Question question) const -> std::optional<std::invoke_result_t<Question, const xcontext&>> {
    using Result = std::invoke_result_t<Question, const xcontext&>;
    auto answer = [this, question = std::move(question)]() -> std::optional<Result> {
        // Tested inside the question, because only the home thread may read page_. An empty
        // optional means that nobody answered; a question that threw gives a default Result
        // instead.
        if (!page_) return {};
        const xcontext c = page_->engine();
        script_call_scope scope(c.view());
        const hvalue kept = object_;  // what is asked may close the page, which lets go of it
        try {
            return question(c);
        } catch (...) {
            // Makes whatever was thrown the pending script error, then takes it out and frees it.
            // Left pending, it would turn up in the next script code that runs.
            raise_current(c);
            JS_FreeValue(c, JS_GetException(c));
            return Result();
        }
    };
    // Posting to its own thread and waiting there would never end.
    if (is_home()) return answer();
    // Shared with the posted task, which may write its answer after the caller has left.
    auto result = std::make_shared<std::optional<Result>>();
    const bool has_run =
        page_loop_->post([self = tool::handle<const object_proxy>(this), answer, result] { *result = answer(); }, true);
    // If the wait has failed, *result isn't read, as the home thread may be writing it at that
    // moment.
    return has_run ? std::move(*result) : std::nullopt;
}

template <class Question>
auto object_proxy::ask(Question question) const -> std::invoke_result_t<Question, const xcontext&> {
    // No answer and a failed question both become the default here. Callers that must tell them
    // apart use try_ask.
    return try_ask(std::move(question)).value_or(std::invoke_result_t<Question, const xcontext&>());
}

// ---- Questions

int object_proxy::count() const {
    return ask([this](const xcontext& c) { return length_of(c, object_.get()); });
}

value object_proxy::get_by_index(int index) const {
    return ask([this, index](const xcontext& c) { return item_of(c, object_.get(), index); });
}

bool object_proxy::set_by_index(int index, const value& item) {
    // Index and item are copied into the question, which may run after this call has returned.
    // QuickJS takes over the converted item.
    return ask([this, index, item](const xcontext& c) {
        return JS_SetPropertyUint32(c, object_.get(), uint32_t(index), value_to_js(c, item)) > 0;
    });
}

value object_proxy::get_by_key(const value& key) const {
    return ask([this, key](const xcontext& c) { return js_to_value(c, c.get(object_.get(), key_of(c, key)).get()); });
}

bool object_proxy::set_by_key(const value& key, const value& item) {
    return ask([this, key, item](const xcontext& c) {
        return JS_SetProperty(c, object_.get(), key_of(c, key), value_to_js(c, item)) > 0;
    });
}

bool object_proxy::equals(const tool::object_proxy& other) const {
    if (this == &other) return true;
    const tool::handle<const object_proxy> same = static_cast<const object_proxy*>(&other);
    // Objects of different runtimes are never the same, so that is settled without asking. The
    // handle keeps the other proxy alive for the question, and its page is tested because it may
    // have closed on its own.
    return same->thread_ == thread_ && ask([this, same](const xcontext&) {
               return same->page_ && JS_VALUE_GET_PTR(same->object_.get()) == JS_VALUE_GET_PTR(object_.get());
           });
}

bool object_proxy::get_bytes(tool::bytes& out, int& element_size, bool& is_signed, bool& is_floating) const {
    const bool is_for_others = !is_home();
    const ScriptBytes found = ask([this, is_for_others](const xcontext&) {
        ScriptBytes content{};
        if (!script_bytes_of(object_.get(), &content) || !is_for_others) return content;
        // Another thread can't read the script's memory, which scripts may change or free
        // meanwhile, so it gets a copy. At home the pointer leads into the object itself.
        bytes_for_others_ = tool::array<tool::byte>(tool::bytes(content.data, content.length));
        content.data = bytes_for_others_.begin();
        return content;
    });
    // Zero for an object without bytes and for a question without an answer.
    if (!found.element_size) return false;
    out = {found.data, found.length};
    element_size = found.element_size, is_signed = found.is_signed, is_floating = found.is_floating;
    return true;
}

std::optional<value> object_proxy::try_call(const value& self, tool::slice<value> arguments) {
    // The slice belongs to the caller, so the arguments are copied for a question that may outlive
    // the call.
    return try_ask([this, self, given = tool::array<value>(arguments)](const xcontext& c) {
        // This counts as an answer: try_call gives undefined, not an empty optional.
        if (!JS_IsFunction(c, object_.get())) return value();
        std::vector<hvalue> list;
        for (const value& argument : given) list.emplace_back(value_to_js(c, argument));
        try {
            const hvalue function = object_, self_object(value_to_js(c, self));
            return js_to_value(c, c.call(function.get(), self_object.get(), list).get());
        } catch (const exec_exception&) {
            // Only errors of the function, of `self` and of the answer's conversion become error
            // text. An argument that fails to convert above ends in try_ask, which gives
            // undefined.
            return value(c.error_text(hvalue(JS_GetException(c)).get()), value::error);
        }
    });
}

bool object_proxy::for_each(const std::function<bool(const value&, const value&)>& visit) const {
    // All entries are fetched in one question, so `visit` runs without holding up the home thread
    // and doesn't see later changes.
    const auto entries = ask([this](const xcontext& c) { return entries_of(c, object_.get()); });
    for (const entry& e : entries) {
        if (!visit(e.key, e.item)) break;
    }
    // Tells whether there were entries, not whether all were visited: stopping at the first of
    // three still gives true.
    return !entries.is_empty();
}

value object_proxy::isolate() const {
    return ask([this](const xcontext& c) {
        // Before the list and map cases, as typed arrays would otherwise be copied property by
        // property.
        if (ScriptBytes content; script_bytes_of(object_.get(), &content))
            return value::make_bytes({content.data, content.length});
        const bool is_list = JS_IsArray(c, object_.get()) > 0;
        value copy = is_list ? value::make_array() : value::make_map();
        for (const entry& e : entries_of(c, object_.get())) {
            if (is_list)
                copy.append(e.item);
            else
                copy.set_item(e.key, e.item);
        }
        return copy;
    });
}

value object_proxy::native() const {
    return ask([this](const xcontext& c) { return js_to_value(c, object_.get()); });
}

tool::ustring object_proxy::to_string() const {
    return ask([this](const xcontext& c) { return to_wstring(c, object_.get()); });
}

JSValue object_proxy::object_of(JSContext* c, tool::object_proxy& held) {
    auto& proxy = static_cast<object_proxy&>(held);
    // At home the object itself, or null once its page has closed. Other threads get a copy, for
    // which isolate waits on the home thread.
    if (proxy.is_home()) return proxy.page_ ? JS_DupValue(c, proxy.object_.get()) : JS_NULL;
    return value_to_js(c, proxy.isolate());
}

bool object_proxy::is_for(JSContext* c, const tool::object_proxy& held) {
    const auto& proxy = static_cast<const object_proxy&>(held);
    // Another thread gets a copy anyway and a closed page gives null, so only two living pages
    // have to be compared.
    return !proxy.is_home() || !proxy.page_ || share_objects(context::of(c), *proxy.page_);
}

}  // namespace qjs
