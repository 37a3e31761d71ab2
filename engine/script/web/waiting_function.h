// Functions of scripts that are to be called when something from outside arrives.
#pragma once

#include "dom/document.h"
#include "script/document_context.h"
#include "script/value_conversion.h"

namespace qjs {

// May outlive its page, which then hears nothing.
class waiting_function {
public:
    waiting_function(const xcontext& c, JSValueConst function)
        : page_(c.document()), function_(js_to_value(c, function)) {}

    // The arguments are made by make(const xcontext&), if somebody is there to get them. What the script throws is
    // reported.
    template <class Make>
    void call(Make&& make) const {
        const tool::handle<html::document> page = page_.lock();
        context* c = page ? context::existing(*page) : nullptr;
        if (!c || c->is_closed()) return;
        reported(*c, [&] {
            const hvalue function(value_to_js(*c, function_));
            const std::vector<hvalue> arguments = make(*c);
            if (JS_IsFunction(*c, function.get())) c->call(function.get(), JS_UNDEFINED, arguments);
        });
    }

private:
    tool::weak_handle<html::document> page_;
    tool::value function_;  // the page lets go of it when it closes
};

}  // namespace qjs
