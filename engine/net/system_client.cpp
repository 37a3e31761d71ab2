/*
 * Carries out requests with libcurl's multi interface on one thread per client. The public methods
 * only post calls to posted_, under lock_, and wake the thread; it runs them between two rounds of
 * transfers. Since transfers_, permitted_ and questions_ are used there alone, they need no lock.
 * A transfer goes from send to start, then to libcurl, and comes back in finish, which drops it,
 * starts it again or has the user asked. Cookies and the servers accepted for the program are
 * shared by all clients, and have locks of their own.
 */
#include "net/system_client.h"

#include "net/curl_transfer.h"

#include <climits>
#include <csignal>

namespace html {

namespace {

// Of all clients, to the end of the process.
CURLSH* find_cookies() {
    // One lock for each kind of data, because libcurl may hold several kinds at once.
    static constinit std::mutex locks[CURL_LOCK_DATA_LAST];
    static CURLSH* const all = [] {
        CURLSH* const made = curl().curl_share_init();
        // The plus makes a plain function pointer of the lambda. The setter takes variable
        // arguments and couldn't convert it by itself.
        const auto lock = +[](CURL*, curl_lock_data what, curl_lock_access, void*) { locks[what].lock(); };
        const auto unlock = +[](CURL*, curl_lock_data what, void*) { locks[what].unlock(); };
        curl().curl_share_setopt(made, CURLSHOPT_LOCKFUNC, lock);
        curl().curl_share_setopt(made, CURLSHOPT_UNLOCKFUNC, unlock);
        // Only cookies are shared. Connections stay with the multi handle of each client.
        curl().curl_share_setopt(made, CURLSHOPT_SHARE, CURL_LOCK_DATA_COOKIE);
        return made;
    }();
    return all;
}

// Servers whose authority the user has accepted for the program. Pages that come from there load the rest of them, too.
struct accepted_servers {
    std::mutex lock;
    std::set<std::string> all;
};
accepted_servers& accepted_for_program() {
    static auto* const servers = new accepted_servers;  // clients may go on while the process ends
    return *servers;
}
bool is_accepted_for_program(const std::string& server) {
    const std::lock_guard guard(accepted_for_program().lock);
    return accepted_for_program().all.contains(server);
}

}  // namespace

struct system_client::libcurl {
    CURLM* const multi = curl().curl_multi_init();

    libcurl() {
        constexpr long as_browsers_do = 6, most = 200;  // a mail may name a thousand servers
        curl().curl_multi_setopt(multi, CURLMOPT_MAX_HOST_CONNECTIONS, as_browsers_do);
        curl().curl_multi_setopt(multi, CURLMOPT_MAX_TOTAL_CONNECTIONS, most);
    }
    ~libcurl() { curl().curl_multi_cleanup(multi); }
};

system_client::system_client() {
    curl().curl_global_init(CURL_GLOBAL_DEFAULT);
    curl_ = std::make_unique<libcurl>();
    // Last, because run uses curl_ from its first round on.
    thread_ = std::thread([this] { run(); });
}

system_client::~system_client() {
    // After an end by hand the thread is no longer joinable, and there is nothing left to wait
    // for.
    if (thread_.joinable()) end();
}

void system_client::end() {
    // The flag is set by the thread itself, so it needs no lock, and calls that were posted
    // earlier still run before it.
    post([this] { has_to_end_ = true; });
    thread_.join();
}

void system_client::send(request& r) {
    // The question is put together on the caller's thread, and a malformed one fails right here
    // without ever reaching the other.
    http_question question(r);
    if (!question.is_well_formed()) return r.failed(http_question::malformed);
    auto transfer = std::make_shared<curl_transfer>(&r, std::move(question));
    post([this, transfer = std::move(transfer)] { start(transfer); });
}

void system_client::abort(request& r) {
    // Only the address travels. If the transfer is already over by then, drop finds nothing and
    // does nothing.
    post([this, aborted = &r] { drop(aborted); });
}

void system_client::post(std::function<void()> call) {
    std::lock_guard guard(lock_);
    posted_.push_back(std::move(call));
    // The one call on a multi handle that other threads may make. When it comes before the poll,
    // the next poll returns at once, so no call is left lying.
    curl().curl_multi_wakeup(curl_->multi);
}

// ---- Its thread. Transfers hold their requests; everybody else here knows these only by their address.

void system_client::run_posted() {
    std::vector<std::function<void()>> calls;
    {
        std::lock_guard guard(lock_);
        // Taken out under the lock but run without it: a call that posts another would otherwise
        // wait for a lock that its own thread holds.
        calls.swap(posted_);
    }
    for (const auto& call : calls) call();
}

void system_client::run() {
    sigset_t all;
    sigfillset(&all);
    pthread_sigmask(SIG_BLOCK, &all, nullptr);  // they are for the host's threads
    for (run_posted(); !has_to_end_; run_posted()) {
        int running = 0, left = 0;
        curl().curl_multi_perform(curl_->multi, &running);
        while (const CURLMsg* message = curl().curl_multi_info_read(curl_->multi, &left)) {
            // Both values are copied out before finish removes the handle, which makes the message
            // invalid.
            if (message->msg == CURLMSG_DONE) finish(message->easy_handle, message->data.result);
        }
        curl().curl_multi_poll(curl_->multi, nullptr, 0, INT_MAX,
                               nullptr);  // or earlier, when libcurl has something to do
    }
    while (!transfers_.empty()) drop(transfers_.begin()->first);
}

std::shared_ptr<curl_transfer> system_client::find(const request* r) const {
    const auto found = transfers_.find(r);
    return found == transfers_.end() ? nullptr : found->second;
}

void system_client::start(std::shared_ptr<curl_transfer> transfer) {
    request& r = transfer->served();
    // The request may have been completed or aborted while the call was waiting in the queue.
    if (r.get_progress() != request::progress::pending) return drop(&r);
    const std::string server = transfer->question().target.compose_origin().c_str();
    if (permitted_.contains(server) || is_accepted_for_program(server)) transfer->permit_authority();
    // Registered before anything can fail, since drop and finish look it up here. A transfer that
    // starts again keeps its entry.
    transfers_.try_emplace(&r, transfer);
    if (transfer->set_up(find_cookies()) && curl().curl_multi_add_handle(curl_->multi, transfer->easy()) == CURLM_OK)
        return;
    r.failed(-1);
    drop(&r);
}

void system_client::finish(void* easy, int result) {
    char* stored = nullptr;
    curl().curl_easy_getinfo(easy, CURLINFO_PRIVATE, &stored);
    request& r = reinterpret_cast<curl_transfer*>(stored)->served();
    // Shared, so that the transfer outlives its entry if drop erases it.
    const std::shared_ptr<curl_transfer> transfer = find(&r);
    // A handle has to leave the multi handle before start can set it up and add it again.
    curl().curl_multi_remove_handle(curl_->multi, easy);
    switch (transfer->finish(CURLcode(result))) {
        case curl_transfer::outcome::done: return drop(&r);
        case curl_transfer::outcome::goes_on: return start(transfer);
        case curl_transfer::outcome::needs_permission: return ask_user(r);
    }
}

// A lookup of a name that is still under way is left to end by itself.
void system_client::drop(const request* r) {
    const std::shared_ptr<curl_transfer> transfer = find(r);
    if (!transfer) return;
    // The handle leaves libcurl before the entry goes, as erasing may destroy the transfer.
    if (transfer->easy()) {
        curl().curl_easy_setopt(transfer->easy(), CURLOPT_QUICK_EXIT, 1L);
        curl().curl_multi_remove_handle(curl_->multi, transfer->easy());
    }
    transfers_.erase(r);
}

// Once for all that want something from this server.
void system_client::ask_user(request& r) {
    const std::string server = find(&r)->question().target.compose_origin().c_str();
    std::vector<const request*>& waiting = questions_[server];
    waiting.push_back(&r);
    // The first one asks, the others only queue: three pictures from one server make one question.
    if (waiting.size() > 1) return;
    // The handles keep client and request alive until the user has decided.
    r.post_to_dispatch([self = tool::handle<system_client>(this), asked = tool::handle<request>(&r), server] {
        const bool answer =
            asked->get_progress() == request::progress::pending && get_network_options().accepts_authority(*asked);
        // Back to the client's thread, which owns the lists. The call has a plain pointer: a
        // handle would be let go on that very thread, and if it were the last, the thread would
        // have to join itself.
        self->post([client = self.get(), server, answer] { client->answered(server, answer); });
    });
}

void system_client::answered(const std::string& server, bool is_permitted) {
    if (is_permitted) permitted_.insert(server);
    // Taking the list out leaves an empty one, so a later request to this server asks anew.
    for (const request* r : std::exchange(questions_[server], {})) {
        const std::shared_ptr<curl_transfer> transfer = find(r);
        // Requests aborted in the meantime have no transfer any more. Their addresses may be stale
        // and mustn't be followed, so this comes before the first use of r.
        if (!transfer) continue;
        // What is accepted for strangers holds for this client only; the rest holds for the whole
        // program.
        if (is_permitted && !r->is_strangers()) {
            const std::lock_guard guard(accepted_for_program().lock);
            accepted_for_program().all.insert(server);
        }
        if (is_permitted) {
            start(transfer);
        } else {
            transfer->refuse_authority();
            drop(r);
        }
    }
}

}  // namespace html
