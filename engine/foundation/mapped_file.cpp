/*
 * Reads a file into a buffer that the caller's function provides and enlarges, until read()
 * reports the end. mm_file lends its own heap block as that buffer and owns it until it is closed
 * or opened again. A failed read leaves it closed.
 */
#include "foundation/mapped_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>

namespace tool {

file_result read_file(const string& path, const std::function<byte*(size_t)>& resize, readable what) {
    const bool waits = what == readable::anything;
    struct stat info;
    // A pipe already waits in open(), until somebody writes.
    if (!waits && !stat(path.c_str(), &info) && !S_ISREG(info.st_mode))
        return {0, S_ISDIR(info.st_mode) ? EISDIR : ENXIO};
    int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return {0, errno};
    struct closer {
        int file;
        ~closer() { close(file); }
    } guard{file};
    if (fstat(file, &info)) return {0, errno};
    if (S_ISDIR(info.st_mode)) return {0, EISDIR};
    if (!waits) fcntl(file, F_SETFL, O_NONBLOCK);
    // One byte more than the stated size lets the end show without growing: 100 bytes fill 100 of
    // 101, and the next read() gives 0.
    size_t room = size_t(info.st_size) + 1, used = 0;
    byte* buffer = resize(room);
    while (buffer) {
        ssize_t got = read(file, buffer + used, room - used);
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) return {used, errno};
        used += size_t(got);
        if (got == 0) {
            resize(used);
            return {used, 0};
        }
        // A full buffer grows at once, since read() with no room left gives 0 and would look like
        // the end.
        if (used == room) buffer = resize(room += room / 2 + 4096);
    }
    return {used, EFBIG};
}

bool mm_file::open(const string& path) {
    close();
    file_result result = read_file(path, [this](size_t size) {
        // An empty file is open too.
        if (void* data = std::realloc(data_, std::max<size_t>(size, 1))) return data_ = static_cast<byte*>(data);
        return static_cast<byte*>(nullptr);
    });
    size_ = result.size;
    if (result.error) {
        // Frees what was read so far, and comes before errno is set, which free() might change.
        close();
        errno = result.error;
    }
    return is_open();
}

void mm_file::close() {
    std::free(std::exchange(data_, nullptr));
    size_ = 0;
}

}  // namespace tool
