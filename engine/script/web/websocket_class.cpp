// new WebSocket("ws://server/"): messages both ways, as they come.
#include "script/web/websocket_class.h"

#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "net/websocket_connection.h"
#include "script/document_context.h"
#include "script/events/event_proxy.h"
#include "script/events/listeners.h"
#include "script/value_conversion.h"
#include "view/direct_loading.h"
#include "view/events/event_table.h"
#include "view/page_rights.h"
#include "view/request_rights.h"
#include "view/strangers_work.h"
#include "view/view.h"

namespace qjs {

namespace {

// The order counts: send and close test state > open to find a socket that is closing or closed.
enum : int { connecting = 0, open = 1, closing = 2, closed = 3 };  // readyState

// What the script's object holds. While the connection lives, so does the object.
class websocket final : public tool::resource_x<websocket>, public tool::weakable {
public:
    explicit websocket(const xcontext& c) : page_(c.document()) {}
    void connect(const tool::string& server);
    // The script's object holds this socket and self_ holds the object, a ring that keeps both
    // alive while messages may come. tell() opens it after the close event.
    void keep(tool::value self) { self_ = std::move(self); }
    html::document* page() const { return page_.get(); }

    // From the connection, with the view's next update: a handler may run a loop of its own.
    void tell_later(const char16_t* event, tool::value data);

    // Holds script functions, which mark() has to show to the garbage collector.
    listener_list listeners;
    int state = connecting;
    int closing_code = html::websocket_connection::no_reason;  // of a page that closes it
    tool::ustring closing_reason;
    // The connection points back only weakly, so the two don't keep each other alive.
    tool::handle<html::websocket_connection> line;

private:
    void tell(const char16_t* event, const tool::value& data);
    void add_reason(const xcontext&, JSValueConst event) const;

    tool::weak_handle<html::document> page_;
    tool::value self_;
};

// The network's side of a socket. Its callbacks become an event name and a value for the owner,
// and are dropped once the owner is gone.
class connection final : public tool::resource_x<connection, html::websocket_connection> {
public:
    connection(tool::async::dispatch* d, websocket& owner) : resource_x(d), owner_(&owner) {}

    // Begun in connect() before the connection is opened, and ended in on_closed().
    html::open_line open_line;

private:
    void on_opened() override { tell(u"open"); }
    void on_text(const tool::ustring& text) override { tell(u"message", text); }
    void on_binary(tool::bytes content) override { tell(u"message", tool::value::make_bytes(content)); }
    // What a server says that doesn't agree is nothing for strangers: it may be one of the user's own network.
    void on_failure(const tool::string& message) override {
        const tool::handle<websocket> owner = owner_.lock();
        // A trusted page gets the full message, and so does a stranger once the connection is
        // open, for then the server has agreed. Before that a stranger hears the same words
        // whatever went wrong.
        const bool may_know = is_open() || !owner || is_trusted(owner->page());
        tell(u"error", may_know ? tool::value::make_utf8(message) : tool::value(u"the connection failed"));
    }
    bool has_room(size_t bytes) const override {
        const tool::handle<websocket> owner = owner_.lock();
        // The tests stop at the first that holds, so take() counts bytes for strangers only.
        // send() draws on the same store.
        return !owner || is_trusted(owner->page()) || html::strangers_work::take(bytes);
    }
    void on_closed() override {
        open_line.end();
        const tool::handle<websocket> owner = owner_.lock();
        // If the script closed the socket and the connection ended without a code of its own, the
        // owner keeps what it has, no_reason at first. In other cases the connection's code and
        // reason are taken over.
        if (owner && (owner->state != closing || closing_code() != no_last_words)) {
            owner->closing_code = closing_code();
            owner->closing_reason = closing_reason();
        }
        // Comes after the code and reason are stored, because tell() reads them for the event it
        // passes to handlers.
        tell(u"close");
    }
    void tell(const char16_t* event, tool::value data = {}) {
        if (const tool::handle<websocket> owner = owner_.lock()) owner->tell_later(event, std::move(data));
    }

    tool::weak_handle<websocket> owner_;
};

// Needs a page with a view, which construct_websocket makes sure of before it makes the socket.
void websocket::connect(const tool::string& server) {
    const tool::handle<html::document> page = page_.lock();
    const tool::handle<html::view> v = page->view();
    const tool::handle<connection> fresh = new connection(page->dispatch(), *this);
    // line has the type of the base class, so fresh is kept as well to reach open_line.
    line = fresh;
    // The right to load is asked first; open_line isn't begun for a server that is refused.
    if (may_load_directly(*v, *page, server, html::request::data_type::data) &&
        fresh->open_line.begin(!is_trusted(page.get()))) {
        // A trusted page passes an empty origin, a stranger the name of its own.
        line->open(tool::url(server), is_trusted(page.get()) ? tool::string() : origin_name(*page));
        return;
    }
    // A refusal looks to the script like a connection that failed: error, then close. Both are
    // posted, so the constructor returns first and the script can still set its handlers. In the
    // meantime send() gives false.
    state = closing;
    closing_code = html::websocket_connection::no_last_words;
    tell_later(u"error", tool::value(u"the request was refused"));
    tell_later(u"close", {});
}

// Without a page or a view the event is dropped. Only the pointer to the name is kept until the
// post runs, so event has to be a string that lasts, such as a literal.
void websocket::tell_later(const char16_t* event, tool::value data) {
    html::view* v = page_.get() ? page_.get()->view() : nullptr;
    // Nobody but the script's object holds it: its listeners end with that.
    if (v)
        v->post([it = tool::weak_handle<websocket>(this), event, data] {
            if (it.get()) it.get()->tell(event, data);
        });
}

void websocket::tell(const char16_t* name, const tool::value& data) {
    const tool::handle<html::document> page = page_.lock();
    const tool::handle<context> c = page ? context::existing(*page) : nullptr;
    // Handlers may drop the last other handle to this socket, and so may the clearing of self_ at
    // the end. Locals go in reverse order, so keep has to be declared after page and c.
    const tool::handle<websocket> keep(this);  // let go of before the page's scripts may end
    const tool::wchars event = name;
    // Changed before handlers run, so that they read the new readyState, and also when no script
    // is left to hear. "message" and "error" leave it as it is.
    state = event == tool::wchars(u"open") ? open : event == tool::wchars(u"close") ? closed : state;
    if (!c || c->is_closed()) return;

    // Some of these names belong to events of elements, too.
    const html::event_name* known = html::find_event_name(event);
    // A name that the table doesn't know gets the code named; custom_name carries the name in both
    // cases.
    html::event_behavior what(nullptr, nullptr, known ? known->code : int(html::behavior_code::named));
    what.custom_name = event;
    what.data = data;
    html::event_proxy::offer offer(what);
    // Holds the script's object until the last handler has returned.
    const hvalue self(value_to_js(*c, self_));
    // Calls one handler and reports what it throws, so one that fails doesn't stop the others.
    // Gives false once a handler has closed the page, which ends the round.
    const auto call = [&](JSValueConst handler) {
        reported(*c, [&] {
            const hvalue passed(wrap(*c, offer.proxy()));
            if (state == closed) add_reason(*c, passed.get());
            // A function gets the socket as its this. Any other handler is an object whose
            // handleEvent is called, with that object as this.
            if (JS_IsFunction(*c, handler))
                c->call(handler, self.get(), {passed});
            else
                c->call(c->get(handler, name::handleEvent).get(), handler, {passed});
        });
        return !c->is_closed();
    };
    listeners.ask_newest_first([&](listener& l) {
        tool::handle<html::element> none;
        if (!l.events.matches(what, nullptr, none)) return true;
        // The handler is copied because remove() may end l. A listener for one time is removed
        // before its call, so whatever the handler sets off can't reach it again.
        const hvalue handler = l.handler;
        if (l.once) listeners.remove(l);
        return call(handler.get());
    });
    if (c->is_closed()) return;
    // The property, such as "onmessage", is read at each event and after the listeners, so a
    // script may replace it at any time, even from a listener of the same event.
    const tool::string property = "on" + tool::utf8::from_wchars(event);
    const hvalue handler(JS_GetPropertyStr(*c, self.get(), property.c_str()));
    if (JS_IsFunction(*c, handler.get())) call(handler.get());
    // Nothing comes after close, so the ring between the object and this socket is opened and both
    // can go.
    if (state == closed) self_ = {};
}

void websocket::add_reason(const xcontext& c, JSValueConst event) const {
    JS_DefinePropertyValueStr(c, event, "code", JS_NewInt32(c, closing_code), JS_PROP_C_W_E);
    JS_DefinePropertyValueStr(c, event, "reason", make_string(c, closing_reason), JS_PROP_C_W_E);
}

// ---- Members

int ready_state(websocket& w) { return w.state; }
int64_t buffered_amount(websocket& w) { return w.line ? int64_t(w.line->waiting_bytes()) : 0; }

// Gives false, and doesn't throw, for a socket that is closing or closed and for data that is
// neither text nor bytes. While connecting, a frame is handed to line just as when open.
bool send(const xcontext& c, websocket& w, JSValueConst data) {
    using frame = html::websocket_connection;
    if (w.state > open) return false;
    // Throws before anything is handed over if a stranger's share is used up; trusted pages aren't
    // counted.
    const auto check_room = [&](size_t bytes) {
        const bool is_strangers = !is_trusted(w.page());
        if (is_strangers && !html::strangers_work::take(bytes))
            throw om::range_error("there is no room for the message");
    };
    if (JS_IsString(data)) {
        const tool::string text = tool::valid_utf8(to_string(c, data));  // or the server ends the connection
        // Counts bytes, not characters, and of the text as it will be sent: "é" takes two.
        check_room(size_t(text.length()));
        return w.line->send_frame(frame::text, tool::bytes_of(text));
    }
    ScriptBytes content;
    if (!script_bytes_of(data, &content)) return false;
    check_room(content.length);
    return w.line->send_frame(frame::binary, {content.data, content.length});
}

// Does nothing the second time. closed comes later, with the close event.
void close(websocket& w) {
    if (w.state > open) return;
    // Set before the line is closed, because on_closed() looks at it to tell whether the script
    // asked for the end.
    w.state = closing;
    w.line->close();
}

same_object listen(call& c, websocket& w, tool::ustring names, JSValueConst handler, bool once) {
    if (!is_event_handler(c.context, handler)) throw om::type_error("function expected");
    w.listeners.add(names, {}, handler, {.once = once});
    return {};
}
same_object on(call& c, websocket& w, tool::ustring names, JSValueConst handler) {
    return listen(c, w, names, handler, false);
}
same_object once(call& c, websocket& w, tool::ustring names, JSValueConst handler) {
    return listen(c, w, names, handler, true);
}
same_object add_listener(call& c, websocket& w, tool::ustring names, JSValueConst handler, JSValueConst options) {
    if (!is_event_handler(c.context, handler)) throw om::type_error("function expected");
    w.listeners.add(names, {}, handler, read_listener_options(c, options));
    return {};
}
// A handler is removed by itself, under whatever names it was added; anything else is turned into
// text and taken as a name.
same_object off(const xcontext& c, websocket& w, JSValueConst what) {
    is_event_handler(c, what) ? w.listeners.remove_handler(what) : w.listeners.remove_name(to_wstring(c, what));
    return {};
}
same_object remove_listener(websocket& w, tool::ustring names, JSValueConst handler) {
    w.listeners.remove(names, handler, false);
    return {};
}

constinit const auto websocket_members = members<self_or<"WebSocket was deleted">>(
    tag("WebSocket"), getter<ready_state>("readyState"), getter<buffered_amount>("bufferedAmount"),
    method<send>("send", 1), method<close>("close", 2), method<on>("on", 2), method<once>("once", 2),
    method<off>("off", 1), method<add_listener>("addEventListener", 2),
    method<remove_listener>("removeEventListener", 2), constant("CONNECTING", connecting), constant("OPEN", open),
    constant("CLOSING", closing), constant("CLOSED", closed));

// The same four numbers for the class itself, so that WebSocket.OPEN works as well as socket.OPEN.
constinit const auto websocket_states = functions(constant("CONNECTING", connecting), constant("OPEN", open),
                                                  constant("CLOSING", closing), constant("CLOSED", closed));

// Shows the collector the handlers held here. A handler often refers to its own socket, and a ring
// of that kind can be freed only if its links are known.
void mark(JSRuntime* engine, JSValueConst object, JS_MarkFunc* mark) {
    if (const websocket* w = held_alone<websocket>(object)) w->listeners.mark(engine, mark);
}

// Leaves a SyntaxError pending in the engine; exec_exception then carries it out through
// guarded().
[[noreturn]] void refuse(const xcontext& c, const char* message) {
    JS_ThrowSyntaxError(c, "%s", message);
    throw exec_exception();
}

JSValue construct_websocket(JSContext* context, JSValueConst new_target, int count, JSValueConst* arguments,
                            int class_id) {
    return guarded(context, [&]() -> JSValue {
        const xcontext c(context);
        // A first argument that is missing or no text becomes an empty address, which has no host
        // and is refused below.
        const tool::string address = count && JS_IsString(arguments[0]) ? to_string(c, arguments[0]) : tool::string();
        const tool::url server(address);
        if (server.host.is_empty()) refuse(c, "URL expected");
        if (server.scheme != "ws" && server.scheme != "wss") refuse(c, "ws:// or wss:// URL schema is expected");
        if (!c.view()) throw om::type_error("the page is closed");
        const tool::handle<websocket> made = new websocket(c);
        hvalue object(construct(context, new_target, class_id, stored_form(made)));
        // keep() has to come before connect(): the events that connect() sets off find the
        // script's handlers through self_. Nothing is connected if making the object fails.
        made->keep(js_to_value(context, object.get()));
        made->connect(address);
        return object.release();
    });
}

}  // namespace

constinit const script_class websocket_class{.name = "WebSocket",
                                             .holds = holds<websocket>,
                                             .constructor = {construct_websocket},
                                             .members = websocket_members,
                                             .statics = websocket_states,
                                             .mark = mark};

}  // namespace qjs
