#include "script/uv/pipe_names.h"

#include "foundation/digests.h"
#include "foundation/encodings.h"
#include "script/uv/error_numbers.h"

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>
#include <uv.h>

namespace qjs {

namespace {

constexpr size_t longest_path = sizeof(sockaddr_un::sun_path) - 1;

tool::string private_folder() {
    const char* of_user = std::getenv("XDG_RUNTIME_DIR");
    if (of_user && *of_user == '/') return of_user;
    const std::string own = "/tmp/fenlow-" + std::to_string(getuid());
    struct stat found;
    // Somebody else may have made it first.
    if (mkdir(own.c_str(), 0700) && errno != EEXIST) throw system_error(-errno);
    if (lstat(own.c_str(), &found)) throw system_error(-errno);
    if (!S_ISDIR(found.st_mode) || found.st_uid != getuid() || found.st_mode & 077) throw system_error(UV_EACCES);
    return own;
}

}  // namespace

tool::string pipe_path(const tool::string& name) {
    if (name.is_empty() || name.to_slice().contains('\0')) throw system_error(UV_EINVAL);
    if (name[0] == '/') {
        if (size_t(name.length()) > longest_path) throw system_error(UV_ENAMETOOLONG);
        return name;
    }
    const tool::string folder = private_folder() + "/";
    const bool fits = !name.to_slice().contains('/') && size_t(folder.length() + name.length()) <= longest_path;
    const tool::string path = folder + (fits ? name : tool::sha1_hex(tool::bytes_of(name)));
    if (size_t(path.length()) > longest_path) throw system_error(UV_ENAMETOOLONG);
    return path;
}

void remove_dead_pipe(const tool::string& path) {
    sockaddr_un address{AF_UNIX, {}};
    path.to_slice().view().copy(address.sun_path, longest_path);
    const int probe = socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (probe < 0) return;
    const bool is_dead = connect(probe, reinterpret_cast<sockaddr*>(&address), sizeof address) && errno == ECONNREFUSED;
    close(probe);
    struct stat found;
    if (is_dead && !lstat(path.c_str(), &found) && S_ISSOCK(found.st_mode)) unlink(path.c_str());
}

}  // namespace qjs
