// A small server within the test process: it answers each request with the text that the test gives.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace tests {

// A certificate for "localhost" that nobody vouches for, as PEM text, with its key.
struct certificate {
    explicit certificate(bool is_expired = false);
    std::string text, key;
};

// What a server answers that speaks WebSocket; frames follow it.
std::string accept_websocket(const std::string& request);

class server {
public:
    // What a request, with all that it sends, is answered. The connection stays open unless the answer says
    // "Connection: close", or there is none.
    using answering = std::function<std::string(const std::string& request)>;

    explicit server(answering, const certificate* = nullptr);
    ~server();

    std::string address(const std::string& path = "/") const;
    std::vector<std::string> requests() const;  // and what came behind the last one before the client went
    int connection_count() const { return connections_; }

    int port = 0;

private:
    struct tls;
    class stream;

    void accept_clients();
    void serve(int client);

    const answering answer_;
    std::unique_ptr<tls> tls_;
    int listener_;
    std::atomic<int> connections_{0};
    mutable std::mutex lock_;
    std::vector<std::string> requests_;
    std::vector<int> clients_;
    std::thread acceptor_;
    std::vector<std::thread> threads_;
};

}  // namespace tests
