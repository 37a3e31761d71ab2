#include "foundation/encodings.h"

#include "foundation/array.h"
#include "foundation/text_convert.h"

#include <unicode/ucnv.h>

namespace tool {

namespace {

struct converter_closer {
    void operator()(UConverter* c) const { ucnv_close(c); }
};
using converter = std::unique_ptr<UConverter, converter_closer>;

converter open_converter(chars name) {
    UErrorCode status = U_ZERO_ERROR;
    converter c(ucnv_open(std::string(name.view()).c_str(), &status));
    return U_SUCCESS(status) ? std::move(c) : nullptr;
}

// Texts from outside may hold NUL, which ends texts inside.
ustring without_nul(array<char16_t>& text) {
    std::replace(text.begin(), text.end(), u'\0', u'\xFFFD');
    return ustring(wchars(text.to_slice()));
}

ustring decode_utf16(bytes data, bool big_endian) {
    array<char16_t> text;
    text.resize(int(data.length() / 2));
    for (int i = 0; i < text.size(); ++i) {
        byte low = data[size_t(2 * i)], high = data[size_t(2 * i + 1)];
        text[i] = char16_t(big_endian ? low << 8 | high : high << 8 | low);
    }
    return without_nul(text);
}

}  // namespace

bool is_known_encoding(chars name) { return bool(open_converter(name)); }

ustring decode_text(bytes data, chars name) {
    if (data.length() >= 2 && data[0] == 0xFF && data[1] == 0xFE) return decode_utf16(data.skip(2), false);
    if (data.length() >= 2 && data[0] == 0xFE && data[1] == 0xFF) return decode_utf16(data.skip(2), true);
    bool has_mark = data.length() >= 3 && data[0] == 0xEF && data[1] == 0xBB && data[2] == 0xBF;
    if (!has_mark && data.length() >= 2 && data[0] && !data[1]) return decode_utf16(data, false);

    bool is_utf8 = has_mark || name.is_empty() || name.equals_ignore_case("utf-8") || name.equals_ignore_case("utf8");
    converter c = is_utf8 ? nullptr : open_converter(name);
    array<char16_t> text;
    if (!c) {
        utf8::decode(data, text);
        return without_nul(text);
    }
    UErrorCode status = U_ZERO_ERROR;
    text.resize(int(data.length()) + 16);
    int length = ucnv_toUChars(c.get(), text.data(), text.size(), reinterpret_cast<const char*>(data.data()), int(data.length()), &status);
    if (status == U_BUFFER_OVERFLOW_ERROR) {
        status = U_ZERO_ERROR;
        text.resize(length);
        length = ucnv_toUChars(c.get(), text.data(), length, reinterpret_cast<const char*>(data.data()), int(data.length()), &status);
    }
    text.resize(length);
    return without_nul(text);
}

}  // namespace tool
