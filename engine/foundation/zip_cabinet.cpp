/*
 * Reads zip archives into a cabinet, and writes new ones from a producer, to memory or to a file.
 * The library handles the container, while packing, encryption and checksums are done here, so
 * entries are opened raw in both directions. Reading goes from load_zip through read_entry to
 * add_item; writing goes through write_archive and write_entries to write_entry, one entry for
 * each that the producer gives. Archives in memory reach the library through memory_stream and its
 * callbacks, so that stream must outlive the archive handle.
 */
#include "foundation/zip_cabinet.h"

#include "foundation/deflate.h"
#include "foundation/digests.h"
#include "foundation/file_writing.h"
#include "foundation/text_convert.h"

#include <unzip.h>
#include <zip.h>
#include <zlib.h>
#include <ctime>
#include <random>

namespace tool {

namespace {

// An archive in memory, as the library's stream. Reads from `source`, or writes to `target`.
struct memory_stream {
    bytes source;
    array<byte>* target = nullptr;
    // Stays within 0 and size(): seek refuses to go further and write extends the target first.
    // The subtraction in read relies on that.
    size_t position = 0;

    size_t size() const { return target ? size_t(target->size()) : source.length(); }
};

memory_stream& of(void* stream) { return *static_cast<memory_stream*>(stream); }

uLong read(void*, void* stream, void* to, uLong wanted) {
    memory_stream& s = of(stream);
    bytes all = s.target ? s.target->to_slice() : s.source;
    // Near the end less comes than was wanted, and at the end 0.
    size_t count = std::min<size_t>(wanted, all.length() - s.position);
    if (count) std::memcpy(to, all.data() + s.position, count);
    s.position += count;
    return uLong(count);
}

uLong write(void*, void* stream, const void* from, uLong count) {
    memory_stream& s = of(stream);
    size_t end = s.position + count;
    // A stream without a target, or one that would outgrow the limit, stores nothing. The library
    // takes the short count for a failed write.
    if (!s.target || end > max_expanded_size) return 0;
    // Capacity grows by half at least, so that many small writes don't move the whole array each
    // time. A write that lies within the present size, as when the library goes back to complete
    // an entry's header, leaves the size alone.
    if (end > s.size()) s.target->reserve(int(std::max(end, s.size() * 3 / 2))), s.target->resize(int(end));
    if (count) std::memcpy(s.target->data() + s.position, from, count);
    s.position = end;
    return count;
}

long seek(void*, void* stream, ZPOS64_T offset, int origin) {
    memory_stream& s = of(stream);
    size_t from = origin == ZLIB_FILEFUNC_SEEK_CUR ? s.position : origin == ZLIB_FILEFUNC_SEEK_END ? s.size() : 0;
    // From 100 an offset of -22 gives 78. A place before the beginning wraps to a huge number,
    // which the check against the size refuses as well.
    size_t to = from + size_t(offset);  // wraps for negative offsets
    if (to > s.size()) return -1;
    s.position = to;
    return 0;
}

// The path that the library hands to `open` is the stream itself.
zlib_filefunc64_def memory_functions = {
    [](void*, const void* stream, int) { return const_cast<void*>(stream); },
    read,
    write,
    [](void*, void* stream) { return ZPOS64_T(of(stream).position); },
    seek,
    [](void*, void*) { return 0; },
    [](void*, void*) { return 0; },
    nullptr,
};

constexpr int encrypted_flag = 1;
constexpr int names_are_utf8_flag = 1 << 11;
// These bytes stand before the packed data of an encrypted entry and count in its compressed size.
constexpr int encryption_header = 12;

// The traditional encryption of zip files. That of the library can't be read by others on 64-bit systems.
class zip_encryption {
public:
    // The password only brings the keys into their starting state. They change with every byte
    // after that, so an object serves one entry, from its first byte on.
    explicit zip_encryption(const string& password) {
        for (char c : password.to_slice()) advance(byte(c));
    }
    // The keys advance with the plain byte, here as in decrypt, or the two would drift apart after
    // the first byte. Hence the copy before the mask is applied.
    void encrypt(byte& b) {
        byte plain = b;
        b ^= next_mask();
        advance(plain);
    }
    void decrypt(byte& b) {
        b ^= next_mask();
        advance(b);
    }

private:
    static uint32_t add_crc(uint32_t crc, byte b) { return uint32_t(get_crc_table()[(crc ^ b) & 0xFF]) ^ (crc >> 8); }
    byte next_mask() const {
        // With t cut to 16 bits the product stays below 2^32, so nothing is lost before the shift.
        uint32_t t = (keys_[2] | 2) & 0xFFFF;
        return byte((t * (t ^ 1)) >> 8);
    }
    void advance(byte b) {
        keys_[0] = add_crc(keys_[0], b);
        keys_[1] = (keys_[1] + (keys_[0] & 0xFF)) * 134775813 + 1;
        keys_[2] = add_crc(keys_[2], byte(keys_[1] >> 24));
    }

    uint32_t keys_[3] = {0x12345678, 0x23456789, 0x34567890};
};

// The entry that the archive stands at; false when it is damaged or needs another password.
bool read_entry(unzFile archive, const unz_file_info64& info, const string& password, array<byte>& data) {
    int method = 0, level = 0;
    // The last argument asks for raw reading: the bytes come as they are stored, still packed and
    // encrypted.
    if (unzOpenCurrentFile2(archive, &method, &level, 1) != UNZ_OK) return false;
    // The size that the archive claims isn't believed before the data has come.
    array<byte> stored;
    int used = 0, got = 1;
    // The buffer has one byte more than the entry claims, so a full read still leaves room for the
    // call that returns 0 at the end. For 3 MiB it starts with 1 MiB + 1 byte; when these are
    // full, twice that and 1 MiB more would exceed the claim, so it becomes 3 MiB + 1.
    while (got > 0 && size_t(used) <= info.compressed_size) {
        if (used == stored.size())
            stored.resize(int(std::min<size_t>(info.compressed_size, size_t(used) * 2 + (1 << 20)) + 1));
        got = unzReadCurrentFile(archive, stored.data() + used, unsigned(stored.size() - used));
        // An error is negative and must not reduce the count; it ends the loop and is told apart
        // below.
        used += std::max(got, 0);
    }
    stored.resize(used);
    unzCloseCurrentFile(archive);
    if (got < 0 || size_t(used) != info.compressed_size) return false;

    if (info.flag & encrypted_flag) {
        if (used < encryption_header) return false;
        zip_encryption encryption(password);
        // The header is decrypted along with the data, since the keys must have passed over it
        // before the first real byte. Only then is it cut off.
        for (byte& b : stored) encryption.decrypt(b);
        stored.remove_range(0, encryption_header);
    }
    // Entries are either deflated, without a zlib header around the data, or stored plainly
    // (method 0). Other methods count as unreadable.
    if (method == Z_DEFLATED) {
        if (!zlib_stream_transform(zlib_mode::inflate, stored, zlib_header::none, data, info.uncompressed_size))
            return false;
    } else if (method == 0) {
        data = std::move(stored);
    } else {
        return false;
    }
    // This also finds a wrong password: decryption itself can't fail, it merely yields other
    // bytes, which then don't unpack or don't match the checksum.
    return size_t(data.size()) == info.uncompressed_size && crc32(data) == info.crc;
}

bool write_entry(zipFile archive, const string& name, const zip_fileinfo& info, bytes data, const string& password) {
    // Taken from the plain data, before packing, as the format wants it and read_entry compares
    // it.
    const uint32_t checksum = crc32(data);
    array<byte> stored;
    if (!zlib_stream_transform(zlib_mode::deflate, data, zlib_header::none, stored)) return false;
    int flags = names_are_utf8_flag;
    if (!password.is_empty()) {
        flags |= encrypted_flag;
        // Random bytes, so that equal files look different, and one that tells a wrong password.
        byte header[encryption_header];
        std::random_device random;
        for (byte& b : header) b = byte(random());
        // The highest byte of the checksum: 0xA1 for 0xA1B2C3D4. A reader that decrypts the header
        // can compare it before it unpacks anything.
        header[encryption_header - 1] = byte(checksum >> 24);
        // Put in front before the encryption starts, so that the keys run over the header first,
        // in the order in which read_entry undoes it.
        stored.insert_range(0, header);
        zip_encryption encryption(password);
        for (byte& b : stored) encryption.encrypt(b);
    }
    if (zipOpenNewFileInZip4_64(archive, name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED,
                                Z_DEFAULT_COMPRESSION, 1, -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY, nullptr, 0, 0,
                                uLong(flags), 0) != ZIP_OK)
        return false;
    bool written = zipWriteInFileInZip(archive, stored.data(), unsigned(stored.size())) == ZIP_OK;
    // In raw mode the library sees only packed bytes, so the plain length and checksum are handed
    // to it here. The entry is closed even when writing it failed.
    return zipCloseFileInZipRaw64(archive, data.length(), checksum) == ZIP_OK && written;
}

bool write_entries(zipFile archive, const zip_producer& next, const string& password) {
    // All entries get the same time, that of the writing.
    std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    zip_fileinfo info{};
    info.tmz_date = {uInt(local.tm_sec),  uInt(local.tm_min), uInt(local.tm_hour),
                     uInt(local.tm_mday), uInt(local.tm_mon), uInt(local.tm_year + 1900)};
    string name;
    array<byte> data;
    // Data and attributes are reset between entries, the name is not: the producer has to set it
    // each time.
    for (uint32_t attributes = 0; next(name, data, attributes); data.clear(), attributes = 0) {
        info.internal_fa = info.external_fa = attributes;
        if (!write_entry(archive, name, info, data, password)) return false;
    }
    return true;
}

bool write_archive(zipFile archive, const zip_producer& next, const string& password) {
    if (!archive) return false;
    struct closer {
        void operator()(void* archive) const { zipClose(archive, nullptr); }
    };
    // Closes the archive when the producer throws. On the normal path the handle is released and
    // closed by hand, because the result of closing counts: that is when the directory of the
    // archive gets written.
    std::unique_ptr<void, closer> closed(archive);
    const bool is_written = write_entries(archive, next, password);
    return zipClose(closed.release(), nullptr) == ZIP_OK && is_written;
}

}  // namespace

// An archive without entries begins with another signature, so the answer for it is false.
bool is_zip(bytes data) {
    static constexpr byte signature[] = {'P', 'K', 3, 4};
    return data.length() > 10 && data.starts_with(signature);
}

bool cabinet::load_zip(bytes data, const string& password, string* broken_item) {
    memory_stream source{data};
    struct closer {
        void operator()(void* archive) const { unzClose(archive); }
    };
    std::unique_ptr<void, closer> archive(unzOpen2_64(reinterpret_cast<const char*>(&source), &memory_functions));
    if (!archive) return false;

    // What all items may still expand to together. With a limit of 100 and a first item of 60, a
    // second one of 50 is refused before it is read. read_entry makes sure that the claimed size
    // is the real one, so subtracting it is exact.
    size_t room = max_expanded_size;
    int state = unzGoToFirstFile(archive.get());
    for (; state == UNZ_OK; state = unzGoToNextFile(archive.get())) {
        unz_file_info64 info;
        // Asked twice: first for the length of the name, then for the name itself once there is
        // room for it.
        if (unzGetCurrentFileInfo64(archive.get(), &info, nullptr, 0, nullptr, 0, nullptr, 0) != UNZ_OK) return false;
        string name;
        name.set_length(int(info.size_filename));
        if (unzGetCurrentFileInfo64(archive.get(), &info, name.mutable_chars(), info.size_filename, nullptr, 0, nullptr,
                                    0) != UNZ_OK)
            return false;
        // A later item of the same name is passed over unread, so damage in it isn't noticed.
        // Items that the cabinet had before loading win too.
        if (find_item(name)) continue;
        // Folders are told by the end of their name, with either slash. They get no content and
        // take nothing from the room.
        bool is_folder = name.to_slice().ends_with("/") || name.to_slice().ends_with("\\");
        array<byte> content;
        if (!is_folder) {
            if (std::max(info.uncompressed_size, info.compressed_size) > room ||
                !read_entry(archive.get(), info, password, content)) {
                if (broken_item) *broken_item = name;
                return false;
            }
            room -= info.uncompressed_size;
        }
        add_item(name, std::move(content), uint32_t(info.external_fa), is_folder);
    }
    // Any other state means that the directory broke off. The items added until then stay in the
    // cabinet.
    return state == UNZ_END_OF_LIST_OF_FILE;
}

void cabinet::add_item(const string& name, array<byte> data, uint32_t attributes, bool is_folder) {
    handle<item> added = new item;
    added->name = name;
    added->is_folder = is_folder;
    added->attributes = attributes;
    added->data = std::move(data);
    items_.set(name, added);
}

// The pointer is borrowed: the cabinet holds the item, so whoever needs it longer makes a handle.
cabinet::item* cabinet::find_item(const string& name) const {
    const handle<item>* found = items_.find(name);
    return found ? found->get() : nullptr;
}

bool cabinet::get_file_data(const string& name, bytes& data) const {
    item* found = find_item(name);
    if (!found || found->is_folder) return false;
    data = found->data;
    return true;
}

// There is no password here: archives in memory are written unencrypted.
bool zip_to_memory(const zip_producer& next, array<byte>& out) {
    out.clear();
    memory_stream target{{}, &out};
    return write_archive(
        zipOpen2_64(reinterpret_cast<const char*>(&target), APPEND_STATUS_CREATE, nullptr, &memory_functions), next,
        {});
}

bool zip_to_file(const string& path, const zip_producer& next, const string& password) {
    // The archive goes to the path that replace_file supplies, through the library's own file
    // functions instead of memory_stream.
    return replace_file(path, [&](const string& fresh) {
        return write_archive(zipOpen64(fresh.c_str(), APPEND_STATUS_CREATE), next, password);
    });
}

}  // namespace tool
