/*
 * Puts one handler for SIGCHLD in front of two others, so that both libuv and the host hear when a
 * child process ends. The first call lets libuv install its handler, saves that one, and sets
 * tell_both over it. Later calls return at once while tell_both is in place; otherwise they save
 * the handler they find as the host's and set tell_both again.
 */
#include "script/uv/child_signal.h"

#include <uv.h>

#include <csignal>
#include <mutex>

namespace qjs {

namespace {

struct sigaction of_host, of_libuv;

// The flags tell which of the two function forms is valid. SIG_DFL and SIG_IGN are markers, not
// functions, so they must not be called.
void call(const struct sigaction& handler, int signal, siginfo_t* about, void* context) {
    if (handler.sa_flags & SA_SIGINFO)
        handler.sa_sigaction(signal, about, context);
    else if (handler.sa_handler != SIG_DFL && handler.sa_handler != SIG_IGN)
        handler.sa_handler(signal);
}

void tell_both(int signal, siginfo_t* about, void* context) {
    call(of_libuv, signal, about, context);
    call(of_host, signal, about, context);
}

struct sigaction present_handler() {
    struct sigaction present{};
    sigaction(SIGCHLD, nullptr, &present);
    return present;
}

bool is_ours(const struct sigaction& handler) {
    return handler.sa_flags & SA_SIGINFO && handler.sa_sigaction == tell_both;
}

// A watcher that never ends: libuv sets its handler for the first one, and removes it with the last.
void let_libuv_take_it() {
    static uv_loop_t loop;
    static uv_signal_t watcher;
    uv_loop_init(&loop);
    uv_signal_init(&loop, &watcher);
    uv_signal_start(&watcher, [](uv_signal_t*, int) {}, SIGCHLD);
    of_libuv = present_handler();
}

}  // namespace

void share_child_signal() {
    static std::mutex lock;
    const std::lock_guard guard(lock);
    const struct sigaction present = present_handler();
    if (is_ours(present)) return;
    of_host = present;  // which may have changed it since the last time
    // Being static, it lets libuv in only once, and of_libuv stays valid for later calls. At exit
    // the host's handler comes back only if tell_both is still the one in place.
    static const struct ender {
        ender() { let_libuv_take_it(); }
        ~ender() {
            if (is_ours(present_handler())) sigaction(SIGCHLD, &of_host, nullptr);
        }
    } until_the_end;
    struct sigaction shared{};
    shared.sa_sigaction = tell_both;
    shared.sa_flags = SA_SIGINFO | SA_RESTART | SA_ONSTACK;
    sigfillset(&shared.sa_mask);
    sigaction(SIGCHLD, &shared, nullptr);
}

}  // namespace qjs
