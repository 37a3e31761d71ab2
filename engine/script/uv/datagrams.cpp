/*
 * Gives scripts UDP sockets on top of libuv, with promises in place of callbacks. A call of recv
 * starts the reading, and the first datagram, error or close settles its promise and ends the
 * wait. A send is first tried at once, and only what the system doesn't take immediately becomes a
 * request with its own copy of the bytes. The free functions below check that the socket is open
 * and turn libuv's codes into exceptions; the tables at the end bind them to the names that
 * scripts use.
 */
#include "script/uv/datagrams.h"

#include "script/uv/native_handles.h"
#include "script/uv/socket_addresses.h"

namespace qjs {

namespace {

class datagram_socket final : public tool::resource_x<datagram_socket, native_handle<uv_udp_t>> {
public:
    using resource_x::resource_x;

    int open(int system_family) {
        // libuv reads the address family from the low bits of these flags. With a definite family
        // it makes the system's socket right here, so a failure shows at once.
        return native_handle::open(
            [&](uv_loop_t* l, uv_udp_t* h) { return uv_udp_init_ex(l, h, unsigned(system_family)); });
    }
    hvalue receive(call& c, size_t most) {
        require_open();
        // There is one promise and one buffer for each socket, so a second recv before the first
        // has ended fails with EBUSY.
        if (waiting_.is_waiting()) throw system_error(UV_EBUSY);
        size_ = most;
        checked(uv_udp_recv_start(
            &native,
            [](uv_handle_t* h, size_t, uv_buf_t* buffer) {
                // libuv asks for memory just before it reads. If there is none, the empty buffer
                // makes it report ENOBUFS to the second callback, which rejects the promise.
                auto& s = static_cast<datagram_socket&>(owner_of(h));
                s.data_ = new byte_block;
                *buffer = s.data_->resize(s.size_) ? s.data_->as_buffer() : uv_buf_init(nullptr, 0);
            },
            [](uv_udp_t* h, ssize_t count, const uv_buf_t*, const sockaddr* sender, unsigned flags) {
                static_cast<datagram_socket&>(owner_of(h)).received(count, sender, int(flags));
            }));
        return waiting_.start(c.context, c.self);
    }

private:
    void received(ssize_t count, const sockaddr* sender, int flags) {
        const tool::handle<byte_block> data = std::exchange(data_, nullptr);
        // A count of 0 with a sender is a real, empty datagram and goes on to the script. Without
        // a sender there was just nothing to read: the reading goes on, and the next round makes a
        // new block.
        if (count == 0 && !sender) return;  // nothing came
        // One recv takes one datagram; without this, the next one would arrive with no promise to
        // settle.
        uv_udp_recv_stop(&native);
        if (count < 0) return waiting_.reject([=](const xcontext& c) { return make_system_error(c, int(count)); });
        // Cuts the block to what came. For recv(4) and a datagram of 10 bytes, the script gets 4
        // bytes, and the PARTIAL bit in flags tells that the rest is lost.
        data->resize(size_t(count));
        socket_address from;
        // The sender's address belongs to libuv and is valid only during the callback, while the
        // answer may be made later. The family decides how many bytes there are to copy.
        std::memcpy(&from.storage, sender, sender->sa_family == AF_INET ? sizeof(sockaddr_in) : sizeof(sockaddr_in6));
        waiting_.resolve([=](const xcontext& c) {
            hvalue made = message(c, byte_block::to_script(c, data).release());
            JS_DefinePropertyValueStr(c, made.get(), "flags", JS_NewInt32(c, flags), JS_PROP_C_W_E);
            JS_DefinePropertyValueStr(c, made.get(), "addr", address_to_object(c, from).release(), JS_PROP_C_W_E);
            return made;
        });
    }
    static hvalue message(const xcontext& c, JSValue data) {
        hvalue made(JS_NewObjectProto(c, JS_NULL));
        JS_DefinePropertyValueStr(c, made.get(), "data", data, JS_PROP_C_W_E);
        return made;
    }
    // A recv that still waits when the socket closes isn't an error: it gets an object whose data
    // is undefined, without flags or addr.
    void on_closing() override {
        waiting_.resolve([](const xcontext& c) { return message(c, JS_UNDEFINED); });
    }

    pending_promise waiting_;
    tool::handle<byte_block> data_;
    size_t size_ = 0;
};

tool::handle<datagram_socket> make_socket(const xcontext& c, std::optional<int> family) {
    // Any failure gives the same fixed text, without the system's code. The handle lets go of the
    // half-made socket when the exception leaves.
    const tool::handle<datagram_socket> made = new datagram_socket(loop_for_handles(c));
    if (made->open(system_family(family.value_or(0)))) throw om::error("couldn't initialize UDP handle");
    return made;
}

// ---- Members

hvalue receive(call& c, datagram_socket& s, std::optional<byte_count> most) {
    return s.receive(c, most.value_or(byte_count{65536}).value);
}

// Without an address, the receiver is null, which libuv accepts only for a connected socket.
hvalue send(call& c, datagram_socket& s, sent_bytes data, std::optional<socket_address> to) {
    s.require_open();
    if (kind_name(c.context, c.argument(0)) == "ArrayBuffer") throw om::type_error("text or typed array expected");
    const sockaddr* receiver = to ? static_cast<const sockaddr*>(*to) : nullptr;
    const uv_buf_t all =
        uv_buf_init(reinterpret_cast<char*>(const_cast<tool::byte*>(data.data())), unsigned(data.size()));
    // Nothing is copied here, as the system takes the bytes within the call. Any other result,
    // such as EAGAIN for a full socket buffer, leads to the queued request below, which also
    // reports lasting errors.
    if (uv_udp_try_send(&s.native, &all, 1, receiver) == int(data.size())) return settled_promise(c.context);
    // The request sends from its own data, since the script may change its array before the bytes
    // have left.
    return promised_request<uv_udp_send_t>::begin(c, data, [&](auto& request, auto end) {
        const uv_buf_t copy = uv_buf_init(reinterpret_cast<char*>(request.data.data()), unsigned(request.data.size()));
        return uv_udp_send(&request.native, &s.native, &copy, 1, receiver, end);
    });
}

void close(datagram_socket& s) { s.close(); }
void connect(datagram_socket& s, socket_address peer) {
    s.require_open();
    checked(uv_udp_connect(&s.native, peer));
}
void bind(datagram_socket& s, socket_address own, std::optional<int> flags) {
    s.require_open();
    checked(uv_udp_bind(&s.native, own, unsigned(flags.value_or(0))));
}

int descriptor(datagram_socket& s) { return s.descriptor(); }

// Ask is uv_udp_getsockname or uv_udp_getpeername, which share a signature. The size goes in as
// the room available. A socket without a peer makes getpeername throw ENOTCONN.
template <auto Ask>
socket_address address(datagram_socket& s) {
    s.require_open();
    socket_address found;
    int size = sizeof found.storage;
    checked(Ask(&s.native, found, &size));
    return found;
}

constinit const auto udp_members = members(
    tag("UDP"), method<close>("close", 0), method<receive>("recv", 1), method<send>("send", 2),
    method<descriptor>("fileno", 0), method<address<uv_udp_getsockname>>("getsockname", 0),
    method<address<uv_udp_getpeername>>("getpeername", 0), method<connect>("connect", 1), method<bind>("bind", 2));
constinit const auto udp_statics =
    functions(constant("IPV6ONLY", UV_UDP_IPV6ONLY, 0), constant("PARTIAL", UV_UDP_PARTIAL, 0),
              constant("REUSEADDR", UV_UDP_REUSEADDR, 0));

}  // namespace

constinit const script_class udp_class{.name = "UDP",
                                       .published_on = nullptr,
                                       .holds = holds<datagram_socket>,
                                       .constructor = made_by<make_socket>,
                                       .constructor_length = 1,
                                       .members = udp_members,
                                       .statics = udp_statics,
                                       .finalizer = close_with_object<datagram_socket>};

}  // namespace qjs
