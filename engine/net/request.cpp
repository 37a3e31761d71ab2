#include "net/request.h"

#include "foundation/dispatch.h"
#include "foundation/url.h"
#include "view/posted_work.h"
#include "view/view.h"

namespace html {

request::request(tool::string url, data_type type) : url(std::move(url)), type(type) {}
request::~request() = default;

request::progress request::get_progress() const {
    if (state_.load(std::memory_order_acquire) != completed) return progress::pending;
    return ok_ ? progress::succeeded : progress::failed;
}

// After a redirect, what was asked for still names the place in the page.
tool::string request::get_final_url() const {
    if (content_url.is_empty() || content_url == url) return url;
    tool::url served(content_url);
    served.anchor = tool::url(url).anchor;
    return served.compose();
}

// The first answer counts, whichever thread it comes from.
void request::complete(int code, bool ok) {
    int expected = waiting;
    if (!state_.compare_exchange_strong(expected, being_completed)) return;
    status = code;
    ok_ = ok;
    state_.store(completed, std::memory_order_release);
    if (loop)
        loop->wake();
    else if (queue_)
        queue_->post_arrived(this);
}

void request::succeeded(int code) { complete(code, code >= 200 && code <= 299); }
void request::failed(int code) { complete(code, false); }
void request::abort() {
    if (!consumed_) complete(0, false);
}

void request::append_data(tool::bytes more) { data.push_range(more); }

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
    if (!queue_) queue_ = &v.posted();
}

}  // namespace html
