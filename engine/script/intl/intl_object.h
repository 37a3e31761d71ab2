// Intl: numbers, money, dates and the order of texts, as the user's country has them.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const script_class number_format_class, date_time_format_class, collator_class;

// A method that keeps its object when it is passed on: names.sort(collator.compare). Reading it makes a function.
template <auto Function, class Rule = native_self>
hvalue bound_method(call& c) {
    constexpr auto run = [](JSContext* context, JSValueConst, int count, JSValueConst* arguments, int number,
                            JSValue* object) {
        return wrapping::method<Rule, Function>(context, *object, count, arguments, number);
    };
    hvalue made(JS_NewCFunctionData(c.context, run, 1, 0, 1, &c.self));
    if (JS_IsException(made.get())) throw exec_exception();
    return made;
}

// The object itself, and the methods of numbers and dates that write for people.
void declare_intl(JSContext*);

}  // namespace qjs
