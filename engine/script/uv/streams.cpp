/*
 * Gives scripts TCP sockets, pipes and terminals over one class, which keeps the libuv handle of
 * its kind in a union. A factory makes the stream and then opens it; only then do the other calls
 * have a native handle to work on. Reads and accepts wait in promises kept by the stream, one of
 * each at a time, and libuv's callbacks settle them. Writes, shutdowns and connections carry a
 * request of their own instead, so several writes may be under way. Closing ends the waiting
 * promises and gives a terminal its ordinary mode back.
 */
#include "script/uv/streams.h"

#include "script/uv/pipe_names.h"
#include "script/uv/socket_addresses.h"

namespace qjs {

// ---- Native streams

int stream::open_tcp(int family) {
    return open([&](uv_loop_t* l, any_stream* s) { return uv_tcp_init_ex(l, &s->tcp, unsigned(family)); });
}
int stream::open_pipe() {
    return open([](uv_loop_t* l, any_stream* s) { return uv_pipe_init(l, &s->pipe, 0); });
}
int stream::open_terminal(int descriptor) {
    return open([&](uv_loop_t* l, any_stream* s) { return uv_tty_init(l, &s->tty, descriptor, 0); });
}

// libuv reads until it is stopped, so this starts it and received() stops it after the first
// result. A second read while one waits fails with UV_EBUSY, because there is a single promise and
// a single chunk.
hvalue stream::read(call& c, size_t most) {
    require_open();
    if (reading_.is_waiting()) throw system_error(UV_EBUSY);
    chunk_size_ = most;
    checked(uv_read_start(
        &native.stream,
        [](uv_handle_t* h, size_t, uv_buf_t* buffer) {
            auto& s = static_cast<stream&>(owner_of(h));
            // This runs before each receipt. A block that can't grow to chunk_size_ gives libuv an
            // empty buffer, which it reports to received() as UV_ENOBUFS, so the promise is
            // rejected.
            s.chunk_ = new byte_block;
            *buffer = s.chunk_->resize(s.chunk_size_) ? s.chunk_->as_buffer() : uv_buf_init(nullptr, 0);
        },
        [](uv_stream_t* h, ssize_t count, const uv_buf_t*) { static_cast<stream&>(owner_of(h)).received(count); }));
    return reading_.start(c.context, c.self);
}

void stream::received(ssize_t count) {
    const tool::handle<byte_block> chunk = std::exchange(chunk_, nullptr);
    if (count == 0) return;  // nothing came, and more may
    // Stopped before the promise settles: data that comes while no read waits stays with the
    // system, which slows the sender down.
    uv_read_stop(&native.stream);
    if (count == UV_EOF) return reading_.resolve();
    if (count < 0) return reading_.reject([=](const xcontext& c) { return make_system_error(c, int(count)); });
    chunk->resize(size_t(count));
    reading_.resolve([chunk](const xcontext& c) { return byte_block::to_script(c, chunk); });
}

void stream::listen(int backlog) {
    require_open();
    checked(uv_listen(&native.stream, backlog,
                      [](uv_stream_t* server, int status) { static_cast<stream&>(owner_of(server)).called(status); }));
}

// libuv tells once of who calls, and of the next one when this one was accepted.
void stream::called(int status) {
    // A caller nobody waits for is only noted. It stays in libuv's hands until accept() finds the
    // note and calls this again with 0.
    if (status == 0 && !accepting_.is_waiting()) {
        has_caller_ = true;
        return;
    }
    // take_caller() may change status, so a failed uv_accept also ends in the rejection below.
    const tool::handle<stream> caller = status < 0 ? nullptr : take_caller(status);
    if (status < 0)
        accepting_.reject([status](const xcontext& c) { return make_system_error(c, status); });
    else
        accepting_.resolve([caller](const xcontext& c) { return hvalue(wrap(c, caller)); });
}

tool::handle<stream> stream::take_caller(int& status) {
    // uv_accept needs an initialized handle of the listener's kind to put the connection in. On
    // failure that handle is closed, and the negative code goes back through status.
    tool::handle<stream> caller = new stream(dispatch_, is);
    status = is == kind::pipe ? caller->open_pipe() : caller->open_tcp();
    if (!status) status = uv_accept(&native.stream, &caller->native.stream);
    if (status) caller->close();
    return caller;
}

hvalue stream::accept(call& c) {
    require_open();
    if (accepting_.is_waiting()) throw system_error(UV_EBUSY);
    // The promise must be waiting before called() runs; otherwise called() would only set
    // has_caller_ again and this promise would stay unsettled.
    hvalue promise = accepting_.start(c.context, c.self);
    if (std::exchange(has_caller_, false)) called(0);
    return promise;
}

void stream::require(kind wanted) {
    if (is != wanted) throw om::type_error("a stream of another kind");
    require_open();
}

void stream::set_mode(int mode) {
    require(kind::terminal);
    checked(uv_tty_set_mode(&native.tty, uv_tty_mode_t(mode)));
    // Remembered so that on_closing() restores the terminal only if its mode was changed; setting
    // the normal mode clears it.
    has_mode_ = mode != UV_TTY_MODE_NORMAL;
}

void stream::on_closing() {
    if (has_mode_) uv_tty_set_mode(&native.tty, UV_TTY_MODE_NORMAL);
    // A read or an accept that still waits has no more data or callers to expect, so it is
    // fulfilled here without a value.
    reading_.resolve();
    accepting_.resolve();
}

// ---- Members

namespace {

constexpr int usual_chunk = 65536, usual_backlog = 511;

hvalue read(call& c, stream& s, std::optional<byte_count> most) {
    return s.read(c, most.value_or(byte_count{usual_chunk}).value);
}

hvalue write(call& c, stream& s, sent_bytes data) {
    s.require_open();
    // What the system takes at once isn't copied.
    const uv_buf_t all = uv_buf_init(reinterpret_cast<char*>(const_cast<tool::byte*>(data.data())), data.size());
    // Answers the number of bytes taken or a negative code. Of 100 bytes with 30 taken, the other
    // 70 go into a request; a negative code sends all 100 that way, and uv_write then reports an
    // error that lasts. No data counts as done at once.
    const int taken = data.is_empty() ? 0 : uv_try_write(&s.native.stream, &all, 1);
    if (taken == int(data.size())) return settled_promise(c.context);
    return promised_request<uv_write_t>::begin(c, data.skip(size_t(std::max(taken, 0))), [&](auto& request, auto end) {
        // uv_write doesn't copy the bytes, so they must live in the request until its callback;
        // the uv_buf_t itself may go as soon as the call returns.
        const uv_buf_t rest = uv_buf_init(reinterpret_cast<char*>(request.data.data()), unsigned(request.data.size()));
        return uv_write(&request.native, &s.native.stream, &rest, 1, end);
    });
}

hvalue shut_down(call& c, stream& s) {
    s.require_open();
    return promised_request<uv_shutdown_t>::begin(
        c, {}, [&](auto& request, auto end) { return uv_shutdown(&request.native, &s.native.stream, end); });
}

int descriptor(stream& s) { return s.descriptor(); }

void listen(stream& s, std::optional<int> backlog) { s.listen(backlog.value_or(usual_backlog)); }
hvalue accept(call& c, stream& s) { return s.accept(c); }
void close(stream& s) { s.close(); }

// ---- TCP

tool::handle<stream> opened(tool::handle<stream> made, int status, const char* kind) {
    if (status) throw om::error(tool::string("couldn't initialize ") + kind + " handle");
    return made;
}

tool::handle<stream> make_tcp(const xcontext& c, std::optional<int> family) {
    const tool::handle<stream> made = new stream(loop_for_handles(c), stream::kind::tcp);
    // Scripts give the documented family, so 23 becomes AF_INET6. Left out, it is 0, for which
    // libuv makes no socket until an address says which family is needed.
    return opened(made, made->open_tcp(system_family(family.value_or(0))), "TCP");
}

hvalue connect_tcp(call& c, stream& s, socket_address server) {
    s.require(stream::kind::tcp);
    return promised_request<uv_connect_t>::begin(
        c, {}, [&](auto& request, auto end) { return uv_tcp_connect(&request.native, &s.native.tcp, server, end); });
}

void bind_tcp(stream& s, socket_address own, std::optional<int> flags) {
    s.require(stream::kind::tcp);
    checked(uv_tcp_bind(&s.native.tcp, own, unsigned(flags.value_or(0))));
}

// Ask is uv_tcp_getsockname or uv_tcp_getpeername. The size goes in as the room in storage, which
// fits either family, and comes back as the length used.
template <auto Ask>
socket_address tcp_address(stream& s) {
    s.require(stream::kind::tcp);
    socket_address found;
    int size = sizeof found.storage;
    checked(Ask(&s.native.tcp, found, &size));
    return found;
}

constinit const auto tcp_members =
    members(tag("TCP"), method<close>("close", 0), method<read>("read", 1), method<write>("write", 1),
            method<shut_down>("shutdown", 0), method<descriptor>("fileno", 0), method<listen>("listen", 1),
            method<accept>("accept", 0), method<tcp_address<uv_tcp_getsockname>>("getsockname", 0),
            method<tcp_address<uv_tcp_getpeername>>("getpeername", 0), method<connect_tcp>("connect", 1),
            method<bind_tcp>("bind", 1));
constinit const auto tcp_statics = functions(constant("IPV6ONLY", UV_TCP_IPV6ONLY, 0));

// ---- Pipes

tool::handle<stream> make_pipe(const xcontext& c) {
    const tool::handle<stream> made = new stream(loop_for_handles(c), stream::kind::pipe);
    return opened(made, made->open_pipe(), "Pipe");
}

hvalue connect_pipe(call& c, stream& s, tool::string name) {
    s.require(stream::kind::pipe);
    const tool::string path = pipe_path(name);
    return promised_request<uv_connect_t>::begin(c, {}, [&](auto& request, auto end) {
        uv_pipe_connect(&request.native, &s.native.pipe, path.c_str(), end);
        return 0;  // what is wrong is told at the end
    });
}

void bind_pipe(stream& s, tool::string name) {
    s.require(stream::kind::pipe);
    const tool::string path = pipe_path(name);
    // Has to come before binding: a socket file that still lies there makes uv_pipe_bind fail, as
    // the address counts as in use.
    remove_dead_pipe(path);
    checked(uv_pipe_bind(&s.native.pipe, path.c_str()));
}

template <auto Ask>
tool::string pipe_address(stream& s) {
    s.require(stream::kind::pipe);
    char path[1024];  // the system's own limit is lower
    size_t size = sizeof path;
    // The size goes in as the room and comes back as the length without the terminator, so the
    // text is built from that length.
    checked(Ask(&s.native.pipe, path, &size));
    return {path, size};
}

constinit const auto pipe_members =
    members(tag("Pipe"), method<close>("close", 0), method<read>("read", 1), method<write>("write", 1),
            method<descriptor>("fileno", 0), method<listen>("listen", 1), method<accept>("accept", 0),
            method<pipe_address<uv_pipe_getsockname>>("getsockname", 0),
            method<pipe_address<uv_pipe_getpeername>>("getpeername", 0), method<connect_pipe>("connect", 1),
            method<bind_pipe>("bind", 1));

// ---- Terminals

tool::handle<stream> make_terminal(const xcontext& c, int descriptor) {
    const tool::handle<stream> made = new stream(loop_for_handles(c), stream::kind::terminal);
    return opened(made, made->open_terminal(descriptor), "TTY");
}

void set_mode(stream& s, int mode) { s.set_mode(mode); }

hvalue window_size(const xcontext& c, stream& s) {
    s.require(stream::kind::terminal);
    int width = 0, height = 0;
    checked(uv_tty_get_winsize(&s.native.tty, &width, &height));
    hvalue size(JS_NewObjectProto(c, JS_NULL));
    JS_DefinePropertyValueStr(c, size.get(), "width", JS_NewInt32(c, width), JS_PROP_C_W_E);
    JS_DefinePropertyValueStr(c, size.get(), "height", JS_NewInt32(c, height), JS_PROP_C_W_E);
    return size;
}

constinit const auto terminal_members =
    members(tag("TTY"), method<close>("close", 0), method<read>("read", 1), method<write>("write", 1),
            method<descriptor>("fileno", 0), method<set_mode>("setMode", 1), method<window_size>("getWinSize", 0));
constinit const auto terminal_statics =
    functions(constant("MODE_NORMAL", UV_TTY_MODE_NORMAL, 0), constant("MODE_RAW", UV_TTY_MODE_RAW, 0),
              constant("MODE_IO", UV_TTY_MODE_IO, 0));

}  // namespace

constinit const script_class tcp_class{.name = "TCP",
                                       .published_on = nullptr,
                                       .holds = holds<stream>,
                                       .constructor = made_by<make_tcp>,
                                       .constructor_length = 1,
                                       .members = tcp_members,
                                       .statics = tcp_statics,
                                       .finalizer = close_with_object<stream>};
constinit const script_class pipe_class{.name = "Pipe",
                                        .published_on = nullptr,
                                        .holds = holds<stream>,
                                        .constructor = made_by<make_pipe>,
                                        .members = pipe_members,
                                        .finalizer = close_with_object<stream>};
constinit const script_class terminal_class{.name = "TTY",
                                            .published_on = nullptr,
                                            .holds = holds<stream>,
                                            .constructor = made_by<make_terminal>,
                                            .members = terminal_members,
                                            .statics = terminal_statics,
                                            .finalizer = close_with_object<stream>};

// Serves accepted connections, which have the kind of their listener: a pipe gets the class Pipe
// and the rest get TCP. The new object holds its own handle to the stream.
JSValue native<stream>::wrap(JSContext* c, stream& s) {
    return new_object(c, s.is == stream::kind::pipe ? pipe_class : tcp_class, stored_form(tool::handle<stream>(&s)));
}

}  // namespace qjs
