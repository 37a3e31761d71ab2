/*
 * Translates between plain bytes and TLS records with Mbed TLS, without touching a socket itself.
 * The two callbacks from set_up take input from from_peer_ and append output to to_peer_; receive
 * and send point these at the buffers of their caller for the length of a call. receive first
 * drives the handshake, over as many calls as it takes, and then reads until the input is used up.
 */
#include "net/tls_session.h"

#include "foundation/debug_output.h"

#include <mbedtls/error.h>
#include <unistd.h>

namespace html {

namespace {

int random_bytes(void*, unsigned char* out, size_t size) {
    constexpr size_t most_at_once = 256;  // that the system gives
    // A request for 600 bytes is filled in steps of 256, 256 and 88.
    for (size_t done = 0; done < size; done += most_at_once) {
        if (getentropy(out + done, std::min(most_at_once, size - done)) != 0) return -1;
    }
    return 0;
}

void report(const char* what, int code) {
    char reason[200];
    mbedtls_strerror(code, reason, sizeof reason);
    debug_printf(debug_subsystem::markup, debug_severity::rejected, "TLS: %s: %s\n", what, reason);
}

}  // namespace

tls_session::tls_session(const tool::string& host) {
    mbedtls_ssl_config_init(&config_);
    mbedtls_ssl_init(&session_);
    // Both structures are initialised before this, so the destructor can free them whichever step
    // fails.
    is_usable_ = set_up(host);
}

tls_session::~tls_session() {
    // The session refers to the configuration and goes first.
    mbedtls_ssl_free(&session_);
    mbedtls_ssl_config_free(&config_);
}

bool tls_session::set_up(const tool::string& host) {
    int error = mbedtls_ssl_config_defaults(&config_, MBEDTLS_SSL_IS_CLIENT, MBEDTLS_SSL_TRANSPORT_STREAM,
                                            MBEDTLS_SSL_PRESET_DEFAULT);
    if (error) return report("no configuration", error), false;
    mbedtls_ssl_conf_rng(&config_, random_bytes, nullptr);
    // With this the handshake itself fails for a certificate that doesn't hold, and is_ready_
    // stays false.
    mbedtls_ssl_conf_authmode(&config_, MBEDTLS_SSL_VERIFY_REQUIRED);
    // The configuration keeps only a pointer to the chain; the handle in authorities_ keeps the
    // chain alive for it.
    mbedtls_ssl_conf_ca_chain(&config_, &authorities_->chain, nullptr);
    error = mbedtls_ssl_setup(&session_, &config_);
    // The name is sent to the server and also compared with the one in its certificate.
    if (!error) error = mbedtls_ssl_set_hostname(&session_, host.c_str());
    if (error) return report("no session", error), false;
    mbedtls_ssl_set_bio(
        &session_, this,
        [](void* self, const unsigned char* data, size_t size) {
            static_cast<tls_session*>(self)->to_peer_->push_range({data, size});
            return int(size);
        },
        [](void* self, unsigned char* data, size_t size) {
            tool::bytes& waiting = static_cast<tls_session*>(self)->from_peer_;
            // No bytes means "later" here. A 0 would tell the library that the connection has
            // ended.
            if (waiting.is_empty()) return MBEDTLS_ERR_SSL_WANT_READ;
            size = std::min(size, waiting.length());
            std::copy_n(waiting.begin(), size, data);
            waiting = waiting.skip(size);
            return int(size);
        },
        nullptr);
    return true;
}

bool tls_session::shake_hands() {
    const int result = mbedtls_ssl_handshake(&session_);
    // Not finished, but no failure either: is_ready_ stays false, and the next bytes go on from
    // here.
    if (result == MBEDTLS_ERR_SSL_WANT_READ) return true;
    is_ready_ = result == 0;
    if (result == MBEDTLS_ERR_X509_CERT_VERIFY_FAILED) {
        char reasons[500];
        mbedtls_x509_crt_verify_info(reasons, sizeof reasons, "", mbedtls_ssl_get_verify_result(&session_));
        debug_printf(debug_subsystem::markup, debug_severity::rejected, "TLS: %s", reasons);
    } else if (result) {
        report("no handshake", result);
    }
    return is_ready_;
}

// The library asks for bytes until there are none: all of them are read when this returns.
bool tls_session::receive(tool::bytes wire, tool::array<tool::byte>& plain, tool::array<tool::byte>& to_peer) {
    if (!is_usable_) return false;
    from_peer_ = wire;
    to_peer_ = &to_peer;
    // An empty wire is enough to begin: the client speaks first, and its greeting lands in
    // to_peer. Data that arrives together with the end of the handshake is read by the loop below
    // in the same call.
    if (!is_ready_ && !shake_hands()) return false;
    while (is_ready_ && !has_ended_) {
        tool::byte block[16 * 1024];  // the longest record
        const int size = mbedtls_ssl_read(&session_, block, sizeof block);
        if (size == MBEDTLS_ERR_SSL_WANT_READ) {
            if (from_peer_.is_empty()) return true;
            continue;  // it was a message of the protocol's own
        }
        if (size < 0 && size != MBEDTLS_ERR_SSL_PEER_CLOSE_NOTIFY) return report("no data", size), false;
        // Either 0 or the peer's notice of closing: a proper end, so the call still succeeds.
        if (size <= 0)
            has_ended_ = true;
        else
            plain.push_range({block, size_t(size)});
    }
    return true;
}

bool tls_session::send(tool::bytes plain, tool::array<tool::byte>& to_peer) {
    to_peer_ = &to_peer;
    while (!plain.is_empty()) {
        // One call may take only a part, as a record holds at most 16384 bytes. The loop goes on
        // with the rest.
        const int size = mbedtls_ssl_write(&session_, plain.data(), plain.length());
        if (size <= 0) return report("nothing sent", size), false;
        plain = plain.skip(size_t(size));
    }
    return true;
}

}  // namespace html
