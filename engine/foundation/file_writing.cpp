#include "foundation/file_writing.h"

#include "foundation/guid.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <cerrno>
#include <climits>
#include <cstdlib>

namespace tool {

namespace {

bool write_all(int file, bytes content) {
    while (!content.is_empty()) {
        const ssize_t count = ::write(file, content.data(), content.size());
        if (count < 0 && errno != EINTR) return false;
        if (count > 0) content = content.skip(size_t(count));
    }
    return true;
}

}  // namespace

bool write_file(const string& path, bytes content) {
    char target[PATH_MAX];  // where a link leads
    const string old = ::realpath(path.c_str(), target) ? string(target) : path;
    struct stat known;
    const bool is_new = ::stat(old.c_str(), &known) != 0;

    const string fresh = old + "." + make_guid_string();
    const int file = ::open(fresh.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, is_new ? 0666 : 0600);
    if (file < 0) return false;
    const bool is_written = write_all(file, content) && (is_new || ::fchmod(file, known.st_mode) == 0);
    const bool is_closed = ::close(file) == 0;
    if (is_written && is_closed && ::rename(fresh.c_str(), old.c_str()) == 0) return true;
    ::unlink(fresh.c_str());
    return false;
}

}  // namespace tool
