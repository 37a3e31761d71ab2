/*
 * Carries one request through libcurl: set_up() turns the question into a fresh easy handle, the
 * callbacks gather headers, body and certificate findings while libcurl runs, and finish() turns
 * libcurl's result into an answer, a failure or a reason to go on. The callbacks find their
 * transfer by the pointer that set_up() registers, so the object must stay where it is while its
 * handle runs. After goes_on, or after permit_authority(), set_up() has to be called again, as it
 * alone makes a handle.
 */
#include "net/curl_transfer.h"

#include "foundation/text_format.h"
#include "net/trusted_authorities.h"
#include "view/request_rights.h"

#include <algorithm>
#include <climits>

namespace html {

namespace {

// What hosts know the errors by.
enum error_number {
    timed_out = 12002,
    unknown_name = 12007,
    not_connected = 12029,
    failed = 12030,
    unknown_issuer = 12045
};

// Where OpenSSL keeps the transfer that a certificate is checked for.
int transfer_index() {
    // One index serves the whole process: on_tls() stores the transfer under it and
    // on_certificate() reads it there, so both must get the same number.
    static const int index =
        curl().CRYPTO_get_ex_new_index(CRYPTO_EX_INDEX_SSL_CTX, 0, nullptr, nullptr, nullptr, nullptr);
    return index;
}

// Codes for a chain that ends at no known issuer. An expired certificate has another code, so it
// stays refused even when unknown authorities are permitted.
bool is_about_authority(int error) {
    switch (error) {
        case X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT:
        case X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT_LOCALLY:
        case X509_V_ERR_UNABLE_TO_VERIFY_LEAF_SIGNATURE:
        case X509_V_ERR_DEPTH_ZERO_SELF_SIGNED_CERT:
        case X509_V_ERR_SELF_SIGNED_CERT_IN_CHAIN:
        case X509_V_ERR_CERT_UNTRUSTED: return true;
        default: return false;
    }
}

}  // namespace

// Called by the libraries, on the client's thread.
struct curl_callbacks {
    // An authority that nobody knows may be forgiven, and nothing else.
    static int on_certificate(int is_fine, X509_STORE_CTX* check) {
        if (is_fine || !is_about_authority(curl().X509_STORE_CTX_get_error(check))) return is_fine;
        auto* ssl =
            static_cast<SSL*>(curl().X509_STORE_CTX_get_ex_data(check, curl().SSL_get_ex_data_X509_STORE_CTX_idx()));
        auto* t =
            static_cast<curl_transfer*>(curl().SSL_CTX_get_ex_data(curl().SSL_get_SSL_CTX(ssl), transfer_index()));
        // Set before the permission is looked at, since error_number() tells an unknown issuer
        // from other failed checks by it. Returning 0 then breaks off the handshake.
        t->has_met_unknown_authority_ = true;
        if (!t->is_permitted_) return 0;
        curl().X509_STORE_CTX_set_error(check, X509_V_OK);  // libcurl asks again in the end
        return 1;
    }

    static CURLcode on_tls(CURL*, void* context, void* transfer) {
        auto* settings = static_cast<SSL_CTX*>(context);
        curl().SSL_CTX_set_ex_data(settings, transfer_index(), transfer);
        curl().SSL_CTX_set_verify(settings, SSL_VERIFY_PEER, on_certificate);
        return CURLE_OK;
    }

    static size_t on_header(char* text, size_t, size_t length, void* transfer) {
        header_list& headers = static_cast<curl_transfer*>(transfer)->answer_.headers;
        tool::chars value(text, length);
        // A line that begins with a blank continues the header before it, and must be caught
        // before the search for a colon. Returning any number but length would make libcurl end
        // the transfer.
        if (length && (*text == ' ' || *text == '\t')) return headers.go_on(value.trim()), length;
        const tool::chars name = value.chop(':');
        if (name.starts_with("HTTP/"))
            headers.clear();  // what came before was no more than "go on"
        else if (name.length() < length)
            headers.add(name.trim(), value.trim());
        return length;
    }

    static size_t on_data(char* data, size_t, size_t length, void* transfer) {
        auto& t = *static_cast<curl_transfer*>(transfer);
        tool::array<tool::byte>& body = t.answer_.data;
        // The limit counts in units of 2^20 bytes: 4 gives 4194304. Widening before the shift
        // keeps large limits from overflowing, and INT_MAX caps them, so 2048 gives 2147483647 and
        // not 2147483648.
        const int64_t limit = std::min<int64_t>(int64_t(t.options_.size_limit) << 20, INT_MAX);
        if (body.size() + int64_t(length) > limit || !t.request_->has_room(length)) return 0;  // which ends it
        body.push_range({reinterpret_cast<const tool::byte*>(data), length});
        curl_off_t expected = -1;
        curl().curl_easy_getinfo(t.easy_, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &expected);
        t.request_->report_progress(body.size(), expected);
        return length;
    }
};

curl_transfer::curl_transfer(tool::handle<request> r, http_question q)
    : request_(std::move(r)), question_(std::move(q)) {}

curl_transfer::~curl_transfer() {
    if (easy_) curl().curl_easy_cleanup(easy_);
    curl().curl_slist_free_all(header_lines_);
    // It ends on the thread of its view, where others know it weakly, and its callbacks have their objects.
    request& r = *request_;
    r.post_to_dispatch([held = std::move(request_)] {});
}

bool curl_transfer::set_up(CURLSH* cookies) {
    if (easy_) curl().curl_easy_cleanup(easy_);
    easy_ = curl().curl_easy_init();
    if (!easy_) return false;
    answer_ = {};
    // curl_easy_setopt is variadic and converts nothing, so each value must already have the type
    // that its option reads: hence 1L and the casts to long and curl_off_t.
    auto set = [this](CURLoption option, auto value) { curl().curl_easy_setopt(easy_, option, value); };
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_URL, question_.address().c_str());

    curl().curl_slist_free_all(std::exchange(header_lines_, nullptr));
    header_lines_ = curl().curl_slist_append(nullptr, "Expect:");  // large bodies don't wait for a permission
    for (const header_list::item& h : question_.headers) {
        // A semicolon stands for an empty value, which would take the header away.
        const tool::string line = h.value.is_empty() ? h.name + ";" : h.name + ": " + h.value;
        if (!h.name.to_slice().equals_ignore_case("Content-Length"))
            header_lines_ = curl().curl_slist_append(header_lines_, line.c_str());
    }
    // A Content-Length header with an empty body still sends a body, of length 0. libcurl doesn't
    // copy the bytes given as CURLOPT_POSTFIELDS, so question_.body must not change until the
    // transfer ends.
    const bool has_body = !question_.body.is_empty() || question_.headers.find("Content-Length");
    if (has_body) {
        if (!question_.headers.find("Content-Type"))
            header_lines_ = curl().curl_slist_append(header_lines_, "Content-Type:");
        set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(question_.body.size()));
        set(CURLOPT_POSTFIELDS, question_.body.is_empty() ? "" : reinterpret_cast<const char*>(question_.body.data()));
    }
    set(CURLOPT_HTTPHEADER, header_lines_);
    // The method's name alone would leave libcurl waiting for a body that an answer to HEAD never
    // has.
    if (question_.method == "HEAD") set(CURLOPT_NOBODY, 1L);
    set(CURLOPT_CUSTOMREQUEST, question_.method.c_str());

    const bool carries_cookies = may_carry_cookies(*request_, question_.address(), question_.method);
    if (carries_cookies) set(CURLOPT_SHARE, cookies);
    // A visit that may not send the shared cookies collects those of the answer in the handle's
    // own store, and share_cookies() hands them over. Other requests without that right keep none.
    brings_cookies_for_ = request_->is_visit && !carries_cookies ? cookies : nullptr;
    if (carries_cookies || brings_cookies_for_) set(CURLOPT_COOKIEFILE, "");  // keeps them, from nowhere at first
    set(CURLOPT_CONNECTTIMEOUT_MS, long(options_.connect_timeout));
    set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    set(CURLOPT_LOW_SPEED_TIME, std::max(1L, long(options_.silence_timeout) / 1000));
    set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
    // The empty CURLOPT_NOPROXY overrules a no_proxy variable of the environment, which could
    // otherwise send some hosts past the proxy.
    if (!request_->proxy_host.is_empty() && request_->proxy_port > 0) {
        set(CURLOPT_PROXY, request_->proxy_host.c_str());
        set(CURLOPT_PROXYPORT, long(request_->proxy_port));
        set(CURLOPT_NOPROXY, "");
    }
    if (!options_.trusted_authorities.is_empty()) {
        const tool::string own = trusted_authorities::current()->as_text();
        curl_blob authorities{const_cast<char*>(own.c_str()), size_t(own.length()), CURL_BLOB_COPY};
        set(CURLOPT_CAINFO_BLOB, &authorities);
        set(CURLOPT_CAPATH, nullptr);
    }
    set(CURLOPT_SSL_CTX_FUNCTION, curl_callbacks::on_tls);
    set(CURLOPT_SSL_CTX_DATA, this);
    set(CURLOPT_HEADERFUNCTION, curl_callbacks::on_header);
    set(CURLOPT_HEADERDATA, this);
    set(CURLOPT_WRITEFUNCTION, curl_callbacks::on_data);
    set(CURLOPT_WRITEDATA, this);
    set(CURLOPT_PRIVATE, this);
    return true;
}

int curl_transfer::error_number(CURLcode result) const {
    switch (result) {
        case CURLE_OPERATION_TIMEDOUT: return timed_out;
        case CURLE_COULDNT_RESOLVE_PROXY:
        case CURLE_COULDNT_RESOLVE_HOST: return unknown_name;
        case CURLE_COULDNT_CONNECT: return not_connected;
        case CURLE_PEER_FAILED_VERIFICATION:
            return has_met_unknown_authority_ && !is_permitted_ ? unknown_issuer : failed;
        default: return failed;
    }
}

// Who waits for a synchronous load can't answer questions.
bool curl_transfer::can_ask() const {
    return options_.authorities == unknown_authority::ask && options_.accepts_authority && request_->asks_user &&
           !request_->loop;
}

// finish() tells the request nothing when it returns needs_permission, so a refusal has to report
// the failure here.
void curl_transfer::refuse_authority() { request_->failed(unknown_issuer); }

// Another server leads people back by a form, and theirs knows them from now on.
void curl_transfer::share_cookies() {
    if (!brings_cookies_for_) return;
    curl_slist* brought = nullptr;
    // Read before the share is set, since the handle then turns from its own cookies to the shared
    // ones. The list belongs to the caller and is freed below.
    curl().curl_easy_getinfo(easy_, CURLINFO_COOKIELIST, &brought);
    curl().curl_easy_setopt(easy_, CURLOPT_SHARE, brings_cookies_for_);
    for (const curl_slist* c = brought; c; c = c->next) curl().curl_easy_setopt(easy_, CURLOPT_COOKIELIST, c->data);
    curl().curl_slist_free_all(brought);
}

curl_transfer::outcome curl_transfer::finish(CURLcode result) {
    if (result == CURLE_OK) {
        // Comes before follow(), as a redirect may bring cookies too and the next set_up() drops
        // this handle. An answer with status 404 also gets here: CURLE_OK speaks only of the
        // transfer.
        share_cookies();
        long status = 0;
        curl_off_t expected = -1;
        curl().curl_easy_getinfo(easy_, CURLINFO_RESPONSE_CODE, &status);
        curl().curl_easy_getinfo(easy_, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &expected);
        answer_.status = int(status);
        answer_.expected_length = expected;
        if (question_.follow(*request_, answer_)) return outcome::goes_on;
        question_.sign(answer_);
        request_->answered(std::move(answer_));
        return outcome::done;
    }
    const int code = error_number(result);
    if (code == unknown_issuer && can_ask()) return outcome::needs_permission;
    request_->failed(code);
    return outcome::done;
}

}  // namespace html
