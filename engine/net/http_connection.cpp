#include "net/http_connection.h"

#include "foundation/deflate.h"
#include "foundation/encodings.h"
#include "net/network_options.h"
#include "net/tls_session.h"

#include <uv.h>

namespace html {

namespace {

constexpr int kept_open = 5'000;  // milliseconds, for the next request
constexpr int unreadable_answer = 520;

}  // namespace

http_connection::http_connection(tool::async::dispatch* d) : resource_x(d) {}

http_connection* http_connection::find(tool::async::dispatch& loop, const std::function<bool(http_connection&)>& test) {
    return static_cast<http_connection*>(loop.find_entity([&test](tool::async::entity& e) {
        auto* connection = tool::as<http_connection>(&e);
        return connection && connection->is_active() && test(*connection);
    }));
}

void http_connection::ask(tool::handle<request> r, http_question q, bool needs_new_connection) {
    constexpr int as_browsers_do = 6;  // connections to one server
    const tool::handle<tool::async::dispatch> loop = r->owner_dispatch();
    const tool::string origin = q.target.compose_origin();
    tool::handle<http_connection> found, shortest_queue;
    int count = 0;
    if (!needs_new_connection) {
        found = find(*loop, [&](http_connection& c) {
            if (c.origin_ != origin) return false;
            ++count;
            if (!shortest_queue || c.next_.size() < shortest_queue->next_.size()) shortest_queue = &c;
            return !c.request_ && c.is_readable();
        });
    }
    if (!found && count >= as_browsers_do) return shortest_queue->next_.push_back({std::move(r), std::move(q)});
    if (!found) found = new http_connection(loop.get());
    found->begin(std::move(r), std::move(q));
}

void http_connection::begin(tool::handle<request> r, http_question q) {
    request_ = std::move(r);
    question_ = std::move(q);
    origin_ = question_->target.compose_origin();
    answer_ = {};
    has_value_ = has_heard_ = has_answer_ = false;
    header_name_ = header_value_ = {};
    is_reused_ = is_readable();
    http_parser_init(&parser_, HTTP_RESPONSE);
    parser_.data = this;
    last_sign_of_life_ = tool::async::clock_ms();
    longest_silence_ = get_network_options().silence_timeout;
    watch(longest_silence_);
    const tool::url& target = question_->target;
    if (!is_reused_ && !connect(target.host, target.port,
                                target.scheme == "https" ? std::make_unique<tls_session>(target.host) : nullptr))
        return fail_request(connecting_failed);
    write_question();
}

void http_connection::write_question() {
    tool::string head = question_->method + " " + question_->path() + " HTTP/1.1\r\n" +
                        "Host: " + host_header(question_->target) + "\r\n";
    for (const header_list::item& h : question_->headers) head += h.name + ": " + h.value + "\r\n";
    head += "\r\n";
    if (send(bytes_of(head))) send(question_->body);
}

// ---- The answer

const http_parser_settings& http_connection::parser_settings() {
    static const http_parser_settings settings = [] {
        http_parser_settings s;
        http_parser_settings_init(&s);
        s.on_header_field = [](http_parser* p, const char* text, size_t length) {
            http_connection& c = of(p);
            if (c.has_value_) c.store_header();
            c.header_name_ += tool::chars(text, length);
            return 0;
        };
        s.on_header_value = [](http_parser* p, const char* text, size_t length) {
            http_connection& c = of(p);
            c.has_value_ = true;
            c.header_value_ += tool::chars(text, length);
            return 0;
        };
        s.on_headers_complete = [](http_parser* p) { return of(p).on_head(); };
        s.on_body = [](http_parser* p, const char* data, size_t length) {
            http_connection& c = of(p);
            tool::array<tool::byte>& body = c.answer_.data;
            const bool is_too_long = size_t(body.size()) + length > tool::max_expanded_size;
            if (is_too_long || !c.request_->has_room(length)) return 1;
            body.push_range({reinterpret_cast<const tool::byte*>(data), length});
            c.request_->report_progress(body.size(), c.answer_.expected_length);
            return 0;
        };
        s.on_message_complete = [](http_parser* p) {
            // "Go on" and the like come before the answer.
            if (p->status_code / 100 == 1) return 0;
            of(p).has_answer_ = true;
            http_parser_pause(p, 1);  // nobody has asked for more
            return 0;
        };
        return s;
    }();
    return settings;
}

void http_connection::store_header() {
    answer_.headers.add(std::exchange(header_name_, {}), std::exchange(header_value_, {}));
    has_value_ = false;
}

int http_connection::on_head() {
    if (has_value_) store_header();
    if (parser_.status_code / 100 == 1) {
        answer_.headers.clear();
        return 0;
    }
    answer_.status = parser_.status_code;
    constexpr uint64_t unknown = UINT64_MAX;
    if (parser_.content_length != unknown) answer_.expected_length = int64_t(parser_.content_length);
    constexpr int has_no_body = 1;
    return question_->method == "HEAD" ? has_no_body : 0;
}

// Without bytes, the connection has ended; some answers do so, too.
void http_connection::read(tool::bytes data) {
    const size_t used =
        http_parser_execute(&parser_, &parser_settings(), reinterpret_cast<const char*>(data.data()), data.length());
    if (has_answer_) return finish(used == data.length() && !data.is_empty() && http_should_keep_alive(&parser_));
    if (HTTP_PARSER_ERRNO(&parser_) == HPE_OK && used == data.length() && !data.is_empty()) return;
    fail_request(unreadable_answer);
    close();
}

void http_connection::finish(bool is_reusable) {
    tool::handle<http_connection> keep(this);
    tool::handle<request> r = std::exchange(request_, nullptr);
    http_question q = *std::exchange(question_, std::nullopt);
    server_answer answer = std::move(answer_);
    if (is_reusable)
        take_next();
    else
        close();
    if (r->get_progress() != request::progress::pending) return;
    if (q.follow(*r, answer)) return ask(std::move(r), std::move(q));
    q.sign(answer);
    r->answered(std::move(answer));
}

// What waits here, or at another connection to the same server.
void http_connection::take_next() {
    while (http_connection* c = find(*dispatch_, [this](http_connection& other) {
               return other.origin_ == origin_ && !other.next_.empty();
           })) {
        waiting next = std::move(c->next_.front());
        c->next_.pop_front();
        if (next.asked_by->get_progress() == request::progress::pending)
            return begin(std::move(next.asked_by), std::move(next.question));
    }
    watch(kept_open);
}

// A server may have closed a connection just when it was used again; then it has seen nothing of the question.
void http_connection::fail_request(int code) {
    tool::handle<request> r = std::exchange(request_, nullptr);
    if (!r) return;
    http_question q = *std::exchange(question_, std::nullopt);
    const bool is_harmless = q.method == "GET" || q.method == "HEAD";
    if (is_reused_ && !has_heard_ && is_harmless) return ask(std::move(r), std::move(q), true);
    r->failed(code);
}

// ---- The stream

void http_connection::on_data(tool::bytes data) {
    last_sign_of_life_ = tool::async::clock_ms();
    has_heard_ = true;
    request_ ? read(data) : close();  // nobody has asked anything
}

void http_connection::on_written() { last_sign_of_life_ = tool::async::clock_ms(); }

void http_connection::on_error(int code) { fail_request(code); }

void http_connection::on_end() {
    if (request_) read({});
}

void http_connection::on_closed() {
    if (clock_) clock_->stop();
    for (waiting& next : std::exchange(next_, {})) ask(std::move(next.asked_by), std::move(next.question));
}

void http_connection::abandon(const request& r) {
    const tool::handle<http_connection> c =
        find(*r.owner_dispatch(), [&r](http_connection& c) { return c.request_ == &r; });
    if (c) c->stop();
}

void http_connection::stop() {
    request_ = nullptr;
    close();
}

// Closes the connection when it has been silent, or without a request, for that long.
void http_connection::watch(int milliseconds) {
    if (clock_) clock_->stop();
    clock_ = new tool::async::timer(
        dispatch_,
        [self = tool::weak_handle<http_connection>(this)] {
            tool::handle<http_connection> c = self.lock();
            if (!c) return;
            const int64_t left = c->last_sign_of_life_ + c->longest_silence_ - tool::async::clock_ms();
            if (c->request_ && left > 0) return c->watch(int(left));
            c->fail_request(UV_ETIMEDOUT);
            c->close();
        },
        milliseconds);
}

}  // namespace html
