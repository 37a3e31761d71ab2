/*
 * Turns the result of a finished libuv stat request into an object for scripts. The fields go
 * through one local setter, as counts, times or flags, and counts stay numbers as long as these
 * are exact.
 */
#include "script/uv/stat_object.h"

#include "script/scalar_conversion.h"

#include <sys/stat.h>

namespace qjs {

namespace {

// Sizes are numbers to calculate with; only what a number can't hold exactly is a BigInt.
JSValue count_of(const xcontext& c, uint64_t count) {
    // Doubles hold every whole number up to 2^53, so 9007199254740992 stays a number and
    // 9007199254740993 becomes a BigInt.
    constexpr uint64_t exact = uint64_t(1) << 53;
    return count <= exact ? make_number(int64_t(count)) : JS_NewBigUint64(c, count);
}

}  // namespace

hvalue stat_object(const xcontext& c, const uv_fs_t& request) {
    const uv_stat_t& s = request.statbuf;
    hvalue made(JS_NewObject(c));
    const auto set = [&](const char* key, JSValue value) {
        JS_DefinePropertyValueStr(c, made.get(), key, value, JS_PROP_C_W_E);
    };
    set("st_dev", count_of(c, s.st_dev));
    set("st_mode", make_number(int64_t(s.st_mode)));
    const struct {
        const char* key;
        uint64_t value;
    } counts[] = {{"st_nlink", s.st_nlink},     {"st_uid", s.st_uid},       {"st_gid", s.st_gid},
                  {"st_rdev", s.st_rdev},       {"st_ino", s.st_ino},       {"st_size", s.st_size},
                  {"st_blksize", s.st_blksize}, {"st_blocks", s.st_blocks}, {"st_flags", s.st_flags},
                  {"st_gen", s.st_gen}};
    for (const auto& count : counts) set(count.key, count_of(c, count.value));
    const struct {
        const char* key;
        const uv_timespec_t& value;
    } times[] = {
        {"st_atime", s.st_atim}, {"st_mtime", s.st_mtim}, {"st_ctime", s.st_ctim}, {"st_birthtime", s.st_birthtim}};
    // Seconds with a fraction: 12 s and 500000000 ns give 12.5.
    for (const auto& time : times) set(time.key, make_number(double(time.value.tv_sec) + time.value.tv_nsec * 1e-9));
    // Mode 0100644 masked with S_IFMT leaves 0100000, a regular file. A flag that doesn't apply is
    // left out, so scripts read undefined and not false.
    const uint64_t kind = s.st_mode & S_IFMT;
    if (kind == S_IFREG) set("isFile", JS_TRUE);
    if (kind == S_IFDIR) set("isDirectory", JS_TRUE);
    if (kind == S_IFLNK) set("isSymbolicLink", JS_TRUE);
    return made;
}

}  // namespace qjs
