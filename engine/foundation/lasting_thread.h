// A thread that works for as long as the library is loaded.
#pragma once

#include <thread>

#include <unistd.h>

namespace tool {

// Over before the library is unloaded. The child of a fork has no such thread, and must not wait for it.
class lasting_thread {
public:
    // The work gets a std::stop_token, if it takes one.
    template <class Work>
    explicit lasting_thread(Work&& work) : thread_(new std::jthread(std::forward<Work>(work))) {}
    ~lasting_thread() {
        if (getpid() == process_) delete thread_;
    }
    lasting_thread(const lasting_thread&) = delete;

private:
    std::jthread* const thread_;
    const pid_t process_ = getpid();
};

}  // namespace tool
