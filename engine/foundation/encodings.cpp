/*
 * Turns bytes in a named encoding into UTF-16 and back, with ICU's converters for everything but
 * UTF-8, which goes through the engine's own routines. Decoding looks at the bytes before it
 * believes the name: a mark, or a zero in second place, decides first, and only then does the name
 * choose a converter. Where no converter opens, decoding falls back on UTF-8, but encoding gives
 * up and returns false. Calls share no state, since a converter is opened for one call and closed
 * at its end.
 */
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

// Names that mean another encoding in practice than the library takes them for, and some that it doesn't know.
constexpr struct {
    const char *name, *meaning;
} aliases[] = {
    {"utf-16", "utf-16le"},
    {"us-ascii", "windows-1252"},
    {"ascii", "windows-1252"},
    {"iso-8859-1", "windows-1252"},
    {"latin1", "windows-1252"},
    {"gb2312", "gbk"},
    {"euc-cn", "gbk"},
    {"euc-kr", "windows-949"},
    {"oem", "ibm437"},
    {"x-mac-japanese", "shift_jis"},
    {"x-mac-korean", "windows-949"},
    {"x-mac-chinesetrad", "big5"},
    {"x-mac-chinesesimp", "gbk"},
    {"x-chinese-eten", "big5"},
    {"x-ebcdic-greekmodern", "ibm-875"},
    {"x-ebcdic-germany", "ibm-273"},
    {"x-ebcdic-denmarknorway", "ibm-277"},
    {"x-ebcdic-italy", "ibm-280"},
    {"x-ebcdic-finlandsweden", "ibm-278"},
    {"x-ebcdic-spain", "ibm-284"},
    {"x-ebcdic-uk", "ibm-285"},
    {"x-ebcdic-france", "ibm-297"},
    {"x-ebcdic-arabic", "ibm-420"},
    {"x-ebcdic-hebrew", "ibm-424"},
    {"x-ebcdic-thai", "ibm-838"},
    {"x-ebcdic-icelandic", "ibm-871"},
    {"x-ebcdic-turkish", "ibm-1026"},
};

// Aliases are put in before ICU sees the name, so "Latin1" opens windows-1252. Null when ICU can't
// open it; callers deal with an empty name before they come here.
converter open_converter(chars name) {
    std::string known(name.view());
    for (const auto& alias : aliases) {
        if (name.equals_ignore_case(alias.name)) known = alias.meaning;
    }
    UErrorCode status = U_ZERO_ERROR;
    converter c(ucnv_open(known.c_str(), &status));
    return U_SUCCESS(status) ? std::move(c) : nullptr;
}

// Texts from outside may hold NUL, which ends texts inside.
ustring without_nul(array<char16_t>& text) {
    // One unit for one unit, so the length stays.
    std::replace(text.begin(), text.end(), u'\0', u'\xFFFD');
    return ustring(wchars(text.to_slice()));
}

// The length is halved and rounded down, so a single byte at the end is dropped: 5 bytes give 2
// units.
ustring decode_utf16(bytes data, bool big_endian) {
    array<char16_t> text;
    text.resize(int(data.length() / 2));
    for (int i = 0; i < text.size(); ++i) {
        byte low = data[size_t(2 * i)], high = data[size_t(2 * i + 1)];
        // "low" and "high" are right for little-endian data; for big-endian the two change places.
        // 00 41 then gives 0 << 8 | 0x41, which is "A".
        text[i] = char16_t(big_endian ? low << 8 | high : high << 8 | low);
    }
    return without_nul(text);
}

}  // namespace

ustring decode_text(bytes data, chars name) {
    if (data.length() >= 2 && data[0] == 0xFF && data[1] == 0xFE) return decode_utf16(data.skip(2), false);
    if (data.length() >= 2 && data[0] == 0xFE && data[1] == 0xFF) return decode_utf16(data.skip(2), true);
    bool has_mark = data.length() >= 3 && data[0] == 0xEF && data[1] == 0xBB && data[2] == 0xBF;
    // Without a mark, text such as 3C 00 ("<" in UTF-16) is known by its zero, whatever the name
    // says.
    if (!has_mark && data.length() >= 2 && data[0] && !data[1]) return decode_utf16(data, false);

    array<char16_t> text = decode_exactly(data, has_mark ? chars() : name);
    return without_nul(text);
}

array<char16_t> decode_exactly(bytes data, chars name) {
    const bool is_utf8 = name.is_empty() || name.equals_ignore_case("utf-8") || name.equals_ignore_case("utf8");
    converter c = is_utf8 ? nullptr : open_converter(name);
    array<char16_t> text;
    // Null here means either UTF-8 or a name that ICU doesn't know.
    if (!c) {
        utf8::decode(data, text);
        return text;
    }
    UErrorCode status = U_ZERO_ERROR;
    // A guess that spares most texts a second run; the 16 leave room for a short text that grows,
    // and for ICU's closing zero.
    text.resize(int(data.length()) + 16);
    int length = ucnv_toUChars(c.get(), text.data(), text.size(), reinterpret_cast<const char*>(data.data()),
                               int(data.length()), &status);
    // ICU has returned the length it needs. The status must be cleared, since ICU's functions do
    // nothing when they are given a failure.
    if (status == U_BUFFER_OVERFLOW_ERROR) {
        status = U_ZERO_ERROR;
        text.resize(length);
        length = ucnv_toUChars(c.get(), text.data(), length, reinterpret_cast<const char*>(data.data()),
                               int(data.length()), &status);
    }
    text.resize(length);
    return text;
}

bool encode_text(wchars text, chars name, array<byte>& out) {
    out.clear();
    if (name.equals_ignore_case("utf-8")) {
        utf8::encode(text, out);
        return true;
    }
    converter c = name.is_empty() ? nullptr : open_converter(name);
    if (!c) return false;
    // The status comes by value, so both runs start clean. Overflow is no failure here, because
    // the first run has no room at all and is only after the length.
    auto convert = [&](UErrorCode status) {
        int length = ucnv_fromUChars(c.get(), reinterpret_cast<char*>(out.data()), out.size(), text.data(),
                                     int(text.length()), &status);
        return U_SUCCESS(status) || status == U_BUFFER_OVERFLOW_ERROR ? length : -1;
    };
    int length = convert(U_ZERO_ERROR);  // to measure it
    if (length < 0) return false;
    out.resize(length);
    // With exactly enough room ICU leaves out the closing zero, which is a warning and still
    // counts as success.
    return convert(U_ZERO_ERROR) == length;
}

string valid_utf8(chars text) {
    constexpr char first_of_half = '\xED';  // and of some whole ones
    // Halves of pairs, U+D800 to U+DFFF, begin with this byte in UTF-8, but so do U+D000 to
    // U+D7FF. Finding it therefore only means that the text has to be looked through.
    if (!text.contains(first_of_half)) return text;
    array<byte> valid;
    for (bytes rest = bytes_of(text); !rest.is_empty();) {
        const char32_t c = utf8::pop_codepoint(rest);
        // U+D800, written ED A0 80, comes out as EF BF BD.
        utf8::encode_codepoint(c >= 0xD800 && c < 0xE000 ? 0xFFFD : c, valid);
    }
    return string(reinterpret_cast<const char*>(valid.data()), size_t(valid.size()));
}

}  // namespace tool
