// One request as libcurl carries it out; a redirect begins it anew.
#pragma once

#include "net/curl_library.h"
#include "net/http_question.h"
#include "net/network_client.h"
#include "net/network_options.h"
#include "net/request.h"

namespace html {

class curl_transfer {
public:
    curl_transfer(tool::handle<request>, http_question);
    ~curl_transfer();
    curl_transfer(const curl_transfer&) = delete;

    // Prepares the present question. False when libcurl can't.
    bool set_up(CURLSH* cookies);
    enum class outcome { done, goes_on, needs_permission };
    outcome finish(CURLcode);
    void permit_authority() { is_permitted_ = true; }
    void refuse_authority();

    CURL* easy() const { return easy_; }
    request& served() const { return *request_; }
    const http_question& question() const { return question_; }

private:
    friend struct curl_callbacks;

    int error_number(CURLcode) const;
    bool can_ask() const;
    void share_cookies();

    tool::handle<request> request_;
    http_question question_;
    server_answer answer_;
    const network_options options_ = get_network_options();
    CURL* easy_ = nullptr;
    curl_slist* header_lines_ = nullptr;
    CURLSH* brings_cookies_for_ = nullptr;  // where it takes none from
    bool is_permitted_ = options_.authorities == unknown_authority::accept;
    bool has_met_unknown_authority_ = false;
};

}  // namespace html
