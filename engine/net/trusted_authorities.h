// The certificates by which servers are known.
#pragma once

#include "foundation/resource.h"
#include "foundation/text.h"

#include <mbedtls/x509_crt.h>

namespace html {

// Those of the options, or the system's. They are read once, and shared by all sessions.
class trusted_authorities final : public tool::resource {
public:
    static tool::handle<trusted_authorities> current();

    ~trusted_authorities() override { mbedtls_x509_crt_free(&chain); }

    tool::string as_text() const;  // PEM, without those that can't be read

    mbedtls_x509_crt chain;

private:
    explicit trusted_authorities(const tool::string& certificates);
};

}  // namespace html
