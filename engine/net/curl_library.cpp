/*
 * Loads libcurl and OpenSSL once, at the first call.
 */
#include "net/curl_library.h"

namespace html {

const curl_library& curl() {
    static const curl_library bound;
    return bound;
}

}  // namespace html
