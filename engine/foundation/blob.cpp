#include "foundation/blob.h"

#include "foundation/large_pages.h"

#include <cstdlib>
#include <cstring>
#include <new>

#include <sys/mman.h>

namespace tool {

namespace {

// Large blocks have pages of their own, as large as the system has them: it takes as long to hand out one of these as a
// small one. 0 for other blocks.
size_t length_of_pages(size_t length) {
    return length < large_page ? 0 : (length + large_page - 1) & ~(large_page - 1);
}

byte* allocate_zeros(size_t length) {
    if (const size_t pages = length_of_pages(length)) {
        void* data = mmap(nullptr, pages, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        if (data == MAP_FAILED) throw std::bad_alloc();
        prefer_large_pages(data, pages);
        return static_cast<byte*>(data);
    }
    if (void* data = std::calloc(std::max<size_t>(length, 1), 1)) return static_cast<byte*>(data);
    throw std::bad_alloc();
}

void free_block(std::span<byte> block) {
    if (const size_t pages = length_of_pages(block.size()))
        munmap(block.data(), pages);
    else
        std::free(block.data());
}

}  // namespace

handle<memory_blob> blob::clone() const { return new memory_blob(bytes()); }

memory_blob::memory_blob(size_t length) : resource_x(allocate_zeros(length), length, false) {}
memory_blob::memory_blob(tool::bytes data) : memory_blob(data.length()) {
    if (data.length()) std::memcpy(writable_bytes().data(), data.data(), data.length());
}
memory_blob::~memory_blob() { free_block(writable_bytes()); }

std::span<uint32_t> memory_blob::words() {
    std::span<byte> all = writable_bytes();
    return {reinterpret_cast<uint32_t*>(all.data()), all.size() / 4};
}

}  // namespace tool
