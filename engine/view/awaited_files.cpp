#include "view/awaited_files.h"

#include "foundation/scope.h"
#include "foundation/thread_calls.h"
#include "net/request.h"
#include "view/page_rights.h"
#include "view/posted_work.h"
#include "view/strangers_work.h"
#include "view/view.h"

#include <poll.h>
#include <uv.h>

namespace html {

namespace {

bool is_pending(const request& r) { return r.get_progress() == request::progress::pending; }

// Other threads may change what is saved, so their calls are for later. But where the host has to bring a file, the
// thread that does may need an answer first.
class quiet_wait {
public:
    explicit quiet_wait(view& v, int most_ms = longest_wait_ms) : view_(v), end_(tool::async::clock_ms() + most_ms) {}
    bool go_on(request* awaited) {
        const int64_t now = tool::async::clock_ms();
        if (now >= end_) return false;
        // The program would stand still for whatever server a mail names.
        const bool is_theirs = awaited && (awaited->is_strangers() || !is_trusted(awaited->page.get()));
        const bool is_by_stranger = is_theirs && !awaited->held_by_host;
        if (is_by_stranger && !stranger_) stranger_.emplace(true);
        if (is_by_stranger && now >= stranger_->deadline()) return awaited->abort(408), true;
        serve_connections(view_, int(end_ - now));
        if (!is_up_to_host(awaited))
            calls_begin_ = now + patience_of_hosts_ms;
        else if (now >= calls_begin_)
            calls_.serve_paused();
        return true;
    }

    // Their scripts ask for another file when one was given up, and for another one then.
    bool is_over_for_strangers() const {
        return stranger_ && tool::async::clock_ms() >= stranger_->deadline() + least_wait_for_strangers;
    }

private:
    static constexpr int patience_of_hosts_ms = 200;

    bool is_up_to_host(const request* awaited) const {
        const auto is_its = [](const request* r) { return r && r->held_by_host && is_pending(*r); };
        return is_its(awaited) ||
               std::ranges::any_of(view_.posted().loading, [&](const auto& one) { return is_its(one.get()); });
    }

    view& view_;
    const int64_t end_;
    std::optional<patient_wait> stranger_;
    int64_t calls_begin_ = tool::async::clock_ms() + patience_of_hosts_ms;
    tool::async::thread_calls& calls_ = tool::async::thread_calls::current();
    const tool::auto_state<int> paused_{calls_.pauses, calls_.pauses + 1};
};

// What belongs to the look of a page. Its scripts may ask for data as often as they like.
bool is_shown(const view& v, const request& r) {
    using enum request::data_type;
    const document* page = r.page.get();
    return r.type == html || r.type == style || r.type == script || r.type == image || r.type == font ||
           (page && v.is_waiting(*page));
}

tool::handle<request> find_missing(const view& v) {
    for (const tool::weak_handle<request>& one : v.posted().loading) {
        const tool::handle<request> r = one.lock();
        if (r && is_pending(*r) && is_shown(v, *r)) return r;
    }
    for (const tool::handle<view>& inner : v.framed_views()) {
        if (const tool::handle<request> r = find_missing(*inner)) return r;
    }
    return nullptr;
}

template <class Test>
void deliver_if(view& v, Test&& is_wanted) {
    for (const tool::weak_handle<request>& one : tool::array(v.posted().loading)) {
        const tool::handle<request> r = one.lock();
        if (r && !is_pending(*r) && is_wanted(*r)) v.request_completed(*r);
    }
    for (const tool::handle<view>& inner : v.framed_views()) deliver_if(*inner, is_wanted);
}

}  // namespace

// Answers of other threads don't wake `poll`, so it never waits long.
void serve_connections(view& v, int most_ms) {
    constexpr int a_moment_ms = 5;
    uv_loop_t* loop = v.dispatch().get_loop();
    uv_run(loop, UV_RUN_NOWAIT);
    pollfd connections = {uv_backend_fd(loop), POLLIN, 0};
    poll(&connections, 1, std::min(most_ms, a_moment_ms));
    tool::async::thread_calls::current().serve();
}

void await_font(view& v, request& r) {
    tool::array<tool::weak_handle<request>>& loading = v.posted().loading;
    if (std::ranges::any_of(loading, [&r](const auto& one) { return one == &r; })) return;
    loading.push(&r);
    r.add_callback([other = tool::weak_handle<view>(&v)](request&) {
        if (const tool::handle<view> here = other.lock()) here->post([here] { here->fonts_changed(); });
        return false;  // the font isn't known yet
    });
}

bool await(view& v, tool::handle<request> r) {
    const tool::handle<view> keep(&v);
    quiet_wait wait(v);
    while (is_pending(*r)) {
        if (!wait.go_on(r.get())) return false;
    }
    v.request_completed(*r);
    return true;
}

bool await(view& v, document& page) {
    const tool::handle<view> keep(&v);
    const tool::handle<document> awaited(&page);
    quiet_wait wait(v);
    while (v.is_waiting(page)) {
        deliver_if(v, [&page](const request& r) { return r.page == &page; });
        v.posted().finish_page(&page);
        if (!v.is_waiting(page)) break;
        // What mails beside a program's page still wait for isn't given up for that.
        if (!wait.go_on(is_trusted(&page) ? nullptr : find_missing(v).get()) || wait.is_over_for_strangers())
            return false;
    }
    return true;
}

bool is_awaited(const view& v) {
    const view* around = v.view_around();
    return v.posted().waiting_scripts || (around && is_awaited(*around));
}

bool awaits_answers(const view& v) {
    const auto is_to_come = [](const tool::weak_handle<request>& one) { return one.get() && is_pending(*one.get()); };
    return !v.posted().is_empty() || std::ranges::any_of(v.posted().loading, is_to_come);
}

// What is laid out may ask for more.
tool::string await_all(view& v, int most_ms) {
    const tool::handle<view> keep(&v);
    const tool::auto_state awaited(v.posted().waiting_scripts, v.posted().waiting_scripts + 1);
    quiet_wait wait(v, most_ms);
    constexpr int most_rounds = 100;  // some pages always have more to do
    for (int round = 0; !v.is_closing(); ++round) {
        deliver_if(v, [](const request& r) { return r.type == request::data_type::font; });  // also of others
        if (v.update() && round < most_rounds) continue;
        const tool::handle<request> missing = find_missing(v);
        if (!missing || wait.is_over_for_strangers()) break;
        if (!wait.go_on(missing.get())) return missing->url;
        round = 0;
    }
    return {};
}

}  // namespace html
