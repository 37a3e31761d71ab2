#include "foundation/name_lookup.h"

#include <netdb.h>
#include <uv.h>
#include <mutex>
#include <thread>

namespace tool::async {

struct name_lookup::question {
    std::string host, service;
    answer tell;

    std::mutex lock;
    uv_async_t* bell = nullptr;  // while somebody waits for the answer; freed when libuv has closed it
    int status = 0;
    addrinfo* found = nullptr;

    ~question() {
        if (found) freeaddrinfo(found);
    }

    void ask() {
        addrinfo wanted{}, *addresses = nullptr;
        wanted.ai_socktype = SOCK_STREAM;  // else each address comes once for each kind of socket
        wanted.ai_flags = AI_IDN;
        const int error = getaddrinfo(host.c_str(), service.c_str(), &wanted, &addresses);
        std::lock_guard guard(lock);
        status = !error ? 0 : error == EAI_AGAIN ? UV_EAI_AGAIN : error == EAI_MEMORY ? UV_EAI_MEMORY : UV_EAI_NONAME;
        found = addresses;
        if (bell) uv_async_send(bell);
    }

    void stop_waiting() {
        std::lock_guard guard(lock);
        if (!bell) return;
        delete static_cast<std::weak_ptr<question>*>(bell->data);
        uv_close(reinterpret_cast<uv_handle_t*>(std::exchange(bell, nullptr)),
                 [](uv_handle_t* closed) { delete reinterpret_cast<uv_async_t*>(closed); });
    }
};

name_lookup::name_lookup(uv_loop_t* loop, const string& host, int port, answer tell)
    : question_(new question{host.c_str(), std::to_string(port), std::move(tell), {}}) {
    question_->bell = new uv_async_t;
    uv_async_init(loop, question_->bell, [](uv_async_t* bell) {
        const std::shared_ptr<question> answered = static_cast<std::weak_ptr<question>*>(bell->data)->lock();
        if (!answered) return;
        answered->stop_waiting();
        answered->tell(answered->status, std::exchange(answered->found, nullptr));
    });
    question_->bell->data = new std::weak_ptr<question>(question_);
    std::thread([asked = question_] { asked->ask(); }).detach();
}

name_lookup::~name_lookup() { question_->stop_waiting(); }

}  // namespace tool::async
