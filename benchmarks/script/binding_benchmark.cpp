// What a member of a class table costs a script, beside the same getter written by hand for the engine.
#include "script/binding/class_table.h"
#include "script/script_runtime.h"

#include <benchmark/benchmark.h>

namespace {

using namespace qjs;

// Puts two getters for the same number on one script class and times 10,000 reads of each. One
// comes from the table of members, the other is added to the prototype by hand. Both runs use the
// same function and differ only in the property name that the script reads.
struct counter : tool::resource {
    int count = 5;
};
tool::handle<counter> make_counter() { return new counter; }
int count(counter& c) { return c.count; }

constinit const auto rows = members(getter<count>("count"));
constinit const script_class counter_class{
    .name = "Counter", .holds = holds<counter>, .constructor = made_by<make_counter>, .members = rows};

JSValue count_by_hand(JSContext* context, JSValueConst self) {
    // For an object of another class the engine returns null and has already thrown a TypeError,
    // so the getter only has to report the exception.
    auto* c = static_cast<counter*>(JS_GetOpaque2(context, self, counter_class.id));
    return c ? JS_NewInt32(context, c->count) : JS_EXCEPTION;
}

void ReadGetter(benchmark::State& state, const char* name) {
    JSContext* context = JS_NewContext(runtime::current().engine());
    // Has to come first: the prototype fetched below and the script's "new Counter" both need the
    // class in this context.
    declare(context, counter_class);
    hvalue prototype(JS_GetClassProto(context, counter_class.id));
    JSCFunctionType by_hand{.getter = count_by_hand};
    JSAtom atom = JS_NewAtom(context, "byHand");
    JS_DefinePropertyGetSet(context, prototype.get(), atom,
                            JS_NewCFunction2(context, by_hand.generic, "byHand", 0, JS_CFUNC_getter, 0), JS_UNDEFINED,
                            JS_PROP_CONFIGURABLE);
    // The engine takes over the function value but not the atom, which is therefore freed here.
    JS_FreeAtom(context, atom);
    const std::string text =
        std::string("(c => { let n = 0; for (let i = 0; i < 10000; i++) n += c.") + name + "; return n })(new Counter)";
    for (auto _ : state) hvalue(script_eval(context, text.c_str(), text.size(), "benchmark", JS_EVAL_TYPE_GLOBAL, 1));
    state.SetItemsProcessed(state.iterations() * 10000);
    // Gives the reference back while the context still exists. The destructor would run only after
    // JS_FreeContext.
    prototype = {};
    JS_FreeContext(context);
}
BENCHMARK_CAPTURE(ReadGetter, by_hand, "byHand");
BENCHMARK_CAPTURE(ReadGetter, bound, "count");

}  // namespace
