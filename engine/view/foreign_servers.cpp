#include "view/foreign_servers.h"

#include "foundation/url.h"
#include "view/request_rights.h"

#include <algorithm>
#include <array>

namespace html {

namespace {

constexpr std::array<std::string_view, 3> plain_methods = {"GET", "HEAD", "POST"};
constexpr std::array<std::string_view, 4> plain_headers = {"accept", "accept-language", "content-language", "origin"};
constexpr std::array<std::string_view, 3> plain_types = {"text/plain", "application/x-www-form-urlencoded",
                                                         "multipart/form-data"};
// What only the engine says.
constexpr const char* own_headers[] = {"Cookie", "Host", "Referer", "User-Agent"};

template <size_t Count>
bool is_among(const std::array<std::string_view, Count>& all, std::string_view one) {
    return std::find(all.begin(), all.end(), one) != all.end();
}

bool is_plain_type(const tool::string& type) {
    return type.is_empty() || is_among(plain_types, tool::string(type.to_slice().chop(';').trim()).to_lower().view());
}

// In lower case, with commas between them.
tool::string unusual_headers(const request& r) {
    tool::string names;
    auto add = [&](const tool::string& name) {
        if (!names.is_empty()) names += ",";
        names += name;
    };
    for (const auto& [header, value] : r.request_headers) {
        const tool::string name = header.to_lower();
        if (name == "content-type" ? !is_plain_type(value) : !is_among(plain_headers, name.view())) add(name);
    }
    if (!r.request_headers.find("Content-Type") && !is_plain_type(r.mime_type)) add("content-type");
    return names;
}

// Whether the answer's header names all of them, or says that all will do.
bool lists(const request& answer, tool::chars header, const tool::string& wanted) {
    const tool::string* allowed = answer.response_headers.find(header);
    if (!allowed) return wanted.is_empty();
    const auto is_listed = [&](tool::chars one) {
        tool::tokens<char> names(*allowed, ",");
        for (tool::chars name; names.next(name);) {
            if (name.trim() == "*" || name.trim().equals_ignore_case(one)) return true;
        }
        return false;
    };
    tool::tokens<char> all(wanted, ",");
    for (tool::chars one; all.next(one);) {
        if (!is_listed(one)) return false;
    }
    return true;
}

bool is_own_server(const request& r) { return tool::url(r.url).compose_origin() == r.asked_by->server; }

bool is_strangers(const request& r) { return r.asked_by && !r.asked_by->is_trusted && tool::url(r.url).is_remote(); }

}  // namespace

void introduce_stranger(request& r) {
    if (!is_strangers(r)) return;
    const bool is_shown = r.type != request::data_type::data && (r.method == "GET" || r.method == "HEAD");
    if (!is_shown) r.request_headers.set("Origin", origin_name(*r.asked_by));  // that server may lead on to others
    for (const char* name : own_headers) {
        if (!is_own_server(r)) r.request_headers.remove(name);
    }
    r.is_for_one_server = !unusual_headers(r).is_empty() || !is_among(plain_methods, r.method.view());
}

bool needs_consent(const request& r) {
    return is_strangers(r) && r.is_for_one_server && !r.has_consent && !is_own_server(r);
}

tool::handle<request> question_of_consent(request& r) {
    r.asked_by = find_asker(r);
    introduce_stranger(r);
    if (!needs_consent(r)) return nullptr;
    const tool::handle<request> question = new request(r.url, request::data_type::data);
    question->method = "OPTIONS";
    question->quiet = true;
    question->has_consent = true;  // to be asked
    question->request_headers.set("Access-Control-Request-Method", r.method);
    const tool::string unusual = unusual_headers(r);
    if (!unusual.is_empty()) question->request_headers.set("Access-Control-Request-Headers", unusual);
    return question;
}

bool consents(const request& answer, request& wanted) {
    const bool is_for_page = answer.get_progress() == request::progress::succeeded && may_read(answer);
    const bool may_use_method =
        is_among(plain_methods, wanted.method.view()) || lists(answer, "Access-Control-Allow-Methods", wanted.method);
    wanted.has_consent =
        is_for_page && may_use_method && lists(answer, "Access-Control-Allow-Headers", unusual_headers(wanted));
    return wanted.has_consent;
}

}  // namespace html
