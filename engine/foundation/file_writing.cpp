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

// Else a system that fails soon after could have the new name, but not the content.
bool synchronize(const string& path) {
    const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
    const bool is_safe = file >= 0 && ::fsync(file) == 0;
    if (file >= 0) ::close(file);
    return is_safe;
}

// Only root can give files away; others' become the writer's.
bool hand_over(const string& path, const struct stat& old) {
    [[maybe_unused]] const int is_given = ::chown(path.c_str(), old.st_uid, old.st_gid);
    return ::chmod(path.c_str(), old.st_mode) == 0;  // afterwards, since a change of hands takes some of them
}

}  // namespace

bool write_file(const string& path, bytes content) {
    return replace_file(path, [content](const string& fresh) {
        const int file = ::open(fresh.c_str(), O_WRONLY | O_CLOEXEC);
        const bool is_written = file >= 0 && write_all(file, content);
        return file >= 0 && ::close(file) == 0 && is_written;
    });
}

bool replace_file(const string& path, const std::function<bool(const string&)>& write) {
    char target[PATH_MAX];  // where a link leads
    const string old = ::realpath(path.c_str(), target) ? string(target) : path;
    struct stat known;
    const bool is_new = ::stat(old.c_str(), &known) != 0;
    if (!is_new && !S_ISREG(known.st_mode)) return write(old);  // a device stays what it is

    const string fresh = old + "." + make_guid_string();
    const int file = ::open(fresh.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, is_new ? 0666 : 0600);
    if (file < 0) return false;
    ::close(file);
    if (write(fresh) && synchronize(fresh) && (is_new || hand_over(fresh, known)) &&
        ::rename(fresh.c_str(), old.c_str()) == 0)
        return true;
    ::unlink(fresh.c_str());
    return false;
}

}  // namespace tool
