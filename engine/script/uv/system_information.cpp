/*
 * Answers scripts' questions about the machine and the process, and changes environment variables
 * for them. Most functions are thin layers over libuv, whose error codes become exceptions through
 * checked(). A table of rows near the end gives them their names in scripts. Paths and the values
 * of variables are converted from the system's form of file names on their way out.
 */
#include "script/uv/system_information.h"

#include "foundation/environment_variables.h"
#include "foundation/file_names.h"
#include "script/uv/error_numbers.h"
#include "script/uv/file_work.h"

#include <uv.h>

namespace qjs {

namespace {

// Asks libuv for a path, which says how much room it needs.
template <auto Ask>
tool::ustring path() {
    tool::string found;
    size_t size = 4096;
    // The first try has room for 4096 characters and the terminator. On UV_ENOBUFS libuv puts the
    // needed size into `size`, and the loop tries again with that; on success `size` is the length
    // without the terminator.
    for (int status = UV_ENOBUFS; status == UV_ENOBUFS;) {
        found.set_length(int(size));
        size = size_t(found.length()) + 1;
        status = Ask(found.mutable_chars(), &size);
        if (status != UV_ENOBUFS) checked(status);
    }
    found.set_length(int(size));
    return tool::text_of_file_name(found);
}

// Nanoseconds pass 2^53 after about 104 days, which is too many for an exact number, hence a
// BigInt.
hvalue high_resolution_time(const xcontext& c) { return hvalue(JS_NewBigUint64(c, uv_hrtime())); }

double time_of_day() {
    uv_timeval64_t now;
    checked(uv_gettimeofday(&now));
    // Whole milliseconds: 5 s and 1999 µs give 5001.
    return double(now.tv_sec * 1000 + now.tv_usec / 1000);
}

hvalue names_of_system(const xcontext& c) {
    uv_utsname_t names;
    checked(uv_os_uname(&names));
    hvalue made(JS_NewObjectProto(c, JS_NULL));
    const auto set = [&](const char* key, const char* value) {
        JS_DefinePropertyValueStr(c, made.get(), key, make_string_utf8(c, value), JS_PROP_C_W_E);
    };
    set("sysname", names.sysname);
    set("release", names.release);
    set("version", names.version);
    set("machine", names.machine);
    return made;
}

bool is_terminal(int descriptor) { return uv_guess_handle(descriptor) == UV_TTY; }

// ---- Environment variables, which may hold names of files

hvalue variables(const xcontext& c) { return with_variables(c, hvalue(JS_NewObjectProto(c, JS_NULL))); }
hvalue variable(const xcontext& c, tool::string name) {
    const std::optional<tool::string> found = tool::get_variable(name);
    return hvalue(found ? make_string(c, tool::text_of_file_name(*found)) : JS_UNDEFINED);
}
void set_variable(tool::string name, tool::wchars value) {
    if (!tool::set_variable(name, text_for_system(value))) throw system_error(UV_EINVAL);
}

// ---- Random bytes

void fill_randomly(const xcontext&, tool::bytes buffer, std::optional<byte_count> offset,
                   std::optional<byte_count> length) {
    const size_t from = offset.value_or(byte_count()).value, count = length.value_or(byte_count{buffer.size()}).value;
    // The offset is checked first so that the subtraction can't wrap. With 10 bytes, offset 4 and
    // length 8, 8 > 6 throws; a sum of the two could overflow and pass.
    if (from > buffer.size() || count > buffer.size() - from) throw om::range_error("array buffer overflow");
    // Without a loop, a request and a callback, uv_random does its work before it returns.
    checked(uv_random(nullptr, nullptr, const_cast<tool::byte*>(buffer.data()) + from, count, 0, nullptr));
}

constinit const auto rows = functions(
    constant("AF_INET", 2, 0), constant("AF_INET6", 23, 0), constant("AF_UNSPEC", 0, 0),
    method<high_resolution_time>("hrtime", 0), method<time_of_day>("gettimeofday", 0),
    method<names_of_system>("uname", 0), method<is_terminal>("isatty", 1), method<variables>("environ", 0),
    method<variable>("getenv", 0), method<set_variable>("setenv", 2), method<tool::remove_variable>("unsetenv", 1),
    method<path<uv_cwd>>("cwd", 0), method<path<uv_os_homedir>>("homedir", 0), method<path<uv_os_tmpdir>>("tmpdir", 0),
    method<path<uv_exepath>>("exepath", 0), method<fill_randomly>("random", 3));

}  // namespace

constinit const member_rows system_information = rows;

hvalue with_variables(const xcontext& c, hvalue made) {
    for (const tool::string& one : tool::all_variables()) {
        tool::chars value = one;
        // chop() takes the name off and leaves the value behind in `value`.
        const tool::string name = value.chop('=');
        JS_DefinePropertyValueStr(c, made.get(), name.c_str(), make_string(c, tool::text_of_file_name(value)),
                                  JS_PROP_C_W_E);
    }
    return made;
}

tool::ustring current_folder() {
    try {
        return path<uv_cwd>();
    } catch (const system_error&) {
        return {};  // it was removed
    }
}

}  // namespace qjs
