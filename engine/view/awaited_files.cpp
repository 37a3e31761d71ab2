#include "view/awaited_files.h"

#include "foundation/scope.h"
#include "foundation/thread_calls.h"
#include "net/request.h"
#include "view/posted_work.h"
#include "view/view.h"

#include <poll.h>
#include <uv.h>

namespace html {

namespace {

class patience {
public:
    explicit patience(view& v, int most_ms = longest_wait_ms) : view_(v), end_(tool::async::clock_ms() + most_ms) {}
    bool wait() {
        const int64_t left = end_ - tool::async::clock_ms();
        if (left > 0) serve_connections(view_, int(left));
        return left > 0;
    }

private:
    view& view_;
    const int64_t end_;
};

bool is_pending(const request& r) { return r.get_progress() == request::progress::pending; }

// What belongs to the look of a page. Its scripts may ask for data as often as they like.
bool is_shown(const view& v, const request& r) {
    using enum request::data_type;
    const document* page = r.page.get();
    return r.type == html || r.type == style || r.type == script || r.type == image || r.type == font ||
           (page && v.is_waiting(*page));
}

const request* find_missing(const view& v) {
    for (const tool::weak_handle<request>& one : v.posted().loading) {
        const request* r = one.get();
        if (r && is_pending(*r) && is_shown(v, *r)) return r;
    }
    return nullptr;
}

template <class Test>
void deliver_if(view& v, Test&& is_wanted) {
    for (const tool::weak_handle<request>& one : tool::array(v.posted().loading)) {
        const tool::handle<request> r = one.lock();
        if (r && !is_pending(*r) && is_wanted(*r)) v.request_completed(*r);
    }
}

}  // namespace

// Answers that other threads bring make no sign that could be waited for alone.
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
    patience left(v);
    while (is_pending(*r)) {
        if (!left.wait()) return false;
    }
    v.request_completed(*r);
    return true;
}

bool await(view& v, document& page) {
    const tool::handle<view> keep(&v);
    const tool::handle<document> awaited(&page);
    patience left(v);
    while (v.is_waiting(page)) {
        deliver_if(v, [&page](const request& r) { return r.page == &page; });
        v.posted().finish_page(&page);
        if (v.is_waiting(page) && !left.wait()) return false;
    }
    return true;
}

// What is laid out may ask for more.
tool::string await_all(view& v, int most_ms) {
    const tool::handle<view> keep(&v);
    const tool::auto_state awaited(v.posted().waiting_scripts, v.posted().waiting_scripts + 1);
    patience left(v, most_ms);
    constexpr int most_rounds = 100;  // some pages always have more to do
    for (int round = 0; !v.is_closing(); ++round) {
        deliver_if(v, [](const request& r) { return r.type == request::data_type::font; });  // also of others
        if (v.update() && round < most_rounds) continue;
        const request* missing = find_missing(v);
        if (!missing) break;
        if (!left.wait()) return missing->url;
        round = 0;
    }
    return {};
}

}  // namespace html
