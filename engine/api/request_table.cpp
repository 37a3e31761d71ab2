#include "api/request_table.h"

#include <mutex>
#include <thread>
#include <unordered_map>

namespace api::request_table {

namespace {

struct entry {
    tool::handle<html::request> request;
    const std::thread::id thread = std::this_thread::get_id();  // of its view
    int notices = 0, references = 0;                            // of the host
    bool is_awaited = false, is_answered = false;
    host_answer answer;
};

struct table {
    std::mutex lock;
    std::unordered_map<const void*, entry> entries;
};

table& all() {
    static table& the_one = *new table;
    return the_one;
}

// Under the lock. What nobody needs any more comes out, to be dropped after it.
tool::handle<html::request> take_if_unused(const void* name) {
    const auto found = all().entries.find(name);
    if (found == all().entries.end()) return nullptr;
    entry& e = found->second;
    if (e.notices || e.references || e.is_awaited) return nullptr;
    tool::handle<html::request> unused = std::move(e.request);
    const bool is_own_thread = e.thread == std::this_thread::get_id();
    all().entries.erase(found);
    // What still hangs on it belongs to the thread of its view.
    if (!is_own_thread) unused->post_to_dispatch([unused] {});
    return unused;
}

// Changes the entry of a name; false when there is none.
template <class Change>
bool change(const void* name, Change&& change_entry) {
    tool::handle<html::request> unused;
    std::lock_guard guard(all().lock);
    const auto found = all().entries.find(name);
    if (found == all().entries.end() || !change_entry(found->second)) return false;
    unused = take_if_unused(name);
    return true;
}

// Stands for the host where the engine has its clients.
class host_client final : public html::network_client {
public:
    void send(html::request&) override {}
    void abort(html::request& r) override {
        change(&r, [](entry& e) { return e.is_awaited = false, true; });
    }
};

}  // namespace

shown::shown(html::request& r) : request_(&r) {
    std::lock_guard guard(all().lock);
    entry& e = all().entries[&r];
    e.request = &r;
    ++e.notices;
}

shown::~shown() {
    change(request_, [](entry& e) { return --e.notices, true; });
}

void hand_over(html::request& r, bool with_reference) {
    static const tool::handle<html::network_client> host = new host_client;
    r.held_by_host = true;
    change(&r, [&](entry& e) {
        e.references += with_reference;
        return e.is_awaited = !e.is_answered, true;
    });
    r.serve_by(host);
}

tool::handle<html::request> find(fenlow_request* name) {
    std::lock_guard guard(all().lock);
    const auto found = all().entries.find(name);
    return found == all().entries.end() ? nullptr : found->second.request;
}

bool add_reference(fenlow_request* name) {
    return change(name, [](entry& e) { return ++e.references, true; });
}

bool release_reference(fenlow_request* name) {
    return change(name, [](entry& e) { return e.references && e.references--; });
}

bool with_answer(fenlow_request* name, const std::function<void(html::request&, host_answer&)>& show) {
    return change(name, [&](entry& e) {
        if (e.is_answered || e.request->get_progress() != html::request::progress::pending) return false;
        return show(*e.request, e.answer), true;
    });
}

bool complete(fenlow_request* name, int status, bool ok) {
    host_answer answer;
    tool::handle<html::request> r;
    const bool is_known = change(name, [&](entry& e) {
        r = e.request;
        if (std::exchange(e.is_answered, true)) r = nullptr;
        e.is_awaited = false;
        answer = std::move(e.answer);
        return true;
    });
    if (!r) return is_known;
    answer.status = status;
    if (!answer.mime_type.is_empty() || !answer.encoding.is_empty())
        answer.headers.set("Content-Type", answer.mime_type + "; charset=" + answer.encoding);
    const bool is_success = status >= 200 && status <= 299;
    is_success && !ok ? r->failed(status) : r->answered(std::move(answer));
    return true;
}

}  // namespace api::request_table
