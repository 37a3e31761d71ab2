// libcurl, and OpenSSL below it. Together they bring thirty other libraries: programs that ask no server start faster
// without them.
#pragma once

#include "foundation/shared_libraries.h"

#include <curl/curl.h>
#include <openssl/ssl.h>

namespace html {

// Called as `curl().curl_easy_init()`.
struct curl_library : tool::library_functions {
    curl_library() : library_functions({"libcurl.so.4"}) {}
    // clang-format off
#define F FENLOW_LIBRARY_FUNCTION
    F(curl_easy_cleanup) F(curl_easy_getinfo) F(curl_easy_init) F(curl_easy_setopt) F(curl_global_init)
    F(curl_multi_add_handle) F(curl_multi_cleanup) F(curl_multi_info_read) F(curl_multi_init) F(curl_multi_perform)
    F(curl_multi_poll) F(curl_multi_remove_handle) F(curl_multi_setopt) F(curl_multi_wakeup)
    F(curl_share_cleanup) F(curl_share_init) F(curl_share_setopt) F(curl_slist_append) F(curl_slist_free_all)
    F(CRYPTO_get_ex_new_index) F(SSL_CTX_get_ex_data) F(SSL_CTX_set_ex_data) F(SSL_CTX_set_verify)
    F(SSL_get_SSL_CTX) F(SSL_get_ex_data_X509_STORE_CTX_idx) F(X509_STORE_CTX_get_error)
    F(X509_STORE_CTX_get_ex_data) F(X509_STORE_CTX_set_error)
#undef F
    // clang-format on
};

const curl_library& curl();

}  // namespace html
