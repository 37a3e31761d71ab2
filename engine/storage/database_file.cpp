/*
 * Opens and locks the file of a database, then moves pages between it and the caller, encrypting
 * all but the first when there is a key. Opening goes from the key to the folders, the file, its
 * kind and the lock, and a failure in one of these throws. read_page() and write_page() take a
 * byte offset, not a page number, and leave the system calls to the virtual read() and write().
 * After a failed flush(), refuses_ stops all later writes.
 */
#include "storage/database_file.h"

#include "foundation/standard_streams.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <cstdlib>
#include <cstring>

namespace storage {

namespace {

tool::string folder_of(const tool::string& path) {
    const size_t slash = path.view().rfind('/');
    return slash == std::string_view::npos ? "." : path.view().substr(0, slash + 1);
}

// A new file is safe when its folder is, too. Some file systems can't do that, and some folders can't be opened.
bool synchronize_folder(const tool::string& path) {
    const int opened = ::open(folder_of(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (opened < 0) return errno == EACCES;
    const bool is_safe = ::fsync(opened) == 0 || errno == EINVAL || errno == ENOTSUP;
    ::close(opened);
    return is_safe;
}

// With those above it.
bool make_folder(const tool::string& folder) {
    // folder_of() keeps the last slash, so "/a/b/" would lead to itself for ever. Without it,
    // "/a/b" leads to "/a/", then "/a". The root becomes empty, which ends the recursion.
    const tool::string path(folder.view().substr(0, folder.view().find_last_not_of('/') + 1));
    if (path.is_empty() || ::access(path.c_str(), F_OK) == 0) return true;
    constexpr mode_t for_its_user_alone = 0700;
    return make_folder(folder_of(path)) && ::mkdir(path.c_str(), for_its_user_alone) == 0 && synchronize_folder(path);
}

[[noreturn]] void refuse(const tool::string& path, bool is_writable, int error) {
    const char* reason = strerrordesc_np(error);  // in the language of the other messages
    // Scripts look for the last three words.
    if (error == EWOULDBLOCK) reason = "this program or another one has it open, so it is in use";
    if (error == EISDIR) reason = "this is a folder";
    // A writer opens with O_CREAT, so a missing file alone doesn't give ENOENT; its folder is the
    // trouble.
    if (error == ENOENT && is_writable)
        reason =
            ::access(folder_of(path).c_str(), F_OK) == 0 ? "its folder takes no files" : "its folder can't be made";
    throw dbException(dbException::opening, ("Failed to create database file: " + std::string(reason)).c_str());
}

}  // namespace

std::unique_ptr<dbFile> dbFile::open(const tool::string& path, bool is_writable, tool::bytes key) {
    // Comes first, so that a bad key leaves no new folder or file behind.
    if (!key.is_empty() && !dbPageCipher::takes(key))
        throw dbException(dbException::opening, "The key of a database has 4 to 56 bytes");
    if (is_writable && !make_folder(folder_of(path))) refuse(path, is_writable, errno);
    tool::hold_standard_streams();
    // Without O_NONBLOCK, opening a pipe for reading would wait for a writer before its kind can
    // be checked. O_CLOEXEC keeps programs started from here from inheriting the descriptor, and
    // the lock with it.
    const int file = ::open(path.c_str(), O_CLOEXEC | O_NONBLOCK | (is_writable ? O_RDWR | O_CREAT : O_RDONLY), 0666);
    // Owns the descriptor from here on, so that it is closed when refuse() throws.
    std::unique_ptr<dbFile> opened(new dbFile(file));
    struct stat known;
    if (file < 0 || ::fstat(file, &known) != 0) refuse(path, is_writable, errno);
    if (!S_ISREG(known.st_mode)) refuse(path, is_writable, S_ISDIR(known.st_mode) ? EISDIR : EINVAL);
    if (::flock(file, LOCK_NB | (is_writable ? LOCK_EX : LOCK_SH)) != 0 ||
        (is_writable && known.st_size == 0 && !synchronize_folder(path)))
        refuse(path, is_writable, errno);
    char whole_path[PATH_MAX];
    // Works only once the file exists. If it fails, path_ stays empty and is_in_place() answers
    // true.
    if (::realpath(path.c_str(), whole_path)) opened->path_ = whole_path;
    if (!key.is_empty()) opened->cipher = std::make_unique<dbPageCipher>(key);
    return opened;
}

dbFile::~dbFile() {
    if (file_ >= 0) ::close(file_);
}

// ---- Pages

int dbFile::read_page(uint32_t place, tool::byte* page) {
    // The first page is never encrypted, as the header in it holds the vector that the cipher
    // needs.
    if (!cipher || place == 0) return read(place, page, page_size);
    tool::byte encrypted[page_size];
    const int size = read(place, encrypted, page_size);
    // A page cut short isn't decrypted: `page` stays as it was, and only the size tells.
    if (size == page_size) cipher->decrypt(encrypted, page);
    return size;
}

bool dbFile::write_page(uint32_t place, const tool::byte* page) {
    tool::byte encrypted[page_size];
    if (cipher && place > 0) {
        cipher->encrypt(page, encrypted);
        page = encrypted;
    }
    return !refuses_ && write(place, page, page_size);
}

bool dbFile::flush() {
    refuses_ = refuses_ || !synchronize();
    return !refuses_;
}

void dbFile::fail(const char* problem) {
    const std::string reason = errno ? std::string(": ") + strerrordesc_np(errno) : std::string();
    throw dbException(dbException::input_output, (problem + reason).c_str());
}

bool dbFile::is_in_place() const {
    struct stat here, there;
    // Inode numbers are unique only within one device, so both are compared.
    return path_.is_empty() || (::fstat(file_, &here) == 0 && ::stat(path_.c_str(), &there) == 0 &&
                                here.st_ino == there.st_ino && here.st_dev == there.st_dev);
}

// ---- What the system does

int dbFile::read(uint32_t place, tool::byte* out, int size) {
    int done = 0;
    while (done < size) {
        const ssize_t count = ::pread(file_, out + done, size_t(size - done), off_t(place) + done);
        if (count < 0 && errno != EINTR) return -1;
        // The end of the file: 4096 bytes asked for at 8192 in a file of 10000 give 1808.
        if (count == 0) break;
        if (count > 0) done += int(count);
    }
    return done;
}

bool dbFile::write(uint32_t place, const tool::byte* bytes, int size) {
    for (int done = 0; done < size;) {
        const ssize_t count = ::pwrite(file_, bytes + done, size_t(size - done), off_t(place) + done);
        if (count < 0 && errno != EINTR) return false;
        if (count > 0) done += int(count);
    }
    return true;
}

bool dbFile::synchronize() { return ::fdatasync(file_) == 0; }

}  // namespace storage
