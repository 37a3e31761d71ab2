#include "script/foreign_page.h"

#include "foundation/plain_copy.h"
#include "script/binding/class_table.h"
#include "script/document_context.h"
#include "script/dom/kept_values.h"
#include "script/dom/wrapper_cache.h"
#include "script/scalar_conversion.h"
#include "script/value_conversion.h"

namespace qjs {

bool share_objects(const context& a, const context& b) { return &a == &b || (!a.is_strangers() && !b.is_strangers()); }

namespace {

// ---- From the asking page to the other one

hvalue hand_over(const xcontext& from, const xcontext& to, JSValueConst given) {
    if (!JS_IsObject(given)) return JS_IsSymbol(given) ? hvalue(JS_UNDEFINED) : hvalue::hold(given);
    // What comes from there may go back: its elements, and functions that were found there.
    if (html::node* n = find_native<html::node>(native_in(given))) {
        if (hvalue known(wrap_node(to, n)); JS_IsObject(known.get())) return known;
    }
    const script_class* own_class = class_of(given);
    if (own_class && (own_class->holds == holds<html::node> || !own_class->to_value))
        throw om::type_error("the object belongs to another page");
    const hvalue found_there = noted(from, given, symbol::inner);
    if (JS_IsFunction(to, found_there.get()) && script_realm_of(to, found_there.get()) == to.engine())
        return found_there;
    bool is_all = true;
    const tool::value copy = tool::plain_copy(js_to_value(from, given), &is_all);
    if (!is_all) throw om::type_error("a page that isn't trusted gets plain data: functions would lend it rights");
    return hvalue(value_to_js(to, copy));
}

// ---- And back

hvalue bring_back(const xcontext& to, const xcontext& from, JSValueConst found);

// The text of a member, also of a class, without running a getter.
hvalue find_text(const xcontext& c, JSValueConst object, const char* member) {
    const hatom key(JS_NewAtom(c, member));
    for (hvalue at = hvalue::hold(object); JS_IsObject(at.get()); at = hvalue(JS_GetPrototype(c, at.get()))) {
        hvalue text(script_own_value(c, at.get(), key));
        if (JS_IsString(text.get())) return text;
    }
    return {};
}

hvalue bring_error(const xcontext& to, const xcontext& from, JSValueConst thrown) {
    if (!JS_IsError(from, thrown)) return bring_back(to, from, thrown);
    hvalue error(JS_NewError(to));
    for (const char* member : {"name", "message"}) {
        if (hvalue text = find_text(from, thrown, member); !text.is_empty())
            JS_DefinePropertyValueStr(to, error.get(), member, text.release(),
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
        throw om::js_error(bring_error(to, there, hvalue(JS_GetException(there)).get()));
    }
}

JSValue call_there(JSContext* c, JSValueConst, int count, JSValueConst* given, int, JSValue* function) {
    return guarded(c, [&] {
        JSContext* const maker = script_realm_of(c, *function);
        if (!maker) throw exec_exception();  // a proxy that was revoked
        const xcontext there = maker;
        std::vector<hvalue> arguments;
        for (int i = 0; i < count; ++i) arguments.push_back(hand_over(c, there, given[i]));
        return ask(c, there, [&] { return there.call(*function, JS_UNDEFINED, arguments); }).release();
    });
}

JSValue do_nothing(JSContext*, JSValueConst, int, JSValueConst*) { return JS_UNDEFINED; }

// Called there, with the function that settles a promise of the asking page, and with another one of that page: the
// first doesn't know where it was made.
JSValue settle_outside(JSContext* there, JSValueConst, int count, JSValueConst* given, int is_error, JSValue* data) {
    return guarded(there, [&] {
        const xcontext to = script_realm_of(there, data[1]);
        const JSValueConst result = count ? given[0] : JS_UNDEFINED;
        to.call(data[0], JS_UNDEFINED, {is_error ? bring_error(to, there, result) : bring_back(to, there, result)});
        return JS_UNDEFINED;
    });
}

hvalue follow_promise(const xcontext& to, const xcontext& there, JSValueConst promise) {
    JSValue settle[2];
    hvalue own(JS_NewPromiseCapability(to, settle));
    if (JS_IsException(own.get())) throw exec_exception();
    const hvalue done(settle[0]), failed(settle[1]), of_page(JS_NewCFunction(to, do_nothing, "", 0));
    auto settle_by = [&](const hvalue& function, bool is_error) {
        JSValueConst data[] = {function.get(), of_page.get()};
        return hvalue(JS_NewCFunctionData(there, settle_outside, 1, is_error, 2, data));
    };
    there.call(there.get(promise, "then").get(), promise, {settle_by(done, false), settle_by(failed, true)});
    return own;
}

hvalue bring_back(const xcontext& to, const xcontext& from, JSValueConst found) {
    if (!JS_IsObject(found)) return JS_IsSymbol(found) ? hvalue(JS_UNDEFINED) : hvalue::hold(found);
    if (html::node* n = find_native<html::node>(native_in(found))) return hvalue(wrap_node(to, n));
    if (int(JS_PromiseState(from, found)) >= 0) return follow_promise(to, from, found);
    if (!JS_IsFunction(from, found)) return hvalue(value_to_js(to, tool::plain_copy(js_to_value(from, found))));
    JSValueConst called = found;
    hvalue function(JS_NewCFunctionData(to, call_there, 0, 0, 1, &called));
    note(to, function.get(), symbol::inner, hvalue::hold(found));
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

JSValue get_property(JSContext* c, JSValueConst object, JSAtom name, JSValueConst) {
    return guarded(c, [&]() -> JSValue {
        const tool::handle<context> there = page_of(object);
        if (!there) return JS_UNDEFINED;
        return ask(c, *there, [&] { return there->get(hvalue(JS_GetGlobalObject(*there)).get(), name); }).release();
    });
}

int set_property(JSContext* c, JSValueConst object, JSAtom name, JSValueConst value, JSValueConst, int) {
    const JSValue done = guarded(c, [&] {
        const tool::handle<context> there = page_of(object);
        if (!there) return JS_UNDEFINED;
        hvalue copy = hand_over(c, *there, value);
        ask(c, *there, [&] {
            const hvalue globals(JS_GetGlobalObject(*there));
            if (JS_SetProperty(*there, globals.get(), name, copy.release()) < 0) throw exec_exception();
            return hvalue();
        });
        return JS_UNDEFINED;
    });
    return JS_IsException(done) ? -1 : 1;
}

int has_property(JSContext*, JSValueConst object, JSAtom name) {
    const tool::handle<context> there = page_of(object);
    return there && JS_HasProperty(*there, hvalue(JS_GetGlobalObject(*there)).get(), name) > 0;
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

hvalue globals_from_outside(const xcontext& asking, html::document& page) {
    declare(asking, outside_globals_class);
    return hvalue(wrap(asking, outside_globals{&page}));
}

}  // namespace qjs
