#include "foundation/blob.h"

#include <cstdlib>
#include <cstring>
#include <new>

namespace tool {

namespace {

// Large blocks come from the system as zeros, without being written to.
byte* allocate_zeros(size_t length) {
    if (void* data = std::calloc(std::max<size_t>(length, 1), 1)) return static_cast<byte*>(data);
    throw std::bad_alloc();
}

}  // namespace

handle<memory_blob> blob::clone() const { return new memory_blob(bytes()); }

memory_blob::memory_blob(size_t length) : resource_x(allocate_zeros(length), length, false) {}
memory_blob::memory_blob(tool::bytes data) : memory_blob(data.length()) {
    if (data.length()) std::memcpy(writable_bytes().data(), data.data(), data.length());
}
memory_blob::~memory_blob() { std::free(writable_bytes().data()); }

std::span<uint32_t> memory_blob::words() {
    std::span<byte> all = writable_bytes();
    return {reinterpret_cast<uint32_t*>(all.data()), all.size() / 4};
}

}  // namespace tool
