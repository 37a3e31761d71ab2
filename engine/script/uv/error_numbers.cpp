/*
 * Translates between libuv's error codes, which on Unix are the system's own numbers negated, and
 * one fixed set of numbers for scripts. A single list of names yields both the table for the
 * translation and the UV_ constants on the constructor. Native code works with libuv's codes and
 * throws them as system_error; they are translated only when the error object for the script is
 * made. Numbers that come from scripts take the opposite way before libuv sees them.
 */
#include "script/uv/error_numbers.h"

#include <uv.h>

namespace qjs {

namespace {

// clang-format off
#define SYSTEM_ERRORS(E) \
    E(E2BIG, -4093) E(EACCES, -4092) E(EADDRINUSE, -4091) E(EADDRNOTAVAIL, -4090) \
    E(EAFNOSUPPORT, -4089) E(EAGAIN, -4088) E(EAI_ADDRFAMILY, -3000) E(EAI_AGAIN, -3001) \
    E(EAI_BADFLAGS, -3002) E(EAI_BADHINTS, -3013) E(EAI_CANCELED, -3003) E(EAI_FAIL, -3004) \
    E(EAI_FAMILY, -3005) E(EAI_MEMORY, -3006) E(EAI_NODATA, -3007) E(EAI_NONAME, -3008) \
    E(EAI_OVERFLOW, -3009) E(EAI_PROTOCOL, -3014) E(EAI_SERVICE, -3010) E(EAI_SOCKTYPE, -3011) \
    E(EALREADY, -4084) E(EBADF, -4083) E(EBUSY, -4082) E(ECANCELED, -4081) \
    E(ECHARSET, -4080) E(ECONNABORTED, -4079) E(ECONNREFUSED, -4078) E(ECONNRESET, -4077) \
    E(EDESTADDRREQ, -4076) E(EEXIST, -4075) E(EFAULT, -4074) E(EFBIG, -4036) \
    E(EHOSTUNREACH, -4073) E(EINTR, -4072) E(EINVAL, -4071) E(EIO, -4070) \
    E(EISCONN, -4069) E(EISDIR, -4068) E(ELOOP, -4067) E(EMFILE, -4066) \
    E(EMSGSIZE, -4065) E(ENAMETOOLONG, -4064) E(ENETDOWN, -4063) E(ENETUNREACH, -4062) \
    E(ENFILE, -4061) E(ENOBUFS, -4060) E(ENODEV, -4059) E(ENOENT, -4058) \
    E(ENOMEM, -4057) E(ENONET, -4056) E(ENOPROTOOPT, -4035) E(ENOSPC, -4055) \
    E(ENOSYS, -4054) E(ENOTCONN, -4053) E(ENOTDIR, -4052) E(ENOTEMPTY, -4051) \
    E(ENOTSOCK, -4050) E(ENOTSUP, -4049) E(EOVERFLOW, -4026) E(EPERM, -4048) \
    E(EPIPE, -4047) E(EPROTO, -4046) E(EPROTONOSUPPORT, -4045) E(EPROTOTYPE, -4044) \
    E(ERANGE, -4034) E(EROFS, -4043) E(ESHUTDOWN, -4042) E(ESPIPE, -4041) \
    E(ESRCH, -4040) E(ETIMEDOUT, -4039) E(ETXTBSY, -4038) E(EXDEV, -4037) \
    E(UNKNOWN, -4094) E(EOF, -4095) E(ENXIO, -4033) E(EMLINK, -4032) \
    E(EHOSTDOWN, -4031) E(EREMOTEIO, -4030) E(ENOTTY, -4029) E(EFTYPE, -4028) \
    E(EILSEQ, -4027) E(ESOCKTNOSUPPORT, -4025)
// clang-format on

constexpr struct {
    // Each row pairs the fixed number with this system's. On Linux, ENOENT is {-4058, -2}, while
    // EOF is -4095 on both sides.
    int documented, of_libuv;
} numbers[] = {
#define ROW(name, number) {number, UV_##name},
    SYSTEM_ERRORS(ROW)
#undef ROW
};

}  // namespace

// On Linux, -2 becomes -4058. A status of 0 is in no row and stays 0, so callers may pass a
// success through, too.
int documented_error(int code) {
    for (const auto& known : numbers) {
        if (known.of_libuv == code) return known.documented;
    }
    return code;
}

int error_of_libuv(int documented) {
    for (const auto& known : numbers) {
        if (known.documented == documented) return known.of_libuv;
    }
    return documented;
}

// Takes libuv's code, not the fixed number: the text is looked up with the code as it is, and only
// errno is translated.
hvalue make_system_error(const xcontext& c, int code) {
    hvalue error(JS_NewError(c));
    JS_DefinePropertyValueStr(c, error.get(), "message", make_string_utf8(c, uv_strerror(code)), hidden);
    JS_DefinePropertyValueStr(c, error.get(), "errno", JS_NewInt32(c, documented_error(code)), hidden);
    return error;
}

system_error::system_error(int code) : error(uv_strerror(code)), code_(code) {}
// The object is made only here, because it needs a context, which the place that threw may not
// have had. JS_Throw takes over the reference, hence the release.
JSValue system_error::raise(JSContext* c) const { return JS_Throw(c, make_system_error(c, code_).release()); }

int checked(int result) {
    // Counts, sizes and descriptors, which libuv answers as numbers from 0 up, pass unchanged.
    if (result < 0) throw system_error(result);
    return result;
}

// ---- The constructor

namespace {

// The script gives a fixed number, so it is first turned into libuv's: on Linux, new Error(-4058)
// looks up the text of -2, and its errno is -4058 again. The count is checked so that a missing
// argument isn't read.
JSValue construct_error(JSContext* c, JSValueConst, int count, JSValueConst* arguments) {
    return guarded(c, [&] {
        return make_system_error(c, error_of_libuv(to_int(c, count ? arguments[0] : JS_UNDEFINED))).release();
    });
}

const char* text_of_error(int number) { return uv_strerror(error_of_libuv(number)); }

// CONSTANT starts with a comma, so that the list goes on after strerror. The constants carry the
// fixed numbers and can be compared with errno directly.
constinit const auto error_statics = functions(method<text_of_error>("strerror", 1, 0)
#define CONSTANT(name, number) , constant("UV_" #name, number, 0)
                                                   SYSTEM_ERRORS(CONSTANT));
#undef CONSTANT

}  // namespace

hvalue make_error_constructor(const xcontext& c) {
    // With JS_CFUNC_constructor, QuickJS refuses a call without `new`.
    hvalue constructor(JS_NewCFunction2(c, construct_error, "Error", 1, JS_CFUNC_constructor, 0));
    install(c, constructor.get(), error_statics);
    return constructor;
}

}  // namespace qjs
