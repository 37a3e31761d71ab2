// What else ends the sleep of a thread: a display, devices, the loop of another library.
#pragma once

#include <vector>

struct pollfd;

namespace tool::async {

// Belongs to the thread that adds it. The thread's own dispatch wakes up for it; who adds it does its work.
class wake_source {
public:
    virtual void add_descriptors(std::vector<pollfd>&) = 0;  // asked before each sleep
    virtual int next_due_ms() = 0;                           // 0 when it has work now; -1 when only descriptors tell

protected:
    ~wake_source() = default;
};

void add_wake_source(wake_source&);
void remove_wake_source(wake_source&);

// For threads whose loop is somebody else's: readable when the thread's dispatch or one of the sources has something to
// do, due times included. What is asked of the thread between two pumps counts when it has woken the dispatch.
int get_poll_descriptor();

}  // namespace tool::async
