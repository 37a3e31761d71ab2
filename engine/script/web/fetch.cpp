// fetch("/save", {method: "POST", body: {name: "Zoë"}})
#include "script/web/fetch.h"

#include "foundation/stream_connection.h"
#include "foundation/text_format.h"
#include "script/pending_promise.h"
#include "script/web/request_class.h"
#include "view/request_rights.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::request;

// Servers say what is wrong by a status below 600; anything else went wrong on the way. So did what has the status of a
// failed connection, unless a server has sent it.
bool was_answered(const request& r) {
    // Headers show that a server has spoken, even if the status equals that of a failed
    // connection. A 404 thus counts as answered and resolves the promise, as scripts expect of
    // fetch.
    const bool has_headers = r.response_headers.begin() != r.response_headers.end();
    if (r.status == tool::async::pipe_connection::connecting_failed && !has_headers) return false;
    return r.get_progress() == request::progress::succeeded || (r.status >= 100 && r.status <= 599);
}

hvalue failure(const xcontext& c, const tool::handle<request>& r) {
    hvalue error(JS_NewError(c));
    const auto set = [&](const char* key, JSValue value) {
        // Takes over the value, so the strings and wrappers made for it need no release.
        JS_DefinePropertyValueStr(c, error.get(), key, value, JS_PROP_C_W_E);
    };
    set("message", r->status == request::withheld
                       ? make_string(c, u"this page may not read that, unless a server allows it")
                       : make_string_utf8(c, tool::format("Fetch failure, status %d", r->status)));
    set("status", JS_NewInt32(c, r->status));
    set("request", wrap(c, r));
    set("response", wrap(c, response{r}));
    return error;
}

JSValue fetch(call& c, JSValueConst input, JSValueConst options) {
    const xcontext& context = c.context;
    // Checked before make_request, so that another kind of value gets this message and no request
    // is made.
    if (!JS_IsString(input) && !find_native<request>(native_in(input))) throw om::type_error("url or request expected");
    const tool::handle<request> r = make_request(c, input, options);
    const tool::handle<html::view> v = context.view();
    if (!v) throw om::type_error("the page is closed");
    r->initiator = context.document();
    r->quiet = true;
    const hvalue sync(JS_IsObject(options) ? JS_GetPropertyStr(context, options, "sync") : JS_UNDEFINED);
    if (to_bool(context, sync.get())) {
        constexpr int timed_out = 408;
        r->set_consumed();
        v->issue_request(r, true);
        // Only a timeout without any data answers false. A 408 that came with a body, like other
        // failures of a synchronous request, still becomes a Response whose status the script can
        // read.
        const bool is_late =
            r->status == timed_out && r->get_progress() == request::progress::failed && r->data.is_empty();
        return is_late ? JS_FALSE : wrap(context, response{r});
    }

    pending_promise answered;
    hvalue promise = answered.start(context);
    // Added before the request is issued, so that an early end is not missed. The callback holds a
    // copy of the promise, as this function has returned by the time most answers come.
    r->add_callback([answered](request& done) mutable {
        // The functions below copy this handle, which keeps the request alive until they have made
        // their value.
        const tool::handle<request> r(&done);
        if (was_answered(done))
            answered.resolve([r](const xcontext& c) { return hvalue(wrap(c, response{r})); });
        else
            answered.reject([r](const xcontext& c) { return failure(c, r); });
        return true;
    });
    issue_with_consent(*v, r);
    return promise.release();
}

constinit const auto fetch_functions = functions(method<fetch>("fetch", 2));

}  // namespace

void declare_fetch(JSContext* c) {
    // Both classes come before the function, since fetch wraps its results in them.
    declare(c, request_class);
    declare(c, response_class);
    install(c, hvalue(JS_GetGlobalObject(c)).get(), fetch_functions);
}

}  // namespace qjs
