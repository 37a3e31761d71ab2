// Messages from a server, in the pieces that it makes of them, and what it hears in between.
#include "net/websocket_connection.h"

#include "foundation/dispatch.h"
#include "foundation/text_convert.h"
#include "tests/net/test_server.h"

#include <gtest/gtest.h>

namespace html {
namespace {

// Writes each event into one text, so that a test can compare what happened and in which order.
struct client final : websocket_connection {
    using websocket_connection::websocket_connection;
    void on_opened() override { log += "opened "; }
    void on_text(const tool::ustring& text) override {
        log += "text:" + std::string(tool::utf8::from_wchars(text).view()) + " ";
    }
    void on_binary(tool::bytes data) override { log += "binary:" + std::to_string(data.length()) + " "; }
    void on_failure(const tool::string& message) override { log += "error:" + std::string(message.view()) + " "; }
    void on_closed() override { log += "closed"; }
    std::string log;
};

// Talks until the connection is closed; answers what the client has heard.
std::string talk(const tests::server& s, const std::string& said = {}) {
    tool::handle<tool::async::dispatch> loop = new tool::async::dispatch;
    tool::handle<client> c = new client(loop.get());
    c->open(tool::url("ws://localhost:" + tool::string(std::to_string(s.port)) + "/chat"));
    if (!said.empty())
        c->send_frame(websocket_connection::text, {reinterpret_cast<const tool::byte*>(said.data()), said.size()});
    for (int64_t end = tool::async::clock_ms() + 5000; !c->is_finished() && tool::async::clock_ms() < end;) {
        loop->wait(1000);
        loop->pump();
    }
    return c->log;
}

// The frames that a client has sent, without their masks.
std::string unmask(std::string frames) {
    std::string out;
    // Each frame is two bytes of head, four of mask, then the data, each byte XORed with mask byte
    // i % 4. Lengths from 126 on would need a longer head, so this reads short frames only.
    for (size_t at = 0; at + 6 <= frames.size();) {
        const size_t length = size_t(frames[at + 1] & 0x7F);
        out += std::to_string(frames[at] & 15) + ":";
        for (size_t i = 0; i < length; ++i) out += char(frames[at + 6 + i] ^ frames[at + 2 + i % 4]);
        out += " ";
        at += 6 + length;
    }
    return out;
}

TEST(WebSocket, TakesMessagesInPieces) {
    // 0x82 is a whole binary message. A length of 0x7E means that two bytes with the real one
    // follow, 0x0100 = 256; 0x7F means eight, here 0x10000 = 65536. The sizes are passed because
    // the literals contain zero bytes.
    const std::string long_one = std::string("\x82\x7E\x01\x00", 4) + std::string(256, 'x'),
                      longer = std::string("\x82\x7F\0\0\0\0\0\1\0\0", 10) + std::string(65536, 'x');
    tests::server s([&](const std::string& request) {
        // One text comes as "on", "e " and "g", with a ping between the first two pieces. The last
        // piece is masked, hence 'a' ^ 'g'. The mask "abcd" is a literal of its own, since its
        // letters would otherwise be read as part of the hex escape before it.
        return tests::accept_websocket(request) + "\x01\x02on" + "\x89\x02hi" + std::string("\x00\x02", 2) + "e " +
               "\x80\x81" + "abcd" + char('a' ^ 'g') + long_one + longer + "\x88\x02\x03\xE8";
    });
    EXPECT_EQ(talk(s, "first"), "opened text:one g binary:256 binary:65536 closed");
    // The server records the frames only after it has seen the client go, which may be later than
    // the end of talk.
    for (int64_t end = tool::async::clock_ms() + 5000; s.requests().size() < 2 && tool::async::clock_ms() < end;)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    // The ping is answered by a pong, opcode 10, with the same data, and the close by a close with
    // the same code, 0x03E8 = 1000.
    EXPECT_EQ(unmask(s.requests().back()), "1:first 10:hi 8:\x03\xE8 ");
}

TEST(WebSocket, TellsWhatFailed) {
    // A path that isn't empty means that the handshake succeeds first and sent follows as frames;
    // otherwise sent is the whole answer. An empty answer just ends the connection.
    const struct {
        std::string path, sent, log;
    } rows[] = {
        {"", "HTTP/1.1 200 OK\r\n\r\n", "error:got bad status connecting to ADDRESS: HTTP/1.1 200 OK closed"},
        {"", "HTTP/1.1 101 Yes\r\nSec-WebSocket-Accept: wrong\r\n\r\n",
         "error:got bad status connecting to ADDRESS: HTTP/1.1 101 Yes closed"},
        {"", "", "error:data reading error closed"},
        {"ok", "\x81\x01\xFF", "opened error:invalid utf-8 sequence closed"},
        {"ok", "\x83\x01x", "opened error:unexpected websocket message, opcode 3 (0x3) closed"},
    };
    for (const auto& row : rows) {
        tests::server s([&](const std::string& request) {
            return (row.path.empty() ? "" : tests::accept_websocket(request)) + row.sent;
        });
        std::string log = row.log;
        // The port is known only once the server runs, so the address is filled in here.
        if (size_t at = log.find("ADDRESS"); at != log.npos)
            log.replace(at, 7, "ws://localhost:" + std::to_string(s.port) + "/chat");
        EXPECT_EQ(talk(s), log);
    }
}

}  // namespace
}  // namespace html
