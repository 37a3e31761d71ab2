#include "script/foreign_page.h"

#include "foundation/plain_copy.h"
#include "script/binding/class_table.h"
#include "script/context_parts.h"
#include "script/dom/kept_values.h"
#include "script/dom/wrapper_cache.h"
#include "script/scalar_conversion.h"
#include "script/script_runtime.h"
#include "script/value_conversion.h"

namespace qjs {

bool share_objects(const context& a, const context& b) { return &a == &b || (a.is_trusted() && b.is_trusted()); }

namespace {

// ---- What an object of one page holds of another one. Neither garbage collection sees the other's part of a circle.

// It may be called for as long as somebody has it, also when its page has closed.
class function_there {
public:
    function_there(const xcontext& c, hvalue function)
        : function(std::move(function)), context(c), globals_(JS_GetGlobalObject(c)) {}
    // A closed page's function may be the last thing that held a circle of objects together there,
    // so its runtime is asked to collect. An object that has been moved from has no function and
    // asks for nothing.
    ~function_there() {
        if (!function.is_empty() && context.page().is_closed()) context.runtime().collect_later();
    }
    function_there(function_there&&) = default;

    hvalue function;
    xcontext context;

private:
    hvalue globals_;  // or the context might end before
};

constinit const auto no_rows = members(tag("Other"));
constinit const script_class function_there_class{
    .name = "OtherFunction", .published_on = nullptr, .holds = holds<function_there>, .members = no_rows};

// ---- Texts and numbers are copied: what counts its references belongs to one runtime.

hvalue copy_scalar(const xcontext& to, const xcontext& from, JSValueConst v) {
    // Numbers, booleans, null and undefined lie in the value itself and may cross as they are. A
    // symbol means nothing in another runtime and becomes undefined.
    if (!JS_VALUE_HAS_REF_COUNT(v)) return hvalue::hold(v);
    if (JS_IsSymbol(v)) return hvalue(JS_UNDEFINED);
    if (JS_IsString(v)) return hvalue(make_string(to, to_wstring(from, v)));
    size_t size = 0;
    // What gets here is counted but neither text, symbol nor object, such as a big integer. One
    // runtime writes it as bytes and the other reads them. The buffer belongs to the writing side,
    // so it has to be freed there.
    uint8_t* const written = JS_WriteObject(from, &size, v, 0);
    if (!written) throw exec_exception();
    const hvalue copy(JS_ReadObject(to, written, size, 0));
    js_free(from, written);
    return copy;
}

// ---- From the asking page to the other one

hvalue hand_over(const xcontext& from, const xcontext& to, JSValueConst given) {
    if (!JS_IsObject(given)) return copy_scalar(to, from, given);
    // What comes from there may go back: its elements, and functions that were found there.
    if (html::node* n = find_native<html::node>(native_in(given))) {
        // Both wrappers stand for the same node. If the other page can't get one, the test for
        // nodes below throws, so that a node never ends up as a plain copy.
        if (hvalue known(wrap_node(to, n)); JS_IsObject(known.get())) return known;
    }
    const script_class* own_class = class_of(given);
    if (own_class && (own_class->holds == holds<html::node> || !own_class->to_value))
        throw om::type_error("the object belongs to another page");
    // A function that bring_back has made carries its link under this symbol. Handed back to the
    // context it came from, it is replaced by the original instead of being wrapped again. One
    // that came from a different context gets no such treatment and goes on to the copy.
    const hvalue link = noted(from, given, symbol::inner);
    const function_there* found = find_native<function_there>(native_in(link.get()));
    if (found && found->context.engine() == to.engine()) return found->function;
    bool is_all = true;
    // Cleared when something in the value couldn't be copied. The whole value is then refused,
    // rather than arriving with parts silently gone.
    const tool::value copy = tool::plain_copy(js_to_value(from, given), &is_all);
    if (!is_all) throw om::type_error("a page that isn't trusted gets plain data: functions would lend it rights");
    return hvalue(value_to_js(to, copy));
}

// ---- And back

hvalue bring_back(const xcontext& to, const xcontext& from, JSValueConst found);

// The text of a member, also of a class, without running a getter.
hvalue find_text(const xcontext& c, JSValueConst object, const char* member) {
    // Own members come first, then those of the prototypes. For a thrown TypeError("x"), "message"
    // is found on the object, while "name" is found one step up, on TypeError.prototype. A member
    // that isn't a string is passed over and the search goes on.
    const hatom key(c, JS_NewAtom(c, member));
    for (hvalue at = hvalue::hold(object); JS_IsObject(at.get()); at = hvalue(JS_GetPrototype(c, at.get()))) {
        hvalue text(script_own_value(c, at.get(), key));
        if (JS_IsString(text.get())) return text;
    }
    return {};
}

// Anything that isn't an error is brought like a result. An error is made anew with just its name
// and message, so its class and stack stay behind. Both are defined as not enumerable, as they are
// on errors that the engine makes.
hvalue bring_error(const xcontext& to, const xcontext& from, JSValueConst thrown) {
    if (!JS_IsError(from, thrown)) return bring_back(to, from, thrown);
    hvalue error(JS_NewError(to));
    for (const char* member : {"name", "message"}) {
        if (const hvalue text = find_text(from, thrown, member); !text.is_empty())
            JS_DefinePropertyValueStr(to, error.get(), member, copy_scalar(to, from, text.get()).release(),
                                      JS_PROP_CONFIGURABLE | JS_PROP_WRITABLE);
    }
    return error;
}

template <class Ask>
hvalue ask(const xcontext& to, const xcontext& there, Ask&& question) {
    const hvalue kept(JS_GetGlobalObject(there));  // what is asked may close the page, and its context with that
    try {
        return bring_back(to, there, question().get());
    } catch (const exec_exception&) {
        // Taking the exception also clears it there; left pending, it would turn up in some later
        // call of that page.
        throw om::js_error(bring_error(to, there, hvalue(JS_GetException(there)).get()));
    }
}

JSValue call_there(JSContext* c, JSValueConst, int count, JSValueConst* given, int, JSValue* link) {
    return guarded(c, [&] {
        const function_there& held = unwrap<function_there>(*link);
        const xcontext there = held.context;
        // Held here as well, because the call may run scripts that drop the link. The caller's
        // `this` doesn't cross: the function gets undefined.
        const hvalue function = held.function;
        std::vector<hvalue> arguments;
        for (int i = 0; i < count; ++i) arguments.push_back(hand_over(c, there, given[i]));
        return ask(c, there, [&] { return there.call(function.get(), JS_UNDEFINED, arguments); }).release();
    });
}

// Called there, when the promise of that number is settled.
JSValue settle_outside(JSContext* there, JSValueConst, int count, JSValueConst* given, int is_error, JSValue* number) {
    return guarded(there, [&] {
        // Taking the entry out means that a promise is settled once at most. Nothing happens if
        // the page that waits has gone meanwhile.
        auto settled = context::of(there).parts().promised.extract(JS_VALUE_GET_INT(*number));
        context* const page = settled ? settled.mapped().page() : nullptr;
        if (!page) return JS_UNDEFINED;
        const JSValueConst result = count ? given[0] : JS_UNDEFINED;
        const hvalue known = is_error ? bring_error(*page, there, result) : bring_back(*page, there, result);
        const auto answer = [known](const xcontext&) { return known; };
        is_error ? settled.mapped().reject(answer) : settled.mapped().resolve(answer);
        return JS_UNDEFINED;
    });
}

// Makes a promise for the asking page, files it under a new number with the other page, and then
// waits for the original. The two functions made there carry only that number: holding the promise
// itself would tie objects of two runtimes together, which neither garbage collection could see.
// The entry must exist before "then" is called.
hvalue follow_promise(const xcontext& to, const xcontext& there, JSValueConst promise) {
    context& page = there.page();
    const int number = int(page.next_id());
    const hvalue own = page.parts().promised[number].start(to);
    auto settle_by = [&](bool is_error) {
        JSValueConst data = JS_NewInt32(there, number);
        return hvalue(JS_NewCFunctionData(there, settle_outside, 1, is_error, 1, &data));
    };
    there.call(there.get(promise, "then").get(), promise, {settle_by(false), settle_by(true)});
    return own;
}

// The order of the tests counts: nodes, promises and functions are objects too, and would
// otherwise reach the plain copy. The state of something that isn't a promise is negative.
hvalue bring_back(const xcontext& to, const xcontext& from, JSValueConst found) {
    if (!JS_IsObject(found)) return copy_scalar(to, from, found);
    if (html::node* n = find_native<html::node>(native_in(found))) return hvalue(wrap_node(to, n));
    if (int(JS_PromiseState(from, found)) >= 0) return follow_promise(to, from, found);
    if (!JS_IsFunction(from, found)) return hvalue(value_to_js(to, tool::plain_copy(js_to_value(from, found))));
    declare(to, function_there_class);
    const hvalue link(wrap(to, function_there(from, hvalue::hold(found))));
    JSValueConst data = link.get();
    hvalue function(JS_NewCFunctionData(to, call_there, 0, 0, 1, &data));
    // Lets hand_over find the original again. A new function is made at each call, so the same one
    // fetched twice gives two that aren't equal.
    note(to, function.get(), symbol::inner, link);
    return function;
}

// ---- The global object

struct outside_globals {
    tool::weak_handle<html::document> page;
};

// Null once the page has gone.
context* page_of(JSValueConst object) {
    const html::document* page = unwrap<outside_globals>(object).page.get();
    return page ? context::existing(*page) : nullptr;
}

// The same name there. None for a symbol, which no other page has.
hatom name_there(const xcontext& there, const xcontext& c, JSAtom name) {
    // Atoms are numbers of one runtime, so the name crosses as text and gets an atom there.
    const hvalue text(JS_AtomToValue(c, name));
    return JS_IsSymbol(text.get()) ? hatom()
                                   : hatom(there, JS_ValueToAtom(there, copy_scalar(there, c, text.get()).get()));
}

JSValue get_property(JSContext* c, JSValueConst object, JSAtom name, JSValueConst) {
    return guarded(c, [&]() -> JSValue {
        // The handle keeps the context while a getter runs, which might close the page. A page
        // that has gone has only undefined members.
        const tool::handle<context> there = page_of(object);
        const hatom key = there ? name_there(*there, c, name) : hatom();
        if (key == JS_ATOM_NULL) return JS_UNDEFINED;
        return ask(c, *there, [&] { return there->get(hvalue(JS_GetGlobalObject(*there)).get(), key); }).release();
    });
}

int set_property(JSContext* c, JSValueConst object, JSAtom name, JSValueConst value, JSValueConst, int) {
    const JSValue done = guarded(c, [&] {
        const tool::handle<context> there = page_of(object);
        const hatom key = there ? name_there(*there, c, name) : hatom();
        if (key == JS_ATOM_NULL) return JS_UNDEFINED;
        hvalue copy = hand_over(c, *there, value);
        ask(c, *there, [&] {
            const hvalue globals(JS_GetGlobalObject(*there));
            if (JS_SetProperty(*there, globals.get(), key, copy.release()) < 0) throw exec_exception();
            return hvalue();
        });
        return JS_UNDEFINED;
    });
    // Only an exception counts as failure. Setting something on a page that has gone, or under a
    // symbol, has no effect and raises no error.
    return JS_IsException(done) ? -1 : 1;
}

int has_property(JSContext* c, JSValueConst object, JSAtom name) {
    const tool::handle<context> there = page_of(object);
    const hatom key = there ? name_there(*there, c, name) : hatom();
    return key != JS_ATOM_NULL && JS_HasProperty(*there, hvalue(JS_GetGlobalObject(*there)).get(), key) > 0;
}

constinit const JSClassExoticMethods hooks{
    .has_property = has_property, .get_property = get_property, .set_property = set_property};
constinit const auto rows = members(tag("Window"));
constinit const script_class outside_globals_class{.name = "OtherGlobals",
                                                   .published_on = nullptr,
                                                   .holds = holds<outside_globals>,
                                                   .members = rows,
                                                   .exotic = &hooks};

}  // namespace

xcontext home_of(const xcontext& asking, JSValueConst v) {
    if (!JS_IsObject(v) || script_may_have(asking.runtime().engine(), v)) return asking;
    JSContext* const there = script_any_context(runtime::of(v).engine());
    // A function is to run in the context that made it, and it knows which that is. For other
    // objects, whichever context of their runtime is found will do for reading them.
    JSContext* const maker = there && JS_IsFunction(there, v) ? script_realm_of(there, v) : nullptr;
    return maker ? maker : there;
}

hvalue as_known_to(const xcontext& c, const hvalue& v) {
    if (script_may_have(c.runtime().engine(), v.get())) return v;
    const xcontext home = home_of(c, v.get());
    if (!home.engine()) return hvalue(JS_UNDEFINED);
    return c.page().is_trusted() ? bring_back(c, home, v.get())
                                 : hvalue(value_to_js(c, tool::plain_copy(js_to_value(home, v.get()))));
}

hvalue globals_from_outside(const xcontext& asking, html::document& page) {
    declare(asking, outside_globals_class);
    // Holds the document weakly, so a script that keeps this object doesn't keep the other page
    // alive.
    return hvalue(wrap(asking, outside_globals{&page}));
}

}  // namespace qjs
