/*
 * Gives scripts the Request and Response objects, tables of getters and methods over one
 * html::request: a response holds no more than a handle to the request that got it. make_request
 * builds such a request from an address, or takes an existing one, and applies the options.
 * fulfill, reject and redirect let a script settle or move a request itself, and the getters of
 * Response read status, headers and data back from it. What a page without trust may do depends on
 * the marks is_offered, asked_by and is_for_one_server, which are looked at before the request is
 * changed.
 */
#include "script/web/request_class.h"

#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "script/document_context.h"
#include "script/object_properties.h"
#include "script/web/waiting_function.h"
#include "view/page_rights.h"

namespace qjs {

namespace {

using html::request, html::header_list;

// headers.get("content-type"), in capitals or not; null where there is none.
hvalue header(call& c, tool::string name) {
    hvalue found(JS_NULL);
    for_each_property(c.context, c.self, [&](JSAtom key, const hvalue& value) {
        // The search doesn't stop at a match: of names that differ only in capitals, such as
        // "ETag" and "etag", the one visited last is returned.
        if (atom_text(c.context, key).to_lower() == name.to_lower()) found = value;
    });
    return found;
}
constinit const auto header_functions = functions(method<header>("get", 1));

// Makes a new object at each read of "headers", so what a script changes in it doesn't reach the
// request.
hvalue header_object(const xcontext& c, const header_list& headers) {
    hvalue all(JS_NewObject(c));
    install(c, all.get(), header_functions);
    // JS_DefinePropertyValueStr takes over the string it is given, so nothing is left to free.
    // Should a name come twice, the later value replaces the earlier.
    for (const header_list::item& one : headers)
        JS_DefinePropertyValueStr(c, all.get(), one.name.c_str(), make_string_utf8(c, one.value), JS_PROP_C_W_E);
    return all;
}

// ---- Requests

tool::string request_tag(request& r) { return "Request(" + r.url + ")"; }
// Scripts see the opposite of what is stored: cache = false sets bypass_caches.
bool uses_caches(request& r) { return !r.bypass_caches; }
void set_uses_caches(request& r, bool on) { r.bypass_caches = !on; }

struct type_names {
    const char *context, *destination;
};
// Indexed by int(r.type), so the rows must stand in the order of request::data_type, and a new
// type needs its row at the same place.
constexpr type_names names[] = {{"html", "document"}, {"image", "image"}, {"style", "style"}, {"cursor", "image"},
                                {"script", "script"}, {"data", ""},       {"font", "font"},   {"media", "video"}};
const char* context_name(request& r) { return names[int(r.type)].context; }
const char* destination(request& r) { return names[int(r.type)].destination; }

hvalue request_headers(const xcontext& c, request& r) { return header_object(c, r.request_headers); }
tool::string method_name(request& r) { return r.method; }
tool::string request_url(request& r) { return r.url; }

same_object abort(request& r) { return r.abort(), same_object(); }

// Gives false and keeps nothing if the argument is no function.
bool report_progress(const xcontext& c, request& r, hvalue function) {
    if (!JS_IsFunction(c, function.get())) return false;
    // The waiting_function is held by value in the callback, so the request may go on reporting
    // after the page is gone; the call then does nothing.
    r.add_progress_callback([told = waiting_function(c, function.get())](request&, int64_t loaded, int64_t expected) {
        told.call(
            [&](const xcontext&) { return std::vector{hvalue(make_number(loaded)), hvalue(make_number(expected))}; });
    });
    return true;
}

// ---- Answers that scripts give themselves

constexpr const char* disabled = "operation disabled";

// What a stranger answers is its own, whatever server it was asked for, and no archive for other pages.
same_object fulfill(const xcontext& c, request& r, tool::string data, tool::string mime_type,
                    std::optional<int> status) {
    if (!c.page().is_trusted() && !r.is_offered) throw om::type_error(disabled);
    // Joined with |= so that the mark, once set, stays even if a trusted page answers the same
    // request later.
    r.is_markup_given |= !c.page().is_trusted();
    // What has already arrived is dropped first, or the script's data would be added to its end.
    // succeeded() comes last, when data and type are in place.
    r.data.clear();
    r.append_data(tool::bytes_of(data));
    r.mime_type = mime_type;
    r.succeeded(status.value_or(200));
    return {};
}

// Without a status the request fails with 403, a number that is_aborted doesn't take for an abort,
// as it does 0.
same_object reject(request& r, std::optional<int> status) { return r.failed(status.value_or(403)), same_object(); }

// Strangers lead a request elsewhere before anybody has asked whether they may have what it is for.
same_object redirect(const xcontext& c, request& r, tool::string url) {
    constexpr int most = 5;
    const bool is_strangers = !c.page().is_trusted();
    if (is_strangers && (!r.is_offered || r.is_for_one_server)) throw om::type_error(disabled);
    // The count rises before it is compared: from 4 to 5 passes, from 5 to 6 throws.
    if (++r.redirect_count > most) throw om::type_error("too many redirections");
    // A relative address is resolved against the page that runs the script; where there is no
    // document it is used as written.
    r.content_url = c.document() ? c.document()->resolve_url(url) : url;
    // For a stranger's redirection url itself moves too. For a trusted page url keeps the address
    // asked for, and only content_url, which served_url prefers, tells the new one.
    if (is_strangers) r.url = r.content_url;
    return {};
}

constinit const auto request_members = members<self_or<"Request was deleted">>(
    getter<request_tag>(symbol_tag), accessor<uses_caches, set_uses_caches>("cache"), getter<context_name>("context"),
    getter<destination>("destination"), getter<request_headers>("headers"), getter<method_name>("method"),
    getter<request_url>("url"), method<abort>("abort", 0), method<report_progress>("progress", 1),
    method<fulfill>("fulfill", 3), method<reject>("reject", 1), method<redirect>("redirect", 1));

tool::handle<request> construct_request(call& c, JSValueConst input, JSValueConst options) {
    return make_request(c, input, options);
}

// ---- Responses

tool::string served_url(const request& r) { return r.content_url.is_empty() ? r.url : r.content_url; }

tool::string response_url(const response& r) { return r.of->get_final_url(); }
tool::string response_tag(const response& r) { return "Response(" + response_url(r) + ")"; }
tool::handle<request> request_of(const response& r) { return r.of; }
hvalue response_headers(const xcontext& c, const response& r) { return header_object(c, r.of->response_headers); }
bool is_ok(const response& r) { return r.of->get_progress() == request::progress::succeeded; }
// Needs both: no success and no status. A request that failed with status 404 is therefore neither
// ok nor aborted.
bool is_aborted(const response& r) { return !is_ok(r) && !r.of->status; }
bool is_redirected(const response& r) { return r.of->redirect_count; }
int status(const response& r) { return r.of->status; }
tool::string mime_type(const response& r) { return r.of->mime_type; }

tool::bytes array_buffer(const response& r) { return r.of->data_bytes(); }
std::optional<int> nothing(const response&) { return {}; }

// With no encoding known the bytes are passed on as they are; otherwise they are decoded to wide
// characters and written again as UTF-8.
tool::string response_text(const response& r) {
    const tool::bytes data = r.of->data_bytes();
    if (r.of->encoding.is_empty()) return {reinterpret_cast<const char*>(data.data()), data.size()};
    return tool::utf8::from_wchars(tool::decode_text(data, r.of->encoding));
}
hvalue response_json(const xcontext& c, const response& r) {
    const tool::string text = response_text(r);
    // QuickJS wants a zero after the last byte of the text, which c_str() supplies. The address is
    // the file name that a syntax error will show.
    hvalue parsed(JS_ParseJSON(c, text.c_str(), size_t(text.length()), served_url(*r.of).c_str()));
    // The parser has left its error pending in the context; exec_exception passes on that one
    // instead of making another.
    if (JS_IsException(parsed.get())) throw exec_exception();
    return parsed;
}

constinit const auto response_members = members<self_or<"Response was deleted">>(
    getter<response_tag>(symbol_tag), getter<request_of>("request"), getter<response_headers>("headers"),
    getter<response_url>("url"), getter<is_ok>("ok"), getter<is_aborted>("aborted"),
    getter<is_redirected>("redirected"), getter<status>("status"), getter<mime_type>("mimeType"),
    method<array_buffer>("arrayBuffer", 0), method<nothing>("blob", 0), method<nothing>("formData", 0),
    method<response_json>("json", 0), method<response_text>("text", 0));

}  // namespace

constinit const script_class request_class{.name = "Request",
                                           .holds = holds<html::request>,
                                           .constructor = made_by<construct_request>,
                                           .members = request_members};
// Has no constructor, unlike Request: a response is made only around a request that exists.
constinit const script_class response_class{.name = "Response", .holds = holds<response>, .members = response_members};

// ---- Making one

namespace {

// Changes a to z and nothing else, whatever the locale: "post" becomes "POST", and the bytes of
// other UTF-8 characters stay as they are.
tool::string upper(const tool::string& text) {
    tool::string out;
    for (char c : text) out += c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
    return out;
}

}  // namespace

// The options are written straight into the request, one after another: method, headers, cache,
// body. If a later one throws, a Request that was passed in keeps what the earlier ones changed.
tool::handle<request> make_request(call& c, JSValueConst input, JSValueConst options) {
    tool::handle<request> r;
    if (JS_IsString(input)) {
        const tool::string address = to_string(c.context, input);
        const html::document* page = c.context.document();
        r = new request(page ? page->resolve_url(address) : address, request::data_type::data);
    } else {
        r = find_native<request>(native_in(input));
        if (!r) throw om::type_error("wrong input");
        // Servers have agreed to what it was when it was sent.
        if (r->asked_by && !c.context.page().is_trusted()) throw om::type_error("the request was sent already");
    }
    // Anything but an object, undefined included, means no options, and a Request passed in comes
    // back unchanged.
    if (!JS_IsObject(options)) return r;
    // Reading an option may run a getter of the script. What that throws goes on to the caller,
    // and isn't taken for an option that is missing.
    const auto given = [&](const char* key) {
        hvalue value(JS_GetPropertyStr(c.context, options, key));
        if (JS_IsException(value.get())) throw exec_exception();
        return value;
    };
    if (const hvalue method = given("method"); method.is_defined())
        r->method = upper(to_string(c.context, method.get()));
    // Given headers replace the whole list, so an empty object clears it; without "headers" the
    // old list stays.
    if (const hvalue headers = given("headers"); JS_IsObject(headers.get())) {
        r->request_headers.clear();
        for_each_property(c.context, headers.get(), [&](JSAtom name, const hvalue& value) {
            r->request_headers.set(atom_text(c.context, name), to_string(c.context, value.get()));
        });
    }
    // Can only turn the bypass on: "default" leaves a Request that already avoids the caches as it
    // was.
    if (const hvalue cache = given("cache"); JS_IsString(cache.get())) {
        const tool::string text = to_string(c.context, cache.get());
        r->bypass_caches |= text == "no-cache" || text == "reload";
    }
    // Without a "body" this passes undefined. The temporary value lives until the call returns, so
    // the body needs no variable of its own.
    set_script_body(c.context, *r, given("body").get());
    return r;
}

}  // namespace qjs
