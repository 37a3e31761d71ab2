// TLS between a connection and the wire, as a client speaks it.
#pragma once

#include "foundation/stream_connection.h"
#include "net/trusted_authorities.h"

#include <mbedtls/ssl.h>

namespace html {

// Only servers that a trusted authority vouches for, under the name that was asked for, get as far as to be ready.
class tls_session final : public tool::async::stream_cipher {
public:
    explicit tls_session(const tool::string& host);
    ~tls_session() override;

    bool receive(tool::bytes wire, tool::array<tool::byte>& plain, tool::array<tool::byte>& to_peer) override;
    bool send(tool::bytes plain, tool::array<tool::byte>& to_peer) override;
    bool is_ready() const override { return is_ready_; }
    bool has_ended() const override { return has_ended_; }

private:
    bool shake_hands();
    bool set_up(const tool::string& host);

    const tool::handle<trusted_authorities> authorities_ = trusted_authorities::current();
    mbedtls_ssl_config config_;
    mbedtls_ssl_context session_;
    tool::bytes from_peer_;                       // what isn't read yet
    tool::array<tool::byte>* to_peer_ = nullptr;  // of the present call
    bool is_usable_ = false, is_ready_ = false, has_ended_ = false;
};

}  // namespace html
