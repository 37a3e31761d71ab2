/*
 * Keeps the resolve and reject functions of a script promise, and an object that must live as
 * long, until native code settles it. start comes first; without it, or once the page has closed,
 * settling does nothing. The first resolve or reject takes the functions away and posts the call
 * to the page, so later ones have no effect.
 */
#include "script/pending_promise.h"

#include "script/document_context.h"

namespace qjs {

namespace {

// Indexes into the list that start fills, so both must keep the same order.
enum held { resolve_function, reject_function, kept_object };

struct new_promise {
    hvalue promise, resolve, reject;

    explicit new_promise(const xcontext& c) {
        JSValue functions[2];
        promise = hvalue(JS_NewPromiseCapability(c, functions));
        // The two functions are unset when this fails, so they may be read only afterwards.
        if (JS_IsException(promise.get())) throw exec_exception();
        resolve = hvalue(functions[0]);
        reject = hvalue(functions[1]);
    }
};

}  // namespace

hvalue pending_promise::start(const xcontext& c, JSValueConst keeps) {
    const new_promise made(c);
    waiting_ = new values_of_page(c, {made.resolve, made.reject, hvalue::hold(keeps)});
    return made.promise;
}

void pending_promise::resolve(answer make) { settle(std::move(make), resolve_function); }
void pending_promise::reject(answer make) { settle(std::move(make), reject_function); }

void pending_promise::settle(answer make, int function) {
    if (!is_waiting()) return;
    context& page = *waiting_->page();
    // Emptied at once and not when the task runs: a second resolve in between already finds nobody
    // waiting.
    page.post([waiting = std::exchange(waiting_, nullptr), make = std::move(make), function] {
        // The page may have closed since the task was posted.
        if (!waiting->page()) return;
        const context& c = *waiting->page();
        const hvalue tell = (*waiting)[function],
                     object = (*waiting)[kept_object];  // held until `make` is done, which may take the answer from it
        // `tell` and `object` have references of their own, so the list can go before any script
        // runs.
        waiting->let_go();
        // `make` runs inside too: if it throws, that is reported and the promise stays unsettled.
        reported(c, [&] { c.call(tell.get(), JS_UNDEFINED, {make ? make(c) : hvalue(JS_UNDEFINED)}); });
    });
}

hvalue settled_promise(const xcontext& c, hvalue answer) {
    const new_promise made(c);
    JSValue argument = answer.get();
    hvalue(JS_Call(c, made.resolve.get(), JS_UNDEFINED, 1, &argument));
    return made.promise;
}

}  // namespace qjs
