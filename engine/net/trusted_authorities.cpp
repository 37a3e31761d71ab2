/*
 * Reads trusted certificates into an Mbed TLS chain, from the text in the options or, if that is
 * empty, from the system's file. current keeps one chain for the process and makes a new one when
 * the text has changed; whoever holds the former keeps it alive by its handle.
 */
#include "net/trusted_authorities.h"

#include "foundation/debug_output.h"
#include "net/network_options.h"

#include <mbedtls/pem.h>

#include <mutex>
#include <string>
#include <vector>

namespace html {

namespace {

constexpr char system_file[] = "/etc/ssl/certs/ca-certificates.crt";

}  // namespace

// One that can't be read doesn't spoil the others.
trusted_authorities::trusted_authorities(const tool::string& certificates) {
    mbedtls_x509_crt_init(&chain);
    const auto* text = reinterpret_cast<const tool::byte*>(certificates.c_str());
    // Mbed TLS recognises PEM only if the length includes the final zero.
    const size_t with_terminator = size_t(certificates.length()) + 1;
    const int skipped = certificates.is_empty() ? mbedtls_x509_crt_parse_file(&chain, system_file)
                                                : mbedtls_x509_crt_parse(&chain, text, with_terminator);
    if (skipped > 0)
        debug_printf(debug_subsystem::markup, debug_severity::info, "%d trusted certificates can't be read\n", skipped);
    if (skipped < 0)
        debug_printf(debug_subsystem::markup, debug_severity::rejected,
                     "the trusted certificates can't be read, error=-0x%x\n", -skipped);
}

tool::string trusted_authorities::as_text() const {
    std::string all;
    for (const mbedtls_x509_crt* one = &chain; one && one->raw.p; one = one->next) {
        // PEM makes 4 characters of 3 bytes, and adds line breaks and two marker lines. 900 bytes
        // need about 1270 characters and get 1900.
        std::vector<tool::byte> text(one->raw.len * 2 + 100);
        size_t length = 0;
        if (mbedtls_pem_write_buffer("-----BEGIN CERTIFICATE-----\n", "-----END CERTIFICATE-----\n", one->raw.p,
                                     one->raw.len, text.data(), text.size(), &length) == 0)
            all += reinterpret_cast<const char*>(text.data());
    }
    return all;
}

tool::handle<trusted_authorities> trusted_authorities::current() {
    static std::mutex lock;
    static tool::string text;
    static tool::handle<trusted_authorities> known;
    const tool::string wanted = get_network_options().trusted_authorities;
    std::lock_guard guard(lock);
    // Compared and parsed under one lock, so sessions that begin together parse only once.
    if (!known || text != wanted) {
        known = new trusted_authorities(wanted);
        text = wanted;
    }
    return known;
}

}  // namespace html
