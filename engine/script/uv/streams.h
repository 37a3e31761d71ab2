// The classes TCP, Pipe and TTY of "@sys": streams that scripts read chunk by chunk.
#pragma once

#include "script/uv/native_handles.h"

namespace qjs {

union any_stream {
    uv_stream_t stream;
    uv_tcp_t tcp;
    uv_pipe_t pipe;
    uv_tty_t tty;
};

class stream : public tool::resource_x<stream, native_handle<any_stream>> {
public:
    enum class kind { tcp, pipe, terminal };

    stream(tool::async::dispatch* d, kind k) : resource_x(d), is(k) {}
    // Makes the native stream; answers libuv's code.
    int open_tcp(int system_family = 0);
    int open_pipe();
    int open_terminal(int descriptor);

    hvalue read(call&, size_t most);  // at most one at a time, as accept
    hvalue accept(call&);
    void listen(int backlog);
    void set_mode(int);  // of a terminal; closing it brings the ordinary one back

    // Throws for a closed stream, and for one of another kind.
    void require(kind);
    using native_handle::require_open;

    const kind is;

private:
    void received(ssize_t count);
    void called(int status);
    tool::handle<stream> take_caller(int& status);
    void on_closing() override;

    pending_promise reading_, accepting_;
    tool::handle<byte_block> chunk_;
    size_t chunk_size_ = 0;
    bool has_caller_ = false;  // who has connected, and whom nobody has accepted yet
    bool has_mode_ = false;
};

extern const script_class tcp_class, pipe_class, terminal_class;

template <>
struct native<stream> {
    static constexpr const char* expected = "stream expected";
    static constexpr const char* deleted = nullptr;
    static bool held_as(const native_type* type) { return type == holds<stream>; }
    static stream* find(native_link link) { return static_cast<stream*>(link.stored); }
    static JSValue wrap(JSContext*, stream&);
};

}  // namespace qjs
