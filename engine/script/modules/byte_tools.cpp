// The functions of "@fenlow" for bytes and texts: encodings, compression, digests, encryption.
#include "foundation/base64.h"
#include "foundation/deflate.h"
#include "foundation/digests.h"
#include "foundation/encodings.h"
#include "foundation/encryption.h"
#include "foundation/lzf.h"
#include "foundation/patience.h"
#include "script/modules/system_modules.h"

#include <unicode/uchar.h>

namespace qjs {

namespace {

using byte_array = tool::array<tool::byte>;

// Those of an ArrayBuffer, or of the part that a view of one shows; none of anything else.
struct any_bytes : tool::bytes {};

// Nobody is asked in the middle of a call, and some take seconds for as much.
void check_length(size_t length) {
    // 100 << 20 is 104,857,600. The callers pass bytes, characters or base64 signs, whatever their
    // input counts in. Where patience has no end, the limit doesn't hold.
    constexpr size_t most = 100 << 20;
    if (length > most && tool::patience::has_end()) throw om::range_error("too much at once");
}

}  // namespace

template <>
struct argument<any_bytes> {
    // Only noted here; the bytes are looked up when get() is called.
    JSValueConst given;
    argument(call&, JSValueConst v) : given(v) {}
    // A value that has no bytes gives an empty range instead of an error, so that md5(5) is the
    // digest of nothing. The length is checked here, which spares the functions that take
    // any_bytes a check of their own.
    any_bytes get() const {
        ScriptBytes found;
        if (!script_bytes_of(given, &found)) return {};
        check_length(found.length);
        return {{found.data, found.length}};
    }
};

namespace {

// ---- Texts

byte_array encode(tool::wchars text, tool::string encoding) {
    // Counts UTF-16 units, before the encoder makes what may be several bytes of each.
    check_length(text.length());
    byte_array out;
    if (!tool::encode_text(text, encoding.is_empty() ? tool::string("utf-8") : encoding, out))
        throw om::type_error("unknown encoding");
    return out;
}

hvalue decode(const xcontext& c, any_bytes data, tool::string encoding) {
    return hvalue(make_string(c, tool::decode_exactly(data, encoding).to_slice()));
}

// How many characters stand before the first one of the class, or "not-" of it.
int find_direction(tool::string name, tool::wchars text, int start) {
    // The answer counts code points from `start`, while `start` itself counts UTF-16 units. For
    // "ab" and a Hebrew letter after it, "rtl" from 0 gives 2 and from 1 gives 1. A surrogate pair
    // adds one to the answer.
    check_length(text.length());
    const bool is_inverted = name.to_slice().starts_with("not-");
    const tool::chars direction = name.to_slice().skip(is_inverted ? 4 : 0);
    const auto is_of_class = [&](char32_t c) {
        const UCharDirection its = u_charDirection(UChar32(c));
        // A class other than these two has no characters: its plain name finds nothing, and "not-"
        // of it fits the first character, which gives 0.
        return direction == "ltr"   ? its == U_LEFT_TO_RIGHT
               : direction == "rtl" ? its == U_RIGHT_TO_LEFT || its == U_RIGHT_TO_LEFT_ARABIC
                                    : false;
    };
    // A negative start counts as 0.
    tool::wchars rest = text.skip(size_t(std::max(start, 0)));
    for (int passed = 0; !rest.is_empty(); ++passed) {
        if (is_of_class(rest.pop_codepoint()) != is_inverted) return passed;
    }
    // Also for a text that is empty behind `start`, since 0 would mean a hit at once.
    return -1;
}

// ---- Encryption

byte_array encrypt(tool::string key, any_bytes data) {
    byte_array out;
    // A failure throws, so that a script can't mistake an empty or partial result for the
    // encrypted bytes.
    if (!tool::encrypt_bytes(out, tool::bytes_of(key), data)) throw om::assertion_error("encryption error");
    return out;
}
byte_array decrypt(tool::string key, any_bytes data) {
    byte_array out;
    if (!tool::decrypt_bytes(out, tool::bytes_of(key), data)) throw om::assertion_error("decryption error");
    return out;
}

// ---- Compression. What doesn't expand gives what came of it.

std::optional<tool::zlib_header> header_named(const tool::string& method) {
    // No value means that the method isn't one for zlib. Both directions must ask here, or what
    // one packs the other couldn't read.
    if (method == "gz") return tool::zlib_header::gzip;
    if (method == "gzip") return tool::zlib_header::zlib;
    return {};
}

byte_array compress(any_bytes data, tool::string method) {
    const std::optional<tool::zlib_header> header = header_named(method);
    // LZF serves for an empty method and for any unknown name alike; neither is an error.
    if (!header) return tool::lzf::pack(data);
    byte_array out;
    tool::zlib_stream_transform(tool::zlib_mode::deflate, data, *header, out);
    return out;
}

byte_array decompress(any_bytes data, tool::string method) {
    const std::optional<tool::zlib_header> header = header_named(method);
    if (!header) return tool::lzf::unpack(data);
    byte_array out;
    tool::zlib_stream_transform(tool::zlib_mode::inflate, data, *header, out);
    return out;
}

// ---- Digests

tool::string md5(any_bytes data) { return tool::md5_hex(tool::md5(data)); }
tool::string sha1(any_bytes data) { return tool::sha1_hex(data); }
// Scripts get a signed number: a sum of 0xFFFFFFFF arrives as -1, and `>>> 0` in the script makes
// it unsigned again.
int crc32(any_bytes data) { return int(tool::crc32(data)); }

tool::string to_base64(any_bytes data) { return tool::base64_encode(data); }
byte_array from_base64(tool::string text) {
    // Texts don't pass through any_bytes, so the length is checked here.
    check_length(size_t(text.length()));
    return tool::base64_decode(text);
}

constinit const auto rows =
    functions(method<encode>("encode", 2), method<decode>("decode", 2), method<find_direction>("unicode", 3),
              method<encrypt>("encrypt", 2), method<decrypt>("decrypt", 2), method<compress>("compress", 2),
              method<decompress>("decompress", 2), method<md5>("md5", 1), method<sha1>("sha1", 1),
              method<crc32>("crc32", 1), method<to_base64>("toBase64", 1), method<from_base64>("fromBase64", 1));

}  // namespace

constinit const member_rows byte_tools = rows;

}  // namespace qjs
