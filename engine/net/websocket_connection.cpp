/*
 * Speaks the client's side of the WebSocket protocol over a stream, with TLS for "wss". After
 * on_connected has asked for the upgrade, on_data gathers bytes in input_ until read_agreement
 * accepts the answer. From then on read_frames cuts out whole frames, take joins their pieces in
 * message_, and deliver hands on the complete message. Frames sent before the agreement wait in
 * waiting_. A closing frame is answered and sets has_ended_, after which no frame is read or sent,
 * and the connection closes once the answer is written.
 */
#include "net/websocket_connection.h"

#include "foundation/base64.h"
#include "foundation/digests.h"
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "net/http_question.h"
#include "net/tls_session.h"

#include <unistd.h>
#include <uv.h>

namespace html {

namespace {

constexpr size_t longest_agreement = 64 * 1024;
// Small enough for the int in which the arrays count.
constexpr size_t longest_message = size_t(1) << 30;
constexpr tool::byte last_piece = 0x80, is_masked = 0x80;

// What a server answers to the key, so that both know they mean this protocol.
tool::string answer_to(const tool::string& key) {
    return tool::base64_encode(tool::sha1(bytes_of(key + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11")));
}

void apply_mask(tool::byte* data, size_t length, const tool::byte (&key)[4]) {
    // Applying the same key twice gives the data back, so this serves both directions.
    for (size_t i = 0; i < length; ++i) data[i] ^= key[i % 4];
}

}  // namespace

// The payload points into the buffer that was read, and is valid only while that stays unchanged.
struct websocket_connection::frame {
    int opcode = 0;
    bool is_last = false;
    tool::byte* payload = nullptr;
    size_t length = 0;

    // The size of the frame at the start of the data; 0 while it isn't whole.
    size_t read(tool::byte* data, size_t available) {
        if (available < 2) return 0;
        opcode = data[0] & 15;
        is_last = data[0] & last_piece;
        length = data[1] & 0x7F;
        // Up to 125 the length stands in the second byte itself. 126 announces two more bytes, 127
        // eight, the highest first: 126, 1, 0 means 256 bytes behind a head of 4, so the frame
        // measures 260 when unmasked.
        const size_t length_size = length == 127 ? 8 : length == 126 ? 2 : 0;
        const size_t head = 2 + length_size + (data[1] & is_masked ? 4 : 0);
        if (available < head) return 0;
        if (length_size) length = 0;
        for (size_t i = 0; i < length_size; ++i) length = length << 8 | data[2 + i];
        // Subtracting can't wrap around, since the head is known to fit; head + length could, with
        // a huge length from the peer.
        if (length > available - head) return 0;
        payload = data + head;
        if (data[1] & is_masked) {
            // The key is the four bytes just before the payload. Unmasking happens in place, and
            // only when the frame is whole, as a second pass would mask it again.
            const tool::byte key[] = {payload[-4], payload[-3], payload[-2], payload[-1]};
            apply_mask(payload, length, key);
        }
        return head + length;
    }
};

websocket_connection::websocket_connection(tool::async::dispatch* d) : resource_x(d) {}

bool websocket_connection::open(const tool::url& target, const tool::string& origin) {
    target_ = target;
    origin_ = origin;
    return connect(target.host, target.port,
                   target.scheme == "wss" ? std::make_unique<tls_session>(target.host) : nullptr);
}

void websocket_connection::on_connected() {
    tool::byte random[16];
    if (getentropy(random, sizeof random) != 0) return refuse("no random numbers");
    // Kept, because the server's answer is checked against it.
    key_ = tool::base64_encode(random);
    send(bytes_of("GET " + http_question::escape(target_.path_and_query()) + " HTTP/1.1\r\n" +
                  "Host: " + host_header(target_) + "\r\n" +
                  "Upgrade: websocket\r\n"
                  "Connection: Upgrade\r\n"
                  "Sec-WebSocket-Key: " +
                  key_ + "\r\n" + (origin_.is_empty() ? tool::string() : "Origin: " + origin_ + "\r\n") +
                  "Sec-WebSocket-Version: 13\r\n\r\n"));
}

// ---- What comes

void websocket_connection::on_data(tool::bytes data) {
    // Callbacks may let go of the last other handle while this is still running.
    tool::handle<websocket_connection> keep(this);
    const bool has_room_for_it = has_room(data.length());
    if (has_room_for_it) input_.push_range(data);
    if (!has_room_for_it)
        refuse("there is no room for a websocket message");
    else if (is_open_ || read_agreement())
        read_frames();
    if (!is_active()) input_ = {}, message_ = {};  // scripts may keep their socket
}

bool websocket_connection::read_agreement() {
    const tool::chars received(reinterpret_cast<const char*>(input_.data()), size_t(input_.size()));
    const int end = received.index_of("\r\n\r\n");
    // False stands for an answer that isn't complete as well as for a refused one; in both cases
    // no frames are read.
    if (end < 0) {
        if (received.length() > longest_agreement) refuse("the server's answer doesn't end");
        return false;
    }
    tool::chars lines = received.sub_range(0, end), first_line = lines.chop('\n').trim();
    header_list headers;
    while (!lines.is_empty()) {
        // The name is cut off at the first colon, so a value may contain more of them. trim takes
        // away the "\r" that is left at the end of the line.
        tool::chars value = lines.chop('\n'), name = value.chop(':');
        headers.set(name.trim(), value.trim());
    }
    const tool::string* answer = headers.find("Sec-WebSocket-Accept");
    if (!first_line.starts_with("HTTP/1.1 101") || !answer || *answer != answer_to(key_)) {
        refuse(tool::format("got bad status connecting to %s: %s", target_.to_printable(), first_line));
        return false;
    }
    // What follows the empty line belongs to the first frames already, and stays for read_frames.
    input_.remove_range(0, end + 4);
    is_open_ = true;
    // Before on_opened, so that earlier frames go out ahead of those it may send.
    send(std::exchange(waiting_, {}));
    on_opened();
    return true;
}

void websocket_connection::read_frames() {
    int used = 0;
    // A callback in take may close the connection, so this is looked at before each frame.
    while (is_active() && !has_ended_) {
        frame next;
        const size_t size = next.read(input_.data() + used, size_t(input_.size() - used));
        if (!size) break;
        take(next);
        used += int(size);
    }
    // Removed in one go after the loop: the payloads point into input_, and moving the rest for
    // each frame would be slow.
    input_.remove_range(0, used);
    if (size_t(input_.size()) > longest_message) refuse("a websocket message is too long");
}

// Those that keep the connection alive, or end it, may come between the pieces of a message.
void websocket_connection::take(const frame& f) {
    const tool::bytes payload(f.payload, f.length);
    switch (f.opcode) {
        case closing:
            read_reason(payload);
            // The flag is set only after sending, because send_frame refuses once it stands. If
            // the answer can't be sent, it stays false.
            has_ended_ = send_frame(closing, payload);
            return;
        case ping: send_frame(pong, payload); return;
        case pong: return;
        case continuation: break;
        // A new message begins, and pieces of an unfinished one are thrown away.
        default: message_opcode_ = f.opcode; message_.clear();
    }
    if (size_t(message_.size()) + f.length > longest_message) return refuse("a websocket message is too long");
    message_.push_range(payload);
    if (f.is_last) deliver();
}

void websocket_connection::read_reason(tool::bytes payload) {
    const bool has_code = payload.length() >= 2;
    // The bytes 0x03 0xE8 give 1000. A single byte is no code.
    closing_code_ = has_code ? payload[0] << 8 | payload[1] : no_reason;
    if (!has_code) return;
    const tool::bytes text = payload.skip(2);
    closing_reason_ = tool::utf8::to_wide_string({reinterpret_cast<const char*>(text.data()), text.size()});
}

void websocket_connection::deliver() {
    const tool::array<tool::byte> message = std::exchange(message_, {});
    // Back to continuation, so that a piece without a beginning is refused below as an unexpected
    // message.
    const int kind = std::exchange(message_opcode_, continuation);
    if (kind == binary) return on_binary(message);
    if (kind != text) return refuse(tool::format("unexpected websocket message, opcode %d (0x%x)", kind, kind));
    tool::array<char16_t> wide;
    // Checked for the whole message only, since a character may be split between two pieces.
    if (!tool::utf8::decode(message, wide, true)) return refuse("invalid utf-8 sequence");
    on_text(tool::ustring(wide.to_slice()));
}

void websocket_connection::refuse(const tool::string& message) {
    on_failure(message);
    close();
}

// The peer hears that its end was heard.
void websocket_connection::on_written() {
    // Waits until the closing frame has left, or the peer would never get it.
    if (has_ended_ && !waiting_bytes()) close();
}

void websocket_connection::on_end() {
    // After the opening, an end of the stream isn't reported as a failure.
    if (!is_open_) on_failure("data reading error");
}

// Negative codes are those of libuv, which has a text for them.
void websocket_connection::on_error(int code) { on_failure(code < 0 ? uv_strerror(code) : "connecting failed"); }

// ---- What goes

bool websocket_connection::send_frame(opcode code, tool::bytes payload) {
    if (!is_active() || has_ended_) return false;
    const size_t length = payload.length();
    // 300 bytes take two: the second byte is 0x80 | 126, and 0x01 0x2C follow.
    const int length_size = length > 0xFFFF ? 8 : length > 125 ? 2 : 0;
    tool::byte key[4];
    // Each frame gets a fresh key, as the protocol demands of clients.
    if (getentropy(key, sizeof key) != 0) return false;

    tool::array<tool::byte> out;
    // The longest head has 14 bytes: 2, then 8 of length and 4 of key.
    out.reserve(int(length) + 14);
    out.push(tool::byte(code | last_piece));
    out.push(tool::byte(is_masked | (length_size == 8 ? 127 : length_size ? 126 : length)));
    for (int i = length_size; i-- > 0;) out.push(tool::byte(length >> (8 * i)));
    out.push_range(key);
    const int head = out.size();
    out.push_range(payload);
    // Masks the copy, behind the head; the caller's bytes stay as they are.
    apply_mask(out.data() + head, length, key);
    if (is_open_) return send(out);
    // Already complete as a frame, and sent as it is once the server has agreed.
    waiting_.push_range(out);
    return true;
}

}  // namespace html
