// What nodes, texts and lists take: the memory of foundation/small_blocks, without that of pictures and scripts.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace tool {

size_t taken_memory();  // in bytes, by all threads
// Of others that take much, as the layers of a picture; below 0 when it is given back.
void count_memory(int64_t bytes);

// For long lists of the standard library.
template <class T>
struct counted_allocator {
    using value_type = T;

    counted_allocator() = default;
    template <class Other>
    counted_allocator(const counted_allocator<Other>&) {}
    T* allocate(size_t count) {
        count_memory(int64_t(count * sizeof(T)));
        return std::allocator<T>().allocate(count);
    }
    void deallocate(T* list, size_t count) {
        count_memory(-int64_t(count * sizeof(T)));
        std::allocator<T>().deallocate(list, count);
    }
    friend bool operator==(const counted_allocator&, const counted_allocator&) = default;
};

}  // namespace tool
