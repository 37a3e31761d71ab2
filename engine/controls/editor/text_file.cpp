/*
 * Turns the bytes of a text file into UTF-16 units and back. read_text_file() notes the encoding,
 * the byte order mark and the commonest line end in a form, and write_text_file() uses the first
 * two to write the text the same way. Neither converts line ends, so that is left to the caller.
 */
#include "controls/editor/text_file.h"

#include "foundation/text_convert.h"

#include <algorithm>

namespace html::behavior {

namespace {

using encoding = text_file_form::encoding;

constexpr struct {
    encoding encoded;
    std::string_view bytes;
} marks[] = {{encoding::utf8, "\xEF\xBB\xBF"}, {encoding::utf16_le, "\xFF\xFE"}, {encoding::utf16_be, "\xFE\xFF"}};

std::string_view mark_of(encoding e) {
    for (const auto& mark : marks) {
        if (mark.encoded == e) return mark.bytes;
    }
    return {};
}

// Unit by unit, so that not even a broken file comes back as another one.
void read_units(tool::bytes content, bool is_little, tool::array<char16_t>& out) {
    out.reserve(int(content.size() / 2));
    // The flag picks the low byte: 41 00 in little endian and 00 41 in big endian both give
    // 0x0041.
    for (size_t i = 0; i + 1 < content.size(); i += 2)
        out.push(char16_t(content[i + !is_little] | content[i + is_little] << 8));
}

// The one that most lines have.
tool::ustring find_line_end(tool::wchars text) {
    int lf = 0, cr = 0, both = 0;
    for (size_t i = 0; i < text.length(); ++i) {
        if (text[i] == '\n') ++lf;
        if (text[i] != '\r') continue;
        const bool is_pair = i + 1 < text.length() && text[i + 1] == '\n';
        ++(is_pair ? both : cr);
        // Skips the line feed of a pair, which would otherwise be counted again as a single one.
        i += is_pair;
    }
    // On a tie a pair wins over a lone carriage return, but a line feed wins over both. A text of
    // one line gets a line feed too.
    return both > lf && both >= cr ? u"\r\n" : cr > lf ? u"\r" : u"\n";
}

}  // namespace

tool::array<char16_t> read_text_file(tool::bytes content, text_file_form& form) {
    form = {};
    for (const auto& mark : marks) {
        const tool::chars start(reinterpret_cast<const char*>(content.data()), content.size());
        if (!start.starts_with(tool::chars(mark.bytes))) continue;
        form.encoded = mark.encoded;
        form.has_mark = true;
        content = content.skip(mark.bytes.size());
        break;
    }
    tool::array<char16_t> text;
    if (form.encoded != encoding::utf8) {
        read_units(content, form.encoded == encoding::utf16_le, text);
    } else if (!tool::utf8::decode(content, text, true)) {
        form.encoded = encoding::latin1;
        // Drops what decode() may have written before it failed. Then each byte becomes the unit
        // of the same value, so no byte is lost.
        text.clear();
        for (tool::byte c : content) text.push(c);
    }
    form.line_end = find_line_end(text);
    return text;
}

tool::array<tool::byte> write_text_file(tool::wchars text, const text_file_form& form) {
    encoding encoded = form.encoded;
    const bool has_others = std::any_of(text.begin(), text.end(), [](char16_t c) { return c > 0xFF; });
    // One unit above 0xFF, such as 0x20AC, moves the whole file to UTF-8, since a single byte
    // can't hold it.
    if (encoded == encoding::latin1 && has_others) encoded = encoding::utf8;
    tool::array<tool::byte> out;
    if (form.has_mark) {
        for (char c : mark_of(encoded)) out.push(tool::byte(c));
    }
    if (encoded == encoding::utf8) {
        tool::utf8::encode(text, out);
        return out;
    }
    // The low byte is written in any case, the high one before or after it: 0x20AC gives 20 AC or
    // AC 20. Latin-1 has no high byte to write.
    for (char16_t c : text) {
        if (encoded == encoding::utf16_be) out.push(tool::byte(c >> 8));
        out.push(tool::byte(c));
        if (encoded == encoding::utf16_le) out.push(tool::byte(c >> 8));
    }
    return out;
}

}  // namespace html::behavior
