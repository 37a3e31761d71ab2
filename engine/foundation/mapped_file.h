// Whole files in memory. They are read, not mapped: a mapped file that somebody cuts short ends the process.
#pragma once

#include "foundation/text.h"

#include <functional>

namespace tool {

// Pipes and devices may never end, and neither may some files of the system, as /proc/kmsg. Who can't wait reads files
// alone, and of these only what is there.
enum class readable { files, anything };

// Reads to the end, whatever the size says: files grow, and those of the system have none. `resize` makes the buffer
// that long, keeping what is in it, and answers its start; null refuses the file as too big.
// Answers the size, or the system's error code.
struct file_result {
    size_t size = 0;
    int error = 0;
};
file_result read_file(const string& path, const std::function<byte*(size_t)>& resize, readable = readable::files);

class mm_file {
public:
    mm_file() = default;
    ~mm_file() { close(); }
    mm_file(const mm_file&) = delete;
    mm_file& operator=(const mm_file&) = delete;

    // False, with the system's code in errno, when it can't be read.
    bool open(const string& path);
    void close();
    bool is_open() const { return data_; }
    bytes content() const { return {data_, size_}; }

private:
    byte* data_ = nullptr;
    size_t size_ = 0;
};

}  // namespace tool
