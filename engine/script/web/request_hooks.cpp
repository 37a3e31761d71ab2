// "onrequest" and "onrequestresponse" of elements and windows: scripts answer requests, or look at what has come.
#include "script/debugger/debug_module.h"
#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/script_view.h"
#include "script/web/request_class.h"
#include "view/request_rights.h"

namespace qjs {

namespace {

// Pages that have run no script so far have nothing to say.
template <class Make>
void call_hook(html::view& v, html::element* e, const html::request& r, std::initializer_list<name> names,
               Make&& make) {
    // An element speaks for its own document, which need not be the root of the view; without an
    // element the root is asked.
    html::document* page = e ? e->get_document() : v.root();
    if (!page || !html::may_hear_of(*page, r)) return;
    context* c = context::existing(*page);
    // An element that has no script object yet is passed over, and none is made for it just to
    // look for a handler.
    if (!c || c->is_closed() || (e && !keeper_of(*c).object_of(*e))) return;
    reported(*c, [&] {
        const hvalue object(e ? wrap_node(*c, e) : JS_GetGlobalObject(*c));
        // The first name that holds a function ends the search, so an object with both spellings
        // is called once. make runs only then: where nobody listens, nothing is wrapped.
        for (const name hook : names) {
            const hvalue function = c->get(object.get(), hook);
            if (JS_IsFunction(*c, function.get())) return void(c->call(function.get(), object.get(), {make(*c)}));
        }
    });
}

}  // namespace

void xview::offer_request_to_script(html::element* e, html::request& r) {
    call_hook(*this, e, r, {name::onrequest, name::onRequest},
              [&](JSContext* c) { return hvalue(wrap(c, tool::handle<html::request>(&r))); });
}

void xview::offer_response_to_script(html::element* e, html::request& r) {
    call_hook(*this, e, r, {name::onrequestresponse, name::onRequestResponse},
              [&](JSContext* c) { return hvalue(wrap(c, response{&r})); });
    // Only the call without an element goes on to the debugger, so a request that is offered to an
    // element and to the window is told once. The context is that of the initiator's document, not
    // of the view's root.
    if (e || !r.initiator.get()) return;
    const html::document* page = r.initiator.get()->get_document();
    context* c = page ? context::existing(*page) : nullptr;
    if (c) tell_debugger(*c, r);
}

}  // namespace qjs
