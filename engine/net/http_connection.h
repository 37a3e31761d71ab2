// One connection of the engine's own client. It serves one request after the other.
#pragma once

#include "foundation/stream_connection.h"
#include "net/http_question.h"
#include "net/network_client.h"
#include "net/request.h"

#include <http_parser.h>

#include <deque>
#include <optional>

namespace html {

class http_connection final : public tool::resource_x<http_connection, tool::async::pipe_connection> {
public:
    // Asks the question on the request's own loop, over a connection that waits for one, or a new one.
    static void ask(tool::handle<request>, http_question, bool needs_new_connection = false);

    // Stops the connection that serves the request, which isn't completed.
    static void abandon(const request&);
    void stop() override;
    std::string_view class_name() const override { return "html.http_connection"; }

private:
    explicit http_connection(tool::async::dispatch*);

    static const http_parser_settings& parser_settings();
    static http_connection& of(http_parser* p) { return *static_cast<http_connection*>(p->data); }

    struct waiting {
        tool::handle<request> asked_by;
        http_question question;
    };

    static http_connection* find(tool::async::dispatch&, const std::function<bool(http_connection&)>&);
    void take_next();
    void begin(tool::handle<request>, http_question);
    void write_question();
    void read(tool::bytes);
    void store_header();
    int on_head();
    void finish(bool is_reusable);
    void fail_request(int code);
    void watch(int milliseconds);

    void on_data(tool::bytes) override;
    void on_written() override;
    void on_end() override;
    void on_closed() override;
    void on_error(int) override;

    tool::handle<request> request_;  // null while it waits for the next one
    std::optional<http_question> question_;
    std::deque<waiting> next_;  // when there are many connections to the server already
    tool::string origin_;
    server_answer answer_;
    tool::string header_name_, header_value_;
    http_parser parser_;
    bool has_value_ = false, is_reused_ = false, has_heard_ = false, has_answer_ = false;
    int64_t last_sign_of_life_ = 0;
    int longest_silence_ = 0;  // of a server that is asked
    tool::handle<tool::async::timer> clock_;
};

}  // namespace html
