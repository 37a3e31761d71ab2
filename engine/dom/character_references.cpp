/*
 * Turns the name of a character into UTF-16 units, and finds how much of a text can stand as a
 * name without its semicolon, for which it has a separate, shorter list. The full table is one
 * string of entries, each a name, then hexadecimal numbers led by spaces, then a semicolon. Where
 * the entries begin is worked out at compile time, so that a binary search can run over entries of
 * differing length; it relies on the table being sorted by name.
 */
#include "dom/character_references.h"

#include "dom/character_reference_table.h"

#include <array>
#include <charconv>

namespace html {
namespace {

// Where each entry begins in the table.
constexpr auto entries = [] {
    std::array<uint16_t, character_reference_count> starts{};
    // Offsets are kept in 16 bits, so the table must stay below 65536 characters.
    static_assert(character_reference_table.size() < 0x10000);
    size_t at = 0;
    for (uint16_t& start : starts) {
        start = uint16_t(at);
        at = character_reference_table.find(';', at) + 1;
    }
    return starts;
}();

constexpr std::string_view name_at(uint16_t start) {
    return character_reference_table.substr(start, character_reference_table.find(' ', start) - start);
}

}  // namespace

bool append_character_reference(tool::wchars name, tool::array<char16_t>& out) {
    auto is_before = [](uint16_t start, tool::wchars wanted) {
        const char* own = &character_reference_table[start];  // up to a space, which comes before all that names have
        for (char16_t c : wanted) {
            if (char16_t(*own) != c) return char16_t(*own) < c;
            ++own;
        }
        return false;
    };
    auto found = std::lower_bound(entries.begin(), entries.end(), name, is_before);
    // The search stops at the first entry that is not before the name, which may be a different
    // one.
    if (found == entries.end() || !tool::equals_ascii(name, name_at(*found))) return false;

    const char* at = &character_reference_table[*found] + name.length();
    while (*at == ' ') {
        uint32_t c = 0;
        at = std::from_chars(at + 1, character_reference_table.end(), c, 16).ptr;
        if (c > 0xFFFF) {
            // 0xD7C0 is 0xD800 less 0x40, which takes the 0x10000 off in the same step: 1D504
            // gives D7C0 + 75 = D835, then DC00 + 104 = DD04.
            out.push(char16_t(0xD7C0 + (c >> 10)));
            c = 0xDC00 + (c & 0x3FF);
        }
        out.push(char16_t(c));
    }
    return true;
}

// Those of the first versions of the language.
size_t length_without_semicolon(tool::wchars name) {
    constexpr std::string_view names =
        " AElig AMP Aacute Acirc Agrave Aring Atilde Auml COPY Ccedil ETH Eacute Ecirc Egrave Euml GT Iacute Icirc "
        "Igrave Iuml LT Ntilde Oacute Ocirc Ograve Oslash Otilde Ouml QUOT REG THORN Uacute Ucirc Ugrave Uuml "
        "Yacute aacute acirc acute aelig agrave amp aring atilde auml brvbar ccedil cedil cent copy curren deg "
        "divide eacute ecirc egrave eth euml frac12 frac14 frac34 gt iacute icirc iexcl igrave iquest iuml laquo "
        "lt macr micro middot nbsp not ntilde oacute ocirc ograve ordf ordm oslash otilde ouml para plusmn pound "
        "quot raquo reg sect shy sup1 sup2 sup3 szlig thorn times uacute ucirc ugrave uml uuml yacute yen yuml ";
    constexpr size_t shortest = 2, longest = 6;
    // The longest match wins: "copy2020" is tried as copy20 and copy2 before copy gives 4. A name
    // of one character skips the loop.
    for (size_t length = std::min(name.length(), longest); length >= shortest; --length) {
        // The spaces on both sides make find match whole names, not parts of longer ones.
        char wanted[longest + 2] = {' '};
        // Units beyond ASCII become spaces, since narrowing could turn them into letters: 0x161
        // would become 0x61, an a.
        for (size_t i = 0; i < length; ++i) wanted[i + 1] = name[i] < 0x80 ? char(name[i]) : ' ';
        wanted[length + 1] = ' ';
        if (names.find({wanted, length + 2}) != names.npos) return length;
    }
    return 0;
}

}  // namespace html
