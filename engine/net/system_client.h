// The system's client, which is libcurl: with its proxies, its certificates, and cookies for as long as we live.
#pragma once

#include "net/network_client.h"

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <unordered_map>
#include <vector>

namespace html {

class curl_transfer;

// Everything happens on a thread of its own, which sleeps while nothing is under way.
class system_client final : public tool::resource_x<system_client, network_client> {
public:
    system_client();
    ~system_client() override;

    void send(request&) override;
    void abort(request&) override;
    // Requests hold their client, and its thread may be the last to let go of one. It can't wait for itself: whoever
    // has made the client ends it first.
    void end();

private:
    struct libcurl;

    void post(std::function<void()>);
    void run();
    void run_posted();
    void start(std::shared_ptr<curl_transfer>);
    void finish(void* easy, int result);
    void ask_user(request&);
    void answered(const std::string& server, bool is_permitted);
    void drop(const request*);
    std::shared_ptr<curl_transfer> find(const request*) const;

    std::mutex lock_;
    std::vector<std::function<void()>> posted_;
    bool has_to_end_ = false;

    // Of its thread.
    std::unique_ptr<libcurl> curl_;
    std::unordered_map<const request*, std::shared_ptr<curl_transfer>> transfers_;  // a page may ask for thousands
    std::set<std::string> permitted_;                               // servers whose authority the user has accepted
    std::map<std::string, std::vector<const request*>> questions_;  // those that wait for the answer, by their server
    std::thread thread_;
};

}  // namespace html
