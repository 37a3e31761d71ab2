/*
 * Splits addresses into parts, completes them from a base and writes them again, and turns file
 * paths into addresses and back. parse() fills the fields, resolve() takes what is missing from a
 * base, and compose() puts the parts together; combine() runs the three in turn for a relative
 * address. Path, query and anchor stay escaped as they were written, while user and password are
 * unescaped by parse() and escaped again by compose(). A port of 0 means that none is known, a
 * negative one that the scheme has no authority.
 */
#include "foundation/url.h"

#include "foundation/file_names.h"
#include "foundation/server_names.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "platform/system_services.h"

#include <vector>

namespace tool {
namespace {

constexpr int no_authority = -1;

constexpr struct {
    std::string_view scheme;
    int port;
} known_schemes[] = {{"ftp", 21},   {"gopher", 70}, {"http", 80}, {"https", 443},        {"socks", 1080},
                     {"svn", 3690}, {"ws", 80},     {"wss", 443}, {"data", no_authority}};

int port_of(std::string_view scheme) {
    for (const auto& known : known_schemes) {
        if (known.scheme == scheme) return known.port;
    }
    return 0;
}

constexpr bool is_letter(char c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; }
constexpr bool is_alphanumeric(char c) { return is_letter(c) || (c >= '0' && c <= '9'); }

// Letters and digits are kept, and what the set names.
string escape_but(chars text, std::string_view kept, bool slashes = false) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string out;
    out.reserve(text.length() + 16);
    for (char c : text) {
        if (slashes && c == '\\') c = '/';
        if (is_alphanumeric(c) || kept.find(c) != kept.npos) {
            out += c;
        } else {
            out += '%';
            // The byte is made unsigned first, since a negative char would give a negative index.
            // "é", the bytes C3 A9, becomes %C3%A9.
            out += digits[uint8_t(c) >> 4];
            out += digits[c & 15];
        }
    }
    return out;
}

int hex_value(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    // Only after the digits: done before, control characters such as 0x10 would turn into "0" and
    // pass as digits.
    c |= 0x20;
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

bool is_drive_path(chars path) { return path.length() >= 2 && is_letter(path[0]) && path[1] == ':'; }

// Without "." and "..", which never climb above the root.
string normalize_path(chars path) {
    std::vector<chars> kept;
    tokens<char> segments(path, "/");
    for (chars segment; segments.next(segment);) {
        if (segment.is_empty() || segment == chars(".")) continue;
        if (segment != chars("..")) {
            kept.push_back(segment);
        } else if (!kept.empty()) {
            // "/a/b/../c" gives "/a/c"; with no folder left to take back, as in "/../x", the
            // segment is just dropped.
            kept.pop_back();
        }
    }
    std::string out = path.starts_with("/") ? "/" : "";
    for (size_t i = 0; i < kept.size(); ++i) (out += i ? "/" : "").append(kept[i]);
    // The loop loses the ending that marks a folder. Without this, "/a/b/.." would be "/a" instead
    // of "/a/", and get_dir() would then give the folder above. The test of the last character
    // keeps "/" from becoming "//".
    const bool is_folder = path.ends_with("/") || path.ends_with("/.") || path.ends_with("/..");
    if (path.length() > 1 && is_folder && !out.empty() && out.back() != '/') out += '/';
    return out;
}

}  // namespace

void url::parse(chars text) {
    *this = url();
    source = text;
    source.replace_char('\\', '/');
    chars rest = source;
    if (rest.starts_with("urn:")) {
        scheme = "urn";
        path = rest.skip(4);
        return;
    }
    if (rest.starts_with("url:")) rest = rest.skip(4);

    // The anchor is cut off first: a "?" may stand in it.
    auto split_path = [this](chars tail) {
        // For "a?b#c?d", the anchor is "c?d", the path "a" and the query "b".
        chars front = tail.chop('#');
        anchor = tail;
        path = front.chop('?');
        query = front;
    };

    size_t length = 0;
    while (length < rest.length() &&
           (is_alphanumeric(rest[length]) || std::string_view("+-.").find(rest[length]) != std::string_view::npos))
        ++length;
    if (length && length < rest.length() && rest[length] == ':') {
        if (length == 1) {  // a drive letter
            scheme = "file";
            path = rest.chop('#');
            anchor = rest;
            return;
        }
        scheme = string(rest.data(), length).to_lower();
        rest = rest.skip(length + 1);
        // Both start as the scheme's usual port, so that an address without a port has one, and
        // compose_origin() leaves it out again.
        port = default_port = port_of(scheme.view());
        if (port == no_authority) {
            path = rest;
            return;
        }
    }
    if (!rest.starts_with("//")) return split_path(rest);
    has_authority = true;
    rest = rest.skip(2);

    if (scheme == "file") {
        // file:///home/x is /home/x, file:///c:/x is c:/x, file://server/x and file:////server/x are //server/x.
        size_t slashes = 0;
        while (slashes < rest.length() && rest[slashes] == '/') ++slashes;
        // Counted are the slashes behind the first two. Three are cut to the two of a server. With
        // none, and no drive, a server's name comes next, and the view steps back over the "//"
        // skipped above, which still stands in source. With two, the rest is right already.
        if (slashes == 1 && is_drive_path(rest.skip(1)))
            rest = rest.skip(1);
        else if (slashes == 3)
            rest = rest.skip(1);
        else if (slashes == 0 && !is_drive_path(rest))
            rest = {rest.data() - 2, rest.length() + 2};
        return split_path(rest);
    }

    size_t end = 0;
    while (end < rest.length() && rest[end] != '/' && rest[end] != '?' && rest[end] != '#') ++end;
    chars authority(rest.data(), end);
    rest = rest.skip(end);
    // The last "@" ends the login, so a password may hold one: "u:p@q@h" gives user "u", password
    // "p@q" and host "h".
    if (int at = int(authority.view().rfind('@')); at >= 0) {
        chars secret = authority.sub_range(0, at);
        user = unescape(secret.chop(':'));
        password = unescape(secret);
        authority = authority.skip(size_t(at) + 1);
    }
    if (authority.starts_with("[")) {
        authority = authority.skip(1);
        host = authority.chop(']');
    } else {
        // chop() works on a copy, so authority keeps its colon: of "h:8080", ":8080" is left for
        // the port. The host is skipped by its length, so this has to come before
        // one_name_of_server() may change it.
        host = chars(authority).chop(':');
        authority = authority.skip(size_t(host.length()));
    }
    if (is_remote()) host = one_name_of_server(host);
    host.make_lower();
    if (authority.starts_with(":")) {
        authority = authority.skip(1);
        int number = 0;
        // A port that can't be read or is above 65535 is passed over, and the scheme's own stays.
        if (parse_decimal(authority, number) && number < 65536) port = number;
    }
    if (!port) port = default_port;
    split_path(rest);
    if (path.is_empty() && (scheme == "http" || scheme == "https" || scheme == "ftp")) path = "/";
}

bool url::is_complete() const {
    return (scheme == "file" && !path.is_empty()) || scheme == "data" || port < 0 ||
           (!scheme.is_empty() && !host.is_empty());
}
bool url::is_local_file() const { return !path.is_empty() && (scheme.is_empty() || scheme == "file"); }
bool url::is_anchor_only() const { return !anchor.is_empty() && host.is_empty() && path.is_empty() && port == 0; }
bool url::is_remote() const {
    for (std::string_view remote : {"http", "https", "ws", "wss", "ftp"}) {
        if (scheme == chars(remote)) return true;
    }
    return false;
}

string url::compose_origin() const {
    string out;
    if (is_complete()) {
        if (!scheme.is_empty()) out += scheme + ":";
        if (!host.is_empty() || has_authority) out += "//";
        // A host with colons, as "::1", gets back the brackets that parse() took off; without
        // them, a colon would seem to start the port.
        out += host.to_slice().contains(':') ? "[" + host + "]" : host;
        if (port > 0 && port != default_port) out += format(":%d", port);
        return out;
    }
    if (is_local_file()) return "file://";
    return scheme.is_empty() ? out : scheme + ":";
}

string url::compose(bool path_only, bool without_anchor) const {
    string out;
    if (!path_only) {
        out = compose_origin();
        const chars origin = out;
        const int host_at = origin.index_of("//") + 2;
        if (host_at > 1 && (!user.is_empty() || !password.is_empty())) {
            out = string(origin.sub_range(0, host_at)) + escape_component(user) + ":" + escape_component(password) +
                  "@" + origin.skip(size_t(host_at));
        }
        if (!host.is_empty() && !path.to_slice().starts_with("/")) out += "/";
    }
    out += path_and_query();
    if (!without_anchor && !anchor.is_empty()) out += "#" + anchor;
    return out;
}

string url::to_printable() const {
    url shown = *this;
    shown.password = string();
    return shown.compose();
}

string url::path_and_query() const { return query.is_empty() ? path : path + "?" + query; }

string url::get_dir() const {
    size_t slash = path.view().rfind('/');
    return slash == std::string_view::npos ? string() : string(path.c_str(), slash + 1);
}
string url::get_file_name() const { return path.to_slice().skip(path.view().rfind('/') + 1); }
string url::get_extension() const {
    string name = get_file_name();
    // Looked for in the name and not in the path, so the dot in "/a.b/c" starts no extension.
    size_t dot = name.view().rfind('.');
    return dot == std::string_view::npos ? string() : string(name.to_slice().skip(dot + 1));
}

void url::resolve(const url& base) {
    // "mailto:x" has no host and so isn't complete, but against an http base its scheme keeps it
    // as it is. "http:x" against the same base is resolved like "x".
    if (is_complete() || (!scheme.is_empty() && scheme != base.scheme)) return;
    bool own_host = has_authority && !host.is_empty();  // "//other.host/x" takes only the scheme
    scheme = base.scheme;
    has_authority = has_authority || base.has_authority;
    default_port = base.default_port;
    if (own_host) {
        if (!port) port = default_port;
        return;
    }
    if (!base.is_complete() || !base.has_authority) {
        if (!base.is_local_file()) return;
    } else {
        port = base.port;
        host = base.host;
        user = base.user;
        password = base.password;
    }
    if (path.is_empty() && query.is_empty() && !anchor.is_empty()) {
        path = base.path;  // a place in the same document
        query = base.query;
    } else if (path.is_empty() && !query.is_empty()) {
        path = base.path;
    } else if (!path.to_slice().starts_with("/")) {
        // Against "/a/b.html", "../c" becomes "/a/../c", which normalize_path() makes "/c".
        path = base.get_dir() + path;
    }
    path = normalize_path(path);
}

string url::combine(chars base, chars relative) {
    if (relative.starts_with("data:")) return relative;
    url target(relative);
    if (target.is_complete()) {
        if (target.scheme == "file" && !relative.starts_with("file"))
            return path_to_file_url(utf8::to_wide_string(relative));
        // Whoever asks for "https:" finds it, however it was written.
        const chars text = relative.starts_with("url:") ? relative.skip(4) : relative;
        return target.scheme + text.skip(size_t(target.scheme.length()));
    }
    target.resolve(url(base));
    return target.compose();
}

string url::path_to_file_url(wchars path) {
    string text = file_name_of_text(path);
    if (text.like("file://*")) return text;
    // In the whole name of a file here, it is a letter as any other: as a slash, it would lead elsewhere.
    const bool is_from_root = text.to_slice().starts_with("/");
    if (!is_from_root) text.replace_char('\\', '/');
    bool absolute = is_from_root || is_drive_path(text);
    string escaped = escape_path(text);
    if (!absolute) return escaped;
    return (is_drive_path(text) ? "file:///" : "file://") + escaped;
}

// No name has a slash: an address with such a one would lead out of the folder that it seems to name.
static bool has_escaped_slash(chars address) {
    return address.view().find("%2F") != std::string_view::npos || address.view().find("%2f") != std::string_view::npos;
}

ustring url::file_url_to_path(chars text) {
    const bool is_of_program = text.starts_with("home://");
    if (!is_of_program && !text.starts_with("file://")) return text_of_file_name(text);
    if (has_escaped_slash(text)) return {};
    chars rest = text.skip(7);
    if (is_of_program) {
        while (rest.starts_with("/")) rest = rest.skip(1);
        ustring home = platform::system().folder_path(platform::folder::program);
        // Normalised as a path from the root, so that it can't climb out of the folder.
        string inside = normalize_path("/" + unescape(rest));
        return home + text_of_file_name(inside);
    }
    if (text.starts_with("file://localhost/"))
        rest = text.skip(16);
    else if (text.starts_with("file:///") && is_drive_path(text.skip(8)))
        rest = text.skip(8);
    ustring path = text_of_file_name(unescape(rest));
    return is_drive_path(rest) || path.is_empty() ? path : get_full_path(path);
}

string url::relative_path(chars target, chars from) {
    std::string_view to = target, base = from;
    size_t common = size_t(std::mismatch(to.begin(), to.end(), base.begin(), base.end()).first - to.begin());
    auto ends_a_name = [common](std::string_view path) { return common == path.size() || path[common] == '/'; };
    // The common start may end within a name: "/a/bc" and "/a/bd" share "/a/b", so it goes back to
    // the slash at 2. Where it ends a name in both, as with "/a" and "/a/c", it stays.
    if (!ends_a_name(to) || !ends_a_name(base)) common = to.substr(0, common).rfind('/');
    if (common == 0 || common == to.npos) return target;

    auto behind = [common](std::string_view path) { return path.substr(std::min(common + 1, path.size())); };
    to = behind(to), base = behind(base);
    if (to.ends_with('/')) to.remove_suffix(1);
    if (base.ends_with('/')) base.remove_suffix(1);
    std::string out;
    // From "/a/d/e.txt" to "/a/b/c.txt", what is left of the base is "d/e.txt". Its one slash is
    // one folder to leave, and the result is "../b/c.txt".
    for (auto folders = std::count(base.begin(), base.end(), '/'); folders; --folders) out += "../";
    out += to;
    return out.empty() ? "." : out;
}

// For whole addresses: the signs that divide them are kept, and "%" too, so that escaped text
// isn't escaped twice.
string url::escape(chars text) { return escape_but(text, "/:$-_.!*';,?&=@#%[]+", true); }
string url::escape(wchars text) { return escape(utf8::from_wchars(text)); }
// For a single part: "&", "/" and "%" are escaped as well, so unescape() gives back the same text.
string url::escape_component(chars text) { return escape_but(text, "-._~"); }
// "?", "#" and "%" aren't kept: in a file's name, they would end the path or read as an escape.
string url::escape_path(chars text) { return escape_but(text, "/:-._~()[]!,"); }

string url::unescape(chars text) {
    std::string out;
    out.reserve(text.length());
    for (size_t i = 0; i < text.length(); ++i) {
        char c = text[i];
        if (c == '%' && i + 1 < text.length() && text[i + 1] == '%') {
            // The second sign starts no escape: "%%41" gives "%41". A sign without two hex digits
            // behind it stays, as in "100%".
            ++i;
        } else if (c == '%' && i + 2 < text.length() && hex_value(text[i + 1]) >= 0 && hex_value(text[i + 2]) >= 0) {
            c = char(hex_value(text[i + 1]) << 4 | hex_value(text[i + 2]));
            i += 2;
        }
        out += c;
    }
    return out;
}
// Bytes first, then characters: "é" is two escapes, and neither is a character by itself.
ustring url::unescape_wide(chars text) { return utf8::to_wide_string(unescape(text).to_slice()); }

}  // namespace tool
