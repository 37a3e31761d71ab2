// A client's WebSocket: whole messages over a connection that began as an HTTP request.
#pragma once

#include "foundation/stream_connection.h"
#include "foundation/url.h"

namespace html {

// On the thread of its dispatch, as all connections. `on_closed` comes last, whatever else has been told.
class websocket_connection : public tool::resource_x<websocket_connection, tool::async::pipe_connection> {
public:
    enum opcode { continuation = 0, text = 1, binary = 2, closing = 8, ping = 9, pong = 10 };

    explicit websocket_connection(tool::async::dispatch*);
    // "ws" or "wss". False when this failed at once. Servers ask in whose name: that of the page's own one, if any.
    bool open(const tool::url&, const tool::string& origin = {});
    // Waits until the server has agreed. False when nothing can be sent any more.
    bool send_frame(opcode, tool::bytes);
    // Why the server has ended it, as its last words say.
    static constexpr int no_reason = 1005, no_last_words = 1006;
    int closing_code() const { return closing_code_; }
    const tool::ustring& closing_reason() const { return closing_reason_; }
    std::string_view class_name() const override { return "http.websocket_connection"; }

protected:
    bool is_open() const { return is_open_; }  // the server has agreed
    virtual void on_opened() = 0;
    virtual void on_text(const tool::ustring&) = 0;
    virtual void on_binary(tool::bytes) = 0;
    virtual void on_failure(const tool::string& message) = 0;
    // Asked before more of a message is kept, however many others there are.
    virtual bool has_room(size_t /*bytes*/) const { return true; }

private:
    struct frame;

    void on_connected() override;
    void on_data(tool::bytes) override;
    void on_written() override;
    void on_end() override;
    void on_error(int) override;

    bool read_agreement();  // false while it isn't whole
    void read_frames();
    void take(const frame&);
    void deliver();
    void read_reason(tool::bytes);
    void refuse(const tool::string& message);

    tool::url target_;
    tool::string key_, origin_;
    bool is_open_ = false, has_ended_ = false;
    tool::array<tool::byte> input_;    // what isn't a whole frame yet
    tool::array<tool::byte> waiting_;  // frames from before the server has agreed
    tool::array<tool::byte> message_;
    int message_opcode_ = continuation;
    int closing_code_ = no_last_words;
    tool::ustring closing_reason_;
};

}  // namespace html
