#include "net/request.h"

#include "foundation/deflate.h"
#include "foundation/dispatch.h"
#include "foundation/mime_types.h"
#include "foundation/url.h"
#include "net/network_client.h"
#include "view/posted_work.h"
#include "view/request_rights.h"
#include "view/strangers_work.h"
#include "view/view.h"

namespace html {

static constexpr int unreadable_answer = 520;
static constinit std::atomic<size_t> on_the_way_to_anybody{0};

request::request(tool::string url, data_type type)
    : url(std::move(url)), type(type), start_time(tool::async::clock_ms()) {}
request::~request() { on_the_way_to_anybody -= on_the_way_; }

request::progress request::get_progress() const {
    if (state_.load(std::memory_order_acquire) != completed) return progress::pending;
    return ok_ ? progress::succeeded : progress::failed;
}

// After a redirect, what was asked for still names the place in the page, unless the server names another.
tool::string request::get_final_url() const {
    if (content_url.is_empty() || content_url == url) return url;
    tool::url served(content_url);
    if (served.anchor.is_empty()) served.anchor = tool::url(url).anchor;
    return served.compose();
}

// The first answer counts, whichever thread it comes from. Answers who is serving the request.
tool::handle<network_client> request::complete(int code, bool ok, server_answer* answer) {
    int expected = waiting;
    if (!state_.compare_exchange_strong(expected, being_completed)) return nullptr;
    tool::handle<network_client> client = std::exchange(client_, nullptr);
    if (answer) {
        data = std::move(answer->data);
        response_headers = std::move(answer->headers);
        expected_length = answer->expected_length;
        redirect_count += answer->redirect_count;
        has_come_openly = answer->has_come_openly;
        if (answer->redirect_count) content_url = std::move(answer->url);
        mime_type = encoding = {};
        if (const tool::string* told = response_headers.find("Content-Type")) {
            const tool::content_type found = tool::read_content_type(*told);
            mime_type = found.type, encoding = found.encoding;
        }
    }
    if (!decode_content()) {
        code = unreadable_answer;
        ok = false;
    }
    status = code;
    ok_ = ok;
    if (ok || is_strangers()) withhold_from_strangers(*this);  // a page may look at it before it is told
    finish_time = tool::async::clock_ms();
    state_.store(completed, std::memory_order_release);
    if (loop)
        loop->wake();
    else if (queue_)
        queue_->post_arrived(this);
    return client;
}

// False when the data is too long, and gone. What is damaged or cut short keeps what could be read of it.
bool request::decode_content() {
    const tool::string* coding = response_headers.find("Content-Encoding");
    if (!coding) return true;
    const bool is_gzip = coding->to_slice().equals_ignore_case("gzip");
    if (!is_gzip && !coding->to_slice().equals_ignore_case("deflate")) return true;
    tool::array<tool::byte> plain;
    const auto header = is_gzip ? tool::zlib_header::gzip : tool::zlib_header::zlib;
    // Strangers get as much as a page may be worth to anybody, and nobody knows yet whose the next page is.
    const size_t most = is_anybodys || type == data_type::html ? size_t(128) << 20 : tool::max_expanded_size;
    if (!data.is_empty() && !zlib_stream_transform(tool::zlib_mode::inflate, data, header, plain, most)) {
        if (size_t(plain.size()) > most) return data.release(), false;
        if (plain.is_empty()) return true;  // not encoded at all
    }
    if (!has_room(size_t(plain.size()))) return data.release(), false;
    data = std::move(plain);
    response_headers.remove("Content-Encoding");
    return true;
}

void request::succeeded(int code) { complete(code, code >= 200 && code <= 299); }
void request::failed(int code) { complete(code, false); }
void request::found() { complete(0, true); }
void request::answered(server_answer&& answer) {
    complete(answer.status, answer.status >= 200 && answer.status <= 299, &answer);
}
void request::abort(int code) {
    if (const tool::handle<network_client> client = complete(code, false)) client->abort(*this);
}

void request::withhold(int code) {
    data = {};
    response_headers = {};
    content_url = mime_type = encoding = {};
    redirect_count = 0;
    status = code;
    ok_ = false;
}

bool request::has_room(size_t more) {
    if (!is_anybodys) return true;
    on_the_way_ += more;
    return (on_the_way_to_anybody += more) <= most_memory_of_strangers;
}

bool request::begin_delivery() {
    on_the_way_to_anybody -= on_the_way_.exchange(0);
    return !std::exchange(delivered_, true);
}

tool::array<tool::byte> request::take_data() {
    const bool is_only_delivered = ref_count() == 1;
    return is_only_delivered ? std::move(data) : data;
}

void request::append_data(tool::bytes more) {
    data.push_range(more);
    report_progress(data.size(), expected_length);
}

// At most one report is under way; it carries the numbers of its start.
void request::report_progress(int64_t loaded, int64_t expected) {
    if (!wants_progress_ || !queue_ || is_progress_posted_.exchange(true)) return;
    queue_->post(new tool::function_functor([self = tool::handle<request>(this), loaded, expected] {
                     self->notify_progress(loaded, std::max<int64_t>(expected, 0));
                 }),
                 false);
}

void request::notify_progress(int64_t loaded, int64_t expected) {
    if (delivered_ || !may_read(*this)) return;  // also of what it will have read
    for (int i = progress_callbacks_.size(); i-- > 0;) {
        const progress_callback call = progress_callbacks_[i];
        call(*this, loaded, expected);
    }
    is_progress_posted_ = false;
}

void request::add_progress_callback(progress_callback call) {
    progress_callbacks_.push(std::move(call));
    wants_progress_ = true;
}

void request::add_callback(std::function<bool(request&)> call) { callbacks_.push(std::move(call)); }

// Taken out first: each runs once, also when one adds another.
bool request::invoke_callbacks() {
    tool::array<std::function<bool(request&)>> taken = std::exchange(callbacks_, {});
    while (!taken.is_empty()) {
        if (taken.pop()(*this)) return consumed_ = true;
    }
    return false;
}

void request::attach_to_view(view& v) {
    if (queue_) return;
    queue_ = &v.posted();
    view_ = &v;
}

tool::handle<tool::async::dispatch> request::owner_dispatch() const {
    if (loop) return loop;
    view* v = view_.get();
    return v ? &v->dispatch() : tool::async::dispatch::current();
}

void request::post_to_dispatch(std::function<void()> call) {
    const tool::handle<posted_work> queue = loop ? nullptr : queue_;  // the call may hold this request
    if (queue) queue->post_to_dispatch(std::move(call));
}

void request::serve_by(tool::handle<network_client> client) {
    client_ = client;
    client->send(*this);
}

}  // namespace html
