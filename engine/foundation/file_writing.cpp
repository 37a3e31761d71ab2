#include "foundation/file_writing.h"

#include "foundation/guid.h"

#include <fcntl.h>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <unistd.h>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <filesystem>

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

// A new file that goes with this, unless it has got another name.
class passing_file {
public:
    passing_file(string path, mode_t rights) : path(std::move(path)) {
        const int file = ::open(this->path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, rights);
        is_there = file >= 0;
        if (is_there) ::close(file);
    }
    ~passing_file() {
        if (is_there) ::unlink(path.c_str());
    }
    passing_file(const passing_file&) = delete;
    bool rename(const string& name) {
        const bool is_done = ::rename(path.c_str(), name.c_str()) == 0;
        is_there = is_there && !is_done;
        return is_done;
    }

    const string path;
    bool is_there;
};

// Only root can give files away.
bool hand_over(const string& path, const struct stat& old) {
    const bool is_given = ::chown(path.c_str(), old.st_uid, old.st_gid) == 0;
    ::chmod(path.c_str(), old.st_mode);  // afterwards, since a change of hands takes some of them
    return is_given;
}

// Room is taken first, so that a full disk leaves the old content.
bool overwrite(const string& path, const string& with) {
    struct stat fresh;
    const int to = ::open(path.c_str(), O_WRONLY | O_CLOEXEC), from = ::open(with.c_str(), O_RDONLY | O_CLOEXEC);
    bool is_written = to >= 0 && from >= 0 && ::fstat(from, &fresh) == 0 &&
                      (fresh.st_size == 0 || ::posix_fallocate(to, 0, fresh.st_size) == 0);
    for (off_t left = is_written ? fresh.st_size : 0; left > 0 && is_written;) {
        const ssize_t count = ::sendfile(to, from, nullptr, size_t(left));
        is_written = count > 0 || (count < 0 && errno == EINTR);
        if (count > 0) left -= count;
    }
    is_written = is_written && ::ftruncate(to, fresh.st_size) == 0 && ::fsync(to) == 0;
    if (from >= 0) ::close(from);
    if (to >= 0) ::close(to);
    return is_written;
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

    if (passing_file fresh(old + "." + make_guid_string(), is_new ? 0666 : 0600); fresh.is_there) {
        if (!write(fresh.path) || !synchronize(fresh.path)) return false;
        // Somebody else's file stays theirs, if they let us write into it.
        return (!is_new && !hand_over(fresh.path, known) && overwrite(old, fresh.path)) || fresh.rename(old);
    }
    if (is_new) return false;
    // The folder takes no new files, but the old one may still take another content.
    std::error_code none;
    const passing_file fresh((std::filesystem::temp_directory_path(none) / make_guid_string().c_str()).c_str(), 0600);
    return fresh.is_there && write(fresh.path) && overwrite(old, fresh.path);
}

}  // namespace tool
