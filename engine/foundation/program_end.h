// What becomes of the library when its program ends.
#pragma once

namespace tool {

// exit() destroys nothing of the library: functions and global objects of the host, and threads that go on meanwhile, may
// still call it. What has to be kept or ended by then is told here. It isn't called in the children of fork(), which have
// none of their parent's threads.
void at_program_end(void (*end)(void* of), void* of);

// Of a loop that sleeps. The libraries that windows draw with are destroyed at the very end: by then their threads rest,
// and none of them goes on.
class thread_rest {
public:
    thread_rest();
    ~thread_rest();
    thread_rest(const thread_rest&) = delete;
};
// Called once a library is there that ends earlier than most: before whatever was registered until now.
void threads_rest_from_here();
bool is_program_over();

}  // namespace tool
