#include "net/http_question.h"

#include "foundation/base64.h"
#include "foundation/encodings.h"
#include "foundation/text_format.h"
#include "net/network_client.h"
#include "net/request.h"
#include "net/user_agent.h"
#include "view/request_rights.h"

namespace html {

namespace {

constexpr int most_redirects = 5;

bool is_line(tool::chars text) { return !text.contains('\r') && !text.contains('\n') && !text.contains('\0'); }

constexpr bool is_visible(unsigned char c) { return c > ' ' && c != 0x7F; }
bool is_word(tool::chars text) { return !text.is_empty() && std::all_of(text.begin(), text.end(), is_visible); }

// Says nothing that is meant for one server alone, as keys are.
bool is_for_everybody(const header_list::item& header) {
    constexpr const char* names[] = {"Accept",         "Accept-Encoding", "Accept-Language", "Cache-Control",
                                     "Content-Length", "Content-Type",    "Origin",          "Pragma",
                                     "Range",          "User-Agent"};
    return std::any_of(std::begin(names), std::end(names),
                       [&](const char* name) { return header.name.to_slice().equals_ignore_case(name); });
}

bool has_web_scheme(const tool::url& u) { return u.scheme == "http" || u.scheme == "https"; }

}  // namespace

http_question::http_question(request& r)
    : target(r.content_url.is_empty() ? r.url : r.content_url),
      method(r.method),
      is_for_one_server_(r.is_for_one_server) {
    r.prepare_headers();
    headers = r.request_headers;
    body = std::exchange(r.data, {});
    if (!headers.find("User-Agent")) headers.set("User-Agent", tool::get_user_agent());
    if (r.bypass_caches) {
        headers.set("Cache-Control", "no-cache");
        headers.set("Pragma", "no-cache");
    }
    if (!target.user.is_empty() && !headers.find("Authorization")) {
        const tool::string pair = target.user + ":" + target.password;
        const tool::bytes raw = tool::bytes_of(pair);
        const tool::string encoded = tool::base64_encode(raw);
        tool::string credentials = "Basic ";
        tool::tokens<char> lines(encoded, "\r\n");
        for (tool::chars line; lines.next(line);) credentials += line;
        headers.set("Authorization", credentials);
    }
    if (r.parameters.is_empty() || !r.sends_parameters_in_address()) return;
    if (!target.query.is_empty()) target.query += "&";
    target.query += r.encode_parameters();
    has_moved_ = true;
}

bool http_question::is_well_formed() const {
    return has_web_scheme(target) && is_word(method) && is_word(target.host) && is_line(target.source) &&
           std::all_of(headers.begin(), headers.end(), [](const header_list::item& h) {
               return is_word(h.name) && !h.name.to_slice().contains(':') && is_line(h.value);
           });
}

tool::string http_question::escape(tool::chars path) {
    tool::string out;
    for (unsigned char c : path) {
        if (is_visible(c) && c < 0x80)
            out += char(c);
        else
            out += tool::format("%%%02X", int(c));
    }
    return out;
}

tool::string http_question::path() const { return escape(target.path_and_query()); }
tool::string http_question::address() const { return target.compose_origin() + path(); }

bool http_question::follow(const request& r, const server_answer& answer) {
    const int status = answer.status;
    if (status != 301 && status != 302 && status != 303 && status != 307 && status != 308) return false;
    const tool::string* location = answer.headers.find("Location");
    if (!location || location->is_empty() || redirect_count_ == most_redirects) return false;
    tool::url next(*location);
    next.resolve(target);
    if (!has_web_scheme(next) || !is_word(next.host)) return false;
    const bool is_same_server = next.compose_origin() == target.compose_origin();
    if (is_for_one_server_ && !is_same_server) return false;

    // A form that was sent isn't sent again, unless the server insists.
    if (status == 303 ? method != "HEAD" : status < 303 && method == "POST") {
        method = "GET";
        body.clear();
        headers.remove("Content-Type");
        headers.remove("Content-Length");
    }
    if (!is_same_server) {
        const header_list all = std::exchange(headers, {});
        for (const header_list::item& header : all) {
            if (is_for_everybody(header)) headers.set(header.name, header.value);
        }
    }
    has_come_openly_ = has_come_openly_ && may_read(r, target, answer.headers);
    target = std::move(next);
    has_moved_ = true;
    ++redirect_count_;
    return true;
}

void http_question::sign(server_answer& answer) const {
    if (has_moved_) answer.url = target.compose();
    answer.redirect_count = redirect_count_;
    answer.has_come_openly = has_come_openly_;
}

tool::string host_header(const tool::url& u) {
    const tool::string origin = u.compose_origin();
    return origin.to_slice().skip(size_t(origin.to_slice().index_of("//")) + 2);
}

}  // namespace html
