/*
 * Runs getaddrinfo() on a detached thread and brings the result to the libuv loop through an async
 * handle. The lookup and the thread share the question, so it lives until the last of them lets
 * go. Closing the handle, on the answer or in the destructor, ends the waiting.
 */
#include "foundation/name_lookup.h"

#include <netdb.h>
#include <uv.h>
#include <mutex>
#include <thread>

namespace tool::async {

namespace {

int number_of(int error) {
    switch (error) {
        case EAI_AGAIN: return UV_EAI_AGAIN;
        case EAI_MEMORY: return UV_EAI_MEMORY;
        case EAI_BADFLAGS: return UV_EAI_BADFLAGS;
        case EAI_FAMILY: return UV_EAI_FAMILY;
        case EAI_SERVICE: return UV_EAI_SERVICE;
        case EAI_SOCKTYPE: return UV_EAI_SOCKTYPE;
        default: return UV_EAI_NONAME;
    }
}

}  // namespace

struct name_lookup::question {
    std::string host, service;
    addrinfo wanted;
    answer tell;

    // Guards the bell, the status and the addresses, which the thread writes while the loop may be
    // giving up.
    std::mutex lock;
    uv_async_t* bell = nullptr;  // while somebody waits for the answer; freed when libuv has closed it
    int status = 0;
    addrinfo* found = nullptr;

    ~question() {
        if (found) freeaddrinfo(found);
    }

    void ask() {
        addrinfo* addresses = nullptr;
        const int error = getaddrinfo(host.c_str(), service.empty() ? nullptr : service.c_str(), &wanted, &addresses);
        // Taken only after the slow call, so that stop_waiting() on the loop isn't held up; the
        // bell can't be closed while it is rung.
        std::lock_guard guard(lock);
        status = error ? number_of(error) : 0;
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

name_lookup::name_lookup(uv_loop_t* loop, const string& host, const string& service, const addrinfo& wanted,
                         answer tell)
    : question_(new question{host.c_str(), service.c_str(), wanted, std::move(tell), {}}) {
    question_->bell = new uv_async_t;
    uv_async_init(loop, question_->bell, [](uv_async_t* bell) {
        const std::shared_ptr<question> answered = static_cast<std::weak_ptr<question>*>(bell->data)->lock();
        if (!answered) return;
        // Comes before the answer, which may destroy the lookup; its destructor then finds no
        // bell.
        answered->stop_waiting();
        answered->tell(answered->status, std::exchange(answered->found, nullptr));
    });
    // Weak, so that the handle doesn't keep the question alive, and set before the thread can
    // ring.
    question_->bell->data = new std::weak_ptr<question>(question_);
    std::thread([asked = question_] { asked->ask(); }).detach();
}

name_lookup::~name_lookup() { question_->stop_waiting(); }

}  // namespace tool::async
