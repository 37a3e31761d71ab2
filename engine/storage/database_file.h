// The file of a database, page by page, and how a database says that something went wrong.
#pragma once

#include "foundation/error.h"
#include "storage/page_cipher.h"

#include <memory>

namespace storage {

inline constexpr uint32_t page_size = 4096;

class dbException : public tool::error {
public:
    enum reason { not_open = 1, opening, input_output, argument, no_space, damaged };
    dbException(reason code, const char* message) : tool::error(message), code(code) {}
    const reason code;
};

class dbFile {
public:
    // A writer has the file alone, and makes one that isn't there yet; readers share it. Without a key, its pages
    // aren't encrypted. Throws when it can't be opened, or the key doesn't have 4 to 56 bytes.
    static std::unique_ptr<dbFile> open(const tool::string& path, bool is_writable, tool::bytes key = {});
    virtual ~dbFile();
    dbFile(const dbFile&) = delete;

    // Answers how many bytes there were, or −1.
    int read_page(uint32_t place, tool::byte* page);
    // A page that couldn't be written can be tried again. After a flush that failed, nothing is written any more: the
    // system may have dropped what it didn't write, though the next flush would succeed.
    bool write_page(uint32_t place, const tool::byte* page);
    bool flush();
    void refuse_writing() { refuses_ = true; }
    bool refuses_writing() const { return refuses_; }
    [[noreturn]] static void fail(
        const char* problem);  // with the system's reason, right after it has refused something
    // False when somebody has removed the file, or put another one in its place: what is written then is lost.
    bool is_in_place() const;

    // For all pages but the first one.
    std::unique_ptr<dbPageCipher> cipher;

protected:
    explicit dbFile(int file) : file_(file) {}

    virtual int read(uint32_t place, tool::byte* out, int size);
    virtual bool write(uint32_t place, const tool::byte* bytes, int size);
    virtual bool synchronize();

private:
    const int file_;
    tool::string path_;  // from the root, and without links
    bool refuses_ = false;
};

}  // namespace storage
