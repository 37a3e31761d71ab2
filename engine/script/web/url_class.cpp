// new URL("b.txt", "http://h/a/"), and the module "@url".
#include "foundation/mime_types.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/url.h"
#include "script/builtin_module.h"
#include "script/document_context.h"
#include "script/web/web_objects.h"

namespace qjs {

namespace {

using tool::string, tool::url;

// No text counts as an empty one, and an empty base as none; the text is then parsed by itself.
url make_url(std::optional<string> text, std::optional<string> base) {
    const string own = text.value_or("");
    if (!base || base->is_empty()) return url(own);
    url resolved(own);
    resolved.resolve(url(*base));
    return url(resolved.compose());
}

// ---- Its parts, as scripts see them

string with_port(const url& u) {
    // The port is added only where a default is known and differs: with a default of 80, port 8080
    // gives "h:8080" and port 80 gives "h". host and origin both rely on this.
    return u.default_port && u.port != u.default_port ? u.host + tool::format(":%d", u.port) : u.host;
}
string composed(const url& u) { return u.compose(); }
string host(const url& u) { return with_port(u); }
string host_name(const url& u) { return u.host; }
string href(const url& u) { return u.source; }
string protocol(const url& u) { return u.scheme.is_empty() ? string() : u.scheme + ":"; }
string origin(const url& u) {
    if (!u.host.is_empty() && u.port > 0) return u.scheme + "://" + with_port(u);
    return u.is_local_file() ? string("file://") : protocol(u);
}
string hash(const url& u) { return u.anchor.is_empty() ? string() : "#" + u.anchor; }
string search(const url& u) { return u.query.is_empty() ? string() : "?" + u.query; }
string path_name(const url& u) { return u.path; }
string password(const url& u) { return u.password; }
string user_name(const url& u) { return u.user; }
string file_name(const url& u) { return u.get_file_name(); }
// The root directory counts as no folder: "/" becomes "".
string folder(const url& u) {
    const string all = u.get_dir();
    return all == "/" ? string() : all;
}
string extension(const url& u) { return u.get_extension(); }
// A negative port is shown to scripts as 0.
int port(const url& u) { return std::max(0, u.port); }
string guess_mime_type(const url& u) { return tool::mime_type_of_extension(u.get_extension()); }

// "a=1&b": a later value of the same name counts.
hvalue search_params(const xcontext& c, const url& u) {
    hvalue all(JS_NewObject(c));
    tool::tokens<char> pairs(u.query, "&");
    for (tool::chars pair; pairs.next(pair);) {
        // chop takes the name off the front and leaves the value in pair. Unescaping waits until
        // the text is split, or an escaped "%26" or "%3D" would act as a separator. A pair without
        // a name, such as "=1", is left out.
        const string name = url::unescape(pair.chop('='));
        if (!name.is_empty())
            JS_DefinePropertyValueStr(c, all.get(), name.c_str(), make_string_utf8(c, url::unescape(pair)),
                                      JS_PROP_C_W_E);
    }
    return all;
}

// ---- Changes; the sign that separates a part may be there or not

string without(tool::chars text, char sign) { return text.is_empty() || text[0] != sign ? text : text.skip(1); }

// The scheme is stored without its colon, which protocol() puts back: "https:" and "https" both
// store "https".
void set_protocol(url& u, string text) {
    u.scheme = text.to_slice().ends_with(":") ? string(text.to_slice().sub(0, size_t(text.length()) - 1)) : text;
}
// One slash is taken off if it is there and one is put on, so "a/b" and "/a/b" both store "/a/b".
// An empty text stores an empty path, not "/".
void set_path_name(url& u, string text) { u.path = text.is_empty() ? text : "/" + without(text, '/'); }
// The sign is never stored by this setter, since search() adds it: "?a=1" and "a=1" both store
// "a=1". An empty text, or "?" alone, removes the query. set_hash does the same with "#".
void set_search(url& u, string text) { u.query = without(text, '?'); }
void set_hash(url& u, string text) { u.anchor = without(text, '#'); }

constinit const auto url_members = members<self_or<"URL was deleted">>(
    getter<composed>(symbol_tag), method<composed>("toString", 0), getter<host>("host", listed),
    getter<host_name>("hostname", listed), getter<href>("href", listed), getter<origin>("origin", listed),
    accessor<hash, set_hash>("hash", listed), getter<password>("password", listed),
    getter<user_name>("username", listed), accessor<path_name, set_path_name>("pathname", listed),
    getter<file_name>("filename", listed), getter<folder>("dir", listed), getter<extension>("extension", listed),
    getter<port>("port", listed), accessor<protocol, set_protocol>("protocol", listed),
    accessor<search, set_search>("search", listed), getter<search_params>("searchParams", listed),
    method<guess_mime_type>("guessMimeType", 0));

// ---- Paths of files. "home://a" and "file://a" tell where the program lies, and who its user is.

string from_path(tool::wchars path) { return url::path_to_file_url(path); }
// Trust is required before the address is looked at. An empty result is an error only if the
// address wasn't empty, so "" gives "".
tool::ustring to_path(const xcontext& c, string address) {
    c.page().require_trust();
    const tool::ustring path = url::file_url_to_path(address);
    if (path.is_empty() && !address.is_empty()) throw om::type_error("no file has such a name");
    return path;
}

constinit const auto url_statics = functions(method<from_path>("fromPath", 1), method<to_path>("toPath", 1));

}  // namespace

constinit const script_class url_class{.name = "URL",
                                       .holds = holds<tool::url>,
                                       .constructor = made_by<make_url>,
                                       .members = url_members,
                                       .statics = url_statics};

namespace {

url parse(string text) { return url(text); }
url url_of_path(tool::wchars path) { return url(url::path_to_file_url(path)); }
// Takes a text or a URL object, of which the source text is used. It goes through to_path, so the
// page needs trust here as well.
tool::ustring path_of_url(const xcontext& c, JSValueConst address) {
    return to_path(c, JS_IsString(address) ? to_string(c, address) : unwrap<url>(address).source);
}

constinit const auto url_exports = functions(method<parse>("parse", 3), method<path_of_url>("fileURLToPath", 1),
                                             method<url_of_path>("pathToFileURL", 1));

}  // namespace

constinit const builtin_module url_module{.name = "@url", .exports = url_exports, .global = "URL"};

}  // namespace qjs
