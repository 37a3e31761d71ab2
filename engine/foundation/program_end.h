// What becomes of the library when its program ends.
#pragma once

namespace tool {

// exit() destroys nothing of the library: functions and global objects of the host, and threads that go on meanwhile, may
// still call it. What has to be kept or ended by then is told here. It isn't called in the children of fork(), which have
// none of their parent's threads.
void at_program_end(void (*end)(void* of), void* of);

}  // namespace tool
