#include "view/request_rights.h"

#include "foundation/url.h"
#include "net/request.h"
#include "view/view.h"

#include <algorithm>
#include <vector>

namespace html {

namespace {

constexpr std::string_view plain_methods[] = {"GET", "HEAD", "POST"};
constexpr std::string_view plain_headers[] = {"accept", "accept-language", "content-language", "origin"};
constexpr std::string_view plain_types[] = {"text/plain", "application/x-www-form-urlencoded", "multipart/form-data"};
// What only the engine says, also to a page's own server: its name may lead to a machine of the user's network by now,
// which answers to another one.
constexpr const char* own_headers[] = {"Cookie", "Host", "Referer", "User-Agent"};

bool is_plain_type(const tool::string& type) {
    return type.is_empty() ||
           std::ranges::count(plain_types, tool::string(type.to_slice().chop(';').trim()).to_lower().view());
}

// In lower case.
std::vector<tool::string> unusual_headers(const request& r) {
    std::vector<tool::string> names;
    for (const auto& [header, value] : r.request_headers) {
        const tool::string name = header.to_lower();
        if (name == "content-type" ? !is_plain_type(value) : !std::ranges::count(plain_headers, name.view()))
            names.push_back(name);
    }
    return names;
}

// Whether the answer's header names it, or says that all will do.
bool allows(const request& answer, tool::chars header, tool::chars wanted) {
    const tool::string* allowed = answer.response_headers.find(header);
    tool::tokens<char> names(allowed ? allowed->to_slice() : tool::chars(), ",");
    for (tool::chars name; names.next(name);) {
        if (name.trim() == "*" || name.trim().equals_ignore_case(wanted)) return true;
    }
    return false;
}

bool is_own_server(const request& r) { return tool::url(r.url).compose_origin() == r.asked_by->server; }

tool::handle<request> make_question(const request& wanted) {
    const tool::handle<request> question = new request(wanted.url, request::data_type::data);
    question->method = "OPTIONS";
    question->initiator = wanted.initiator;
    question->quiet = true;
    question->has_consent = true;  // to be asked
    question->request_headers.set("Access-Control-Request-Method", wanted.method);
    tool::string unusual;
    for (const tool::string& name : unusual_headers(wanted)) unusual += unusual.is_empty() ? name : "," + name;
    if (!unusual.is_empty()) question->request_headers.set("Access-Control-Request-Headers", unusual);
    return question;
}

// An answer that the page may not read has failed.
bool consents(const request& answer, const request& wanted) {
    const auto is_allowed = [&](const tool::string& name) {
        return allows(answer, "Access-Control-Allow-Headers", name);
    };
    return answer.get_progress() == request::progress::succeeded &&
           (std::ranges::count(plain_methods, wanted.method.view()) ||
            allows(answer, "Access-Control-Allow-Methods", wanted.method)) &&
           std::ranges::all_of(unusual_headers(wanted), is_allowed);
}

}  // namespace

void note_asker(request& r) {
    r.asked_by = find_asker(r);
    if (!r.is_strangers() || !tool::url(r.url).is_remote()) return;
    const bool is_shown = r.type != request::data_type::data && (r.method == "GET" || r.method == "HEAD");
    if (!is_shown) r.request_headers.set("Origin", origin_name(*r.asked_by));  // that server may lead on to others
    for (const char* name : own_headers) r.request_headers.remove(name);
    r.is_for_one_server = !unusual_headers(r).empty() || !std::ranges::count(plain_methods, r.method.view());
}

bool needs_consent(const request& r) {
    return r.is_strangers() && r.is_for_one_server && !r.has_consent && !is_own_server(r);
}

void issue_with_consent(view& v, const tool::handle<request>& wanted) {
    note_asker(*wanted);
    if (!needs_consent(*wanted)) return void(v.issue_request(wanted));
    const tool::handle<request> question = make_question(*wanted);
    question->add_callback([wanted](request& answer) {
        wanted->has_consent = consents(answer, *wanted);
        const tool::handle<element> asker = wanted->initiator.lock();
        if (asker && asker->view()) asker->view()->issue_request(wanted);
        return true;
    });
    v.issue_request(question);
}

}  // namespace html
