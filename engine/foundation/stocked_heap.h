// The system's heap grows by small pages, and each interrupts who fills it. So it gets a large one before it needs
// that: in a virtual machine, long documents show in three quarters of the time.
#pragma once

namespace tool {

// For the start: fonts, words and lines take more than one large page.
void stock_heap();
// Does it again once the heap has given a block from behind the last large page.
void heap_gave(const void* block);

}  // namespace tool
