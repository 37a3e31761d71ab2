/*
 * Runs TCP connections and background tasks on libuv's loop. A connection resolves its host, tries
 * the addresses in turn, passes through the cipher's handshake if it has one, and then writes its
 * queued buffers one at a time. Each block given to libuv holds a handle to its connection or
 * task, which keeps it alive until the callback has run. Callbacks may come after close(), so they
 * check the state, or whether the socket is still the current one, before they act.
 */
#include "foundation/stream_connection.h"

#include <netdb.h>
#include <uv.h>

namespace tool::async {

// Whatever libuv works on lies in blocks of its own, which hold the connection and go when libuv is done with them.

struct pipe_connection::socket {
    uv_tcp_t tcp;
    handle<pipe_connection> owner;

    static socket& of(uv_handle_t* h) { return *static_cast<socket*>(h->data); }
    void close() {
        // libuv uses the block until this callback, so it can't be freed earlier. Its handle may
        // be the last one to the connection, which therefore lives until the callback returns.
        uv_close(reinterpret_cast<uv_handle_t*>(&tcp), [](uv_handle_t* h) {
            std::unique_ptr<socket> closed(&of(h));
            pipe_connection& c = *closed->owner;
            if (c.socket_ != closed.get()) return;  // of an address that didn't answer
            c.socket_ = nullptr;
            c.on_closed();
            c.state_ = state::closed;
        });
    }
};

struct pipe_connection::writing {
    uv_write_t request;
    handle<pipe_connection> owner;
    // uv_write doesn't copy the bytes, so they stay here until its callback.
    array<byte> data;
    // False for what the cipher sends on its own, such as its handshake; that neither calls
    // on_written() nor moves the queue on.
    bool is_buffer_of_sender;
};

namespace {

struct connecting {
    uv_connect_t request;
    handle<pipe_connection> owner;
};

}  // namespace

pipe_connection::~pipe_connection() {
    if (addresses_) freeaddrinfo(addresses_);
}

bool pipe_connection::fail(int code) {
    // Closing ends the active states, so a later failure isn't told again. If on_error() closes
    // the connection itself, the close() below does nothing.
    if (!is_active()) return false;
    on_error(code);
    close();
    return false;
}

void pipe_connection::end() {
    if (!is_active()) return;
    on_end();
    close();
}

bool pipe_connection::open_socket() {
    socket_ = new socket{{}, this};
    int error = uv_tcp_init(get_loop(), &socket_->tcp);
    if (error) {
        // A handle that failed to initialise isn't known to the loop, so it is deleted instead of
        // closed.
        delete std::exchange(socket_, nullptr);
        return fail(error);
    }
    socket_->tcp.data = socket_;
    return true;
}

bool pipe_connection::connect(const string& host, int port, std::unique_ptr<stream_cipher> cipher) {
    // Who connects again whenever it is closed, would do so for ever.
    if (state_ != state::idle || !dispatch_ || dispatch_->is_closed()) return false;
    // on_error() may drop the last other handle when opening the socket fails. The state is set
    // before that, because fail() does nothing while idle.
    handle<pipe_connection> keep(this);
    state_ = state::resolving;
    cipher_ = std::move(cipher);
    // Opened before the lookup, since its handle to the connection keeps that alive while the name
    // is resolved.
    if (!open_socket()) return false;
    addrinfo wanted{};
    wanted.ai_socktype = SOCK_STREAM;  // else each address comes once for each kind of socket
    wanted.ai_flags = AI_IDN;
    const string service = std::to_string(port).c_str();
    lookup_ = std::make_unique<name_lookup>(get_loop(), host, service, wanted, [this](int status, addrinfo* found) {
        handle<pipe_connection>(this)->resolved(status, found);
    });
    return true;
}

void pipe_connection::resolved(int status, addrinfo* found) {
    // Kept before the status is looked at, because the destructor frees the list.
    addresses_ = next_address_ = found;
    if (status < 0) return void(fail(status));
    if (!found) return close();
    state_ = state::connecting;
    try_next_address();
}

void pipe_connection::try_next_address() {
    while (next_address_) {
        // Moves on before the attempt, so no address is tried twice. When libuv refuses at once,
        // no callback comes; the request is deleted and the loop goes on with the same socket.
        const sockaddr* address = std::exchange(next_address_, next_address_->ai_next)->ai_addr;
        auto* tried = new connecting{{}, this};
        tried->request.data = tried;
        int error = uv_tcp_connect(&tried->request, &socket_->tcp, address, [](uv_connect_t* r, int status) {
            std::unique_ptr<connecting> answered(static_cast<connecting*>(r->data));
            // An answer to a socket that was given up comes too.
            if (answered->owner->socket_ && r->handle == reinterpret_cast<uv_stream_t*>(&answered->owner->socket_->tcp))
                answered->owner->connected(status);
        });
        if (!error) return;
        delete tried;
    }
    fail(connecting_failed);
}

void pipe_connection::connected(int status) {
    if (state_ != state::connecting) return;
    if (status < 0 && next_address_) {
        // Cleared before closing, so that the close callback sees a socket that isn't current and
        // leaves the connection open. With two addresses, the first refusal leads here; after the
        // second next_address_ is null, and connecting_failed is told once.
        std::exchange(socket_, nullptr)->close();
        if (open_socket()) try_next_address();
        return;
    }
    if (status < 0) return void(fail(connecting_failed));
    int error = uv_read_start(
        reinterpret_cast<uv_stream_t*>(&socket_->tcp),
        [](uv_handle_t* h, size_t size, uv_buf_t* buffer) {
            // All reads share this buffer, so without a cipher the bytes given to on_data() hold
            // only until the next read.
            array<byte>& input = socket::of(h).owner->input_;
            input.resize(int(size));
            *buffer = uv_buf_init(reinterpret_cast<char*>(input.data()), unsigned(size));
        },
        [](uv_stream_t* stream, ssize_t count, const uv_buf_t*) {
            // Keeps the connection while its callbacks run, as they may close it. A count of 0
            // means that there was nothing to read, not the end.
            handle<pipe_connection> c = socket::of(reinterpret_cast<uv_handle_t*>(stream)).owner;
            if (count == UV_EOF)
                c->state_ == state::connected ? c->end() : void(c->fail(connecting_failed));
            else if (count < 0)
                c->fail(int(count));
            else if (count > 0)
                c->received({c->input_.data(), size_t(count)});
        });
    if (error) return void(fail(error));
    // The state stays `connecting` until the cipher is ready, which holds back the queue in
    // write_next().
    if (cipher_) return received({});  // the handshake comes first
    state_ = state::connected;
    on_connected();
    write_next();
}

void pipe_connection::received(bytes data) {
    if (!is_active()) return;
    if (!cipher_) return on_data(data);
    array<byte> plain, to_peer;
    bool can_go_on = cipher_->receive(data, plain, to_peer);
    // The peer is told why, too.
    if (!to_peer.is_empty() && !write(std::move(to_peer), false)) return;
    if (!can_go_on) return void(fail(state_ == state::connecting ? connecting_failed : UV_EPROTO));
    if (state_ == state::connecting && cipher_->is_ready()) {
        state_ = state::connected;
        on_connected();
        write_next();
    }
    // One read can finish the handshake and bring the first data, so on_connected() comes before
    // on_data(). It may have closed the connection, hence the second check.
    if (!plain.is_empty() && is_active()) on_data(plain);
    if (cipher_->has_ended()) end();
}

int pipe_connection::send(bytes data) {
    if (!is_active() || data.is_empty()) return 0;
    handle<pipe_connection> keep(this);
    // Before the connection stands the bytes wait here, and their length is answered all the same.
    // Before connect() the state is idle, and the answer is 0.
    pending_.emplace_back(data);
    write_next();
    return is_active() ? int(data.length()) : 0;
}

size_t pipe_connection::waiting_bytes() const {
    // The buffer being written has left the queue: after sends of 10, 20 and 30 bytes on an idle
    // connected socket this gives 50 until the first is done.
    size_t sum = 0;
    for (const array<byte>& data : pending_) sum += size_t(data.size());
    return sum;
}

void pipe_connection::write_next() {
    if (state_ != state::connected || is_writing_ || pending_.empty()) return;
    array<byte> next = std::move(pending_.front());
    pending_.pop_front();
    if (cipher_) {
        array<byte> to_peer;
        // Encrypted only when its turn comes, so the cipher sees the buffers in the order in which
        // they go out.
        if (!cipher_->send(next, to_peer)) return void(fail(UV_EPROTO));
        next = std::move(to_peer);
    }
    is_writing_ = write(std::move(next), true);
}

bool pipe_connection::write(array<byte> data, bool is_buffer_of_sender) {
    auto* w = new writing{{}, this, std::move(data), is_buffer_of_sender};
    w->request.data = w;
    uv_buf_t buffer = uv_buf_init(reinterpret_cast<char*>(w->data.data()), unsigned(w->data.size()));
    get_loop();  // wakes the thread, should it sleep
    int error =
        uv_write(&w->request, reinterpret_cast<uv_stream_t*>(&socket_->tcp), &buffer, 1, [](uv_write_t* r, int status) {
            std::unique_ptr<writing> written(static_cast<writing*>(r->data));
            pipe_connection& c = *written->owner;
            // Closing the socket cancels its writes, and their callbacks still come, with an error
            // that isn't to be told.
            if (!c.is_active()) return;
            if (status < 0) return void(c.fail(status));
            if (!written->is_buffer_of_sender) return;
            // Called while is_writing_ is still set, so what it sends joins the end of the queue
            // instead of overtaking it.
            c.on_written();
            c.is_writing_ = false;
            c.write_next();
        });
    if (!error) return true;
    delete w;
    return fail(error);
}

void pipe_connection::close() {
    if (!is_active()) return;
    // Set first, so that calls made from here on find the connection inactive. Buffers still in
    // the queue are dropped.
    state_ = state::closing;
    lookup_ = nullptr;
    pending_.clear();
    if (socket_)
        socket_->close();
    else
        state_ = state::closed;  // libuv had no socket for it
}

void task::start() {
    if (!dispatch_ || dispatch_->is_closed()) {
        // Neither run() nor on_done() is called then.
        done_ = true;
        return;
    }
    struct running {
        uv_work_t request;
        handle<task> owner;
    };
    auto* work = new running{{}, this};
    work->request.data = work;
    work_ = &work->request;
    uv_queue_work(
        get_loop(), work_, [](uv_work_t* r) { static_cast<running*>(r->data)->owner->run(); },
        [](uv_work_t* r, int) {
            std::unique_ptr<running> finished(static_cast<running*>(r->data));
            task& t = *finished->owner;
            // The request is freed with `finished`, so stop() must not find it any more. The
            // status isn't looked at, because a cancelled task ends here too.
            t.work_ = nullptr;
            if (t.dispatch_) t.on_done();
            t.done_ = true;
        });
}

void task::stop() {
    // libuv refuses to cancel work that has begun, and then this changes nothing.
    if (work_) uv_cancel(reinterpret_cast<uv_req_t*>(work_));
}

}  // namespace tool::async
