#include "foundation/stream_connection.h"

#include <gtest/gtest.h>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>

namespace {

using namespace tool;
using namespace tool::async;

// Answers one client: everything comes back with a ">" before it, until "bye".
class echo_server {
public:
    explicit echo_server(bool listens = true) : listener_(::socket(AF_INET, SOCK_STREAM, 0)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        bind(listener_, reinterpret_cast<sockaddr*>(&address), size);
        getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
        if (!listens) return;
        listen(listener_, 5);
        thread_ = std::thread([this] {
            int client = accept(listener_, nullptr, nullptr);
            char data[1000];
            for (ssize_t got; (got = ::recv(client, data, sizeof data, 0)) > 0;) {
                std::string answer = ">" + std::string(data, size_t(got));
                ::send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
                if (answer.ends_with("bye")) break;
            }
            ::close(client);
        });
    }
    ~echo_server() {
        shutdown(listener_, SHUT_RDWR);
        if (thread_.joinable()) thread_.join();
        ::close(listener_);
    }
    int port;

private:
    int listener_;
    std::thread thread_;
};

struct client : pipe_connection {
    using pipe_connection::pipe_connection;
    bytes bytes_of(const std::string& s) { return {reinterpret_cast<const byte*>(s.data()), s.size()}; }
    int say(const std::string& s) { return send(bytes_of(s)); }

    void on_connected() override { log += "connected "; }
    void on_data(bytes b) override {
        heard.append(reinterpret_cast<const char*>(b.data()), b.length());
        if (heard.ends_with("two")) say("bye");
    }
    void on_written() override { log += "written "; }
    void on_closed() override { log += "closed "; }
    void on_error(int code) override { log += "error " + std::to_string(code) + " "; }
    std::string log, heard;
};

void pump_until_finished(dispatch& d, const entity& e) {
    for (int64_t end = clock_ms() + 5000; !e.is_finished() && clock_ms() < end;) {
        d.wait(1000);
        d.pump();
    }
}

TEST(StreamConnection, TalksToAServer) {
    echo_server server;
    handle<dispatch> d = new dispatch;
    handle<client> c = new client(d.get());
    c->close();
    ASSERT_TRUE(c->connect("localhost", server.port));
    EXPECT_EQ(c->say("one"), 3);
    EXPECT_EQ(c->say("two"), 3);
    pump_until_finished(*d, *c);
    EXPECT_EQ(c->log, "connected written written written closed ");
    std::erase(c->heard, '>');
    EXPECT_EQ(c->heard, "onetwobye");
    EXPECT_EQ(c->say("more"), 0);
    d->pump();
    EXPECT_EQ(c->ref_count(), 1) << "its dispatch has let go of it";
}

TEST(StreamConnection, TellsWhatFailed) {
    echo_server deaf(false);
    handle<dispatch> d = new dispatch;
    handle<client> refused = new client(d.get()), unknown = new client(d.get());
    EXPECT_TRUE(refused->connect("127.0.0.1", deaf.port));
    pump_until_finished(*d, *refused);
    EXPECT_EQ(refused->log, "error 495 closed ");
    unknown->connect("no such host", 80);
    pump_until_finished(*d, *unknown);
    EXPECT_TRUE(unknown->log.starts_with("error -30")) << unknown->log;
}

TEST(StreamConnection, EndsWithItsDispatch) {
    echo_server server;
    handle<client> open, resolving;
    {
        handle<dispatch> d = new dispatch;
        open = new client(d.get());
        resolving = new client(d.get());
        open->connect("127.0.0.1", server.port);
        while (open->log.empty()) d->wait(1000), d->pump();
        resolving->connect("localhost", server.port);
    }
    EXPECT_EQ(open->log, "connected closed ");
    EXPECT_EQ(resolving->log, "closed ");
}

// Turns letters' cases, after a handshake of one word.
struct case_cipher : stream_cipher {
    bool receive(bytes wire, array<byte>& plain, array<byte>& to_peer) override {
        if (wire.is_empty()) return to_peer.push_range(array<byte>{'H', 'i'}), true;
        if (std::exchange(ready, true)) return send(wire, plain);
        return wire.length() == 3;
    }
    bool send(bytes from, array<byte>& to) override {
        for (byte b : from) to.push(b ^ 0x20);
        return true;
    }
    bool is_ready() const override { return ready; }
    bool ready = false;
};

TEST(StreamConnection, SpeaksThroughACipher) {
    echo_server server;
    handle<dispatch> d = new dispatch;
    handle<client> c = new client(d.get());
    c->connect("127.0.0.1", server.port, std::make_unique<case_cipher>());
    c->say("BYE");
    pump_until_finished(*d, *c);
    EXPECT_EQ(c->log, "connected written closed ");
    EXPECT_EQ(c->heard,
              "\x1E"
              "BYE");
}

struct work : task {
    using task::task;
    void run() override { ran_on = std::this_thread::get_id(); }
    void on_done() override { done_on = std::this_thread::get_id(); }
    std::thread::id ran_on, done_on;
};

TEST(Task, RunsOnAnotherThread) {
    handle<dispatch> d = new dispatch;
    handle<work> w = new work(d.get());
    w->start();
    pump_until_finished(*d, *w);
    EXPECT_NE(w->ran_on, std::thread::id());
    EXPECT_NE(w->ran_on, std::this_thread::get_id());
    EXPECT_EQ(w->done_on, std::this_thread::get_id());
}

}  // namespace
