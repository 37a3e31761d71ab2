// Work that a dispatch carries: connections to servers, and tasks on other threads.
#pragma once

#include "foundation/array.h"
#include "foundation/dispatch.h"
#include "foundation/name_lookup.h"
#include "foundation/text.h"

#include <deque>
#include <memory>

struct uv_work_s;

namespace tool::async {

// What stands between the bytes of a connection and those on the wire, as TLS does.
class stream_cipher {
public:
    virtual ~stream_cipher() = default;
    // Each appends what has to go to the peer, and answers false when the connection can't go on.
    // The handshake begins with a call without bytes.
    virtual bool receive(bytes wire, array<byte>& plain, array<byte>& to_peer) = 0;
    virtual bool send(bytes plain, array<byte>& to_peer) = 0;
    virtual bool is_ready() const = 0;                // the handshake is done
    virtual bool has_ended() const { return false; }  // the peer says no more, though it may still listen
};

// A client's stream of bytes over TCP. All of it happens on the thread that pumps its dispatch, which holds it until
// it is closed. Every failure is told once by `on_error`, and closes it.
class pipe_connection : public resource_x<pipe_connection, entity> {
public:
    // Connections that can't be made, whatever the reason; other codes are those of libuv.
    static constexpr int connecting_failed = 495;

    explicit pipe_connection(dispatch* d) : resource_x(d) {}
    ~pipe_connection() override;

    // False when this failed at once; the error has been told then.
    bool connect(const string& host, int port, std::unique_ptr<stream_cipher> = nullptr);
    // Written in the order of the calls, also those from before the connection stands.
    // Answers the length, or 0 when nothing can be sent any more.
    int send(bytes);
    virtual void close();

    void stop() override { close(); }
    bool is_active() const override { return state_ > state::idle && state_ < state::closing; }
    bool is_finished() const override { return state_ == state::idle || state_ == state::closed; }
    bool is_readable() const { return state_ == state::connected; }
    size_t waiting_bytes() const;  // that nobody has begun to write
    bool is_writable() const { return state_ == state::connected || state_ == state::connecting; }

    std::string_view class_name() const override { return "tool.pipe_connection"; }

protected:
    virtual void on_connected() {}
    virtual void on_data(bytes) {}
    virtual void on_written() {}  // after each buffer that was sent
    virtual void on_end() {}      // the peer has closed it
    virtual void on_closed() {}
    virtual void on_error(int) {}

private:
    enum class state { idle, resolving, connecting, connected, closing, closed };
    struct socket;
    struct writing;

    bool open_socket();
    void resolved(int status, addrinfo*);
    void try_next_address();
    void connected(int status);
    void received(bytes);
    void write_next();
    bool write(array<byte>, bool is_buffer_of_sender);
    void end();
    bool fail(int code);  // false

    state state_ = state::idle;
    socket* socket_ = nullptr;  // freed when libuv has closed it
    std::unique_ptr<name_lookup> lookup_;
    addrinfo* addresses_ = nullptr;
    addrinfo* next_address_ = nullptr;
    std::unique_ptr<stream_cipher> cipher_;
    array<byte> input_;
    std::deque<array<byte>> pending_;
    bool is_writing_ = false;
};

// Blocking work, done on a thread of its own.
class task : public resource_x<task, entity> {
public:
    explicit task(dispatch* d) : resource_x(d) {}
    void start();
    // Before the work has begun; later it is left to end by itself.
    void stop() override;
    bool is_active() const override { return !done_; }
    bool is_finished() const override { return done_; }

protected:
    virtual void run() = 0;  // on the other thread
    // On the thread of the dispatch, also for a task that was stopped before it ran. Doesn't come any more when the
    // dispatch was closed while it ran.
    virtual void on_done() {}

private:
    uv_work_s* work_ = nullptr;
    bool done_ = false;
};

}  // namespace tool::async
