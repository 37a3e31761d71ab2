/*
 * Turns characters into what text-transform shows, with one call of show for each. The object
 * remembers the last two units as they were written and tells from them whether a word begins or
 * goes on, so characters have to come in their order. Changed ones are put into a buffer of four
 * units, which the next call overwrites.
 */
#include "layout/text/text_case.h"

#include "foundation/unicode_case.h"
#include "style/style_codes.h"

#include <unicode/uchar.h>
#include <unicode/ustring.h>

#include <iterator>

namespace html {

namespace {

// Combining marks and the halves of surrogate pairs count as letters, too. Below 0x80 one
// comparison is enough: 'Q' comes to 16 and passes, '@' comes to -1, which is huge as an unsigned
// number.
bool is_letter(char16_t c) {
    if (c < 0x80) return (c | 32) - 'a' < 26u;
    return U_MASK(u_charType(c)) & (U_GC_L_MASK | U_GC_M_MASK | U_GC_CS_MASK);
}

// Whether a word begins behind these two. An apostrophe between letters goes on with it.
bool begins_word(char16_t before, char16_t last) {
    auto is_part = [](char16_t c) {
        if (c > 127) return !(U_MASK(u_charType(c)) & (U_GC_P_MASK | U_GC_Z_MASK));
        return tool::uchar::is_digit(c) || is_letter(c) || c == '@' || c == '_' || c == '`' || c == '~';
    };
    // The t of "don't" has a letter and an apostrophe before it and begins nothing; that of "'tis"
    // has a space before the apostrophe and begins a word.
    return !is_part(last) && !(last == '\'' && is_part(before));
}

// As wide as an ideograph.
char16_t to_full_width(char16_t c) {
    if (c == ' ') return 0x3000;
    // 'A' is 0x41 and becomes 0xFF21.
    return c > ' ' && c < 0x7F ? char16_t(c + 0xFEE0) : c;
}

}  // namespace

bool text_case::is_small(char16_t c) { return tool::uchar::to_upper(c) != c; }

case_language text_case::find_language(tool::wchars language) {
    // "el" and "el-GR" are Greek, but "ell" isn't taken for it: a third letter makes another code.
    if (language.length() > 2 && language[2] != '-') return case_language::any;
    if (language.starts_with(u"tr")) return case_language::turkish;
    if (language.starts_with(u"az")) return case_language::azeri;
    if (language.starts_with(u"el")) return case_language::greek;
    return language.starts_with(u"lt") ? case_language::lithuanian : case_language::any;
}

std::u16string_view text_case::show(std::u16string_view character, std::u16string_view behind, int transform,
                                    case_language language) {
    const char16_t c = character[0];
    // Both are read before remember puts this character in the place of the last one. It mustn't
    // be empty.
    const bool begins = begins_word(before_, last_), is_in_word = is_letter(last_);
    remember(character.back());
    switch (transform) {
        case text_transform::capitalize: {
            if (!begins) return character;
            // The first half of a letter that stands for two, as that of "dž", is enough.
            shown_[0] = char16_t(tool::uchar::to_upper(c));
            return character.size() > 1 ? map(character, text_transform::uppercase, language)
                                        : std::u16string_view(shown_, 1);
        }
        case text_transform::full_width:
            if (character.size() > 1) return character;
            shown_[0] = to_full_width(c);
            return {shown_, 1};
        case text_transform::lowercase: {
            // At the end of a word it looks different.
            constexpr char16_t sigma = u'\u03A3', final_sigma = u'\u03C2';
            // The last letter of "ΟΔΟΣ" becomes "ς"; a "Σ" that stands alone is in no word and
            // becomes "σ".
            if (c == sigma && is_in_word && (behind.empty() || !is_letter(behind[0])))
                return shown_[0] = final_sigma, std::u16string_view(shown_, 1);
            return map(character, transform, language);
        }
        case text_transform::uppercase: {
            // "ή" keeps its accent as a word of its own, and nowhere else.
            if (language != case_language::greek || !(is_in_word || (!behind.empty() && is_letter(behind[0]))))
                return map(character, transform, language);
            // A letter in front makes the mapping see a word: "αή" gives "ΑΗ", of which the first
            // letter is cut off.
            const std::u16string in_word = u"\u03B1" + std::u16string(character);
            return map(in_word, transform, language).substr(1);
        }
        default: return character;
    }
}

// Some letters become two, as that of "Straße".
std::u16string_view text_case::map(std::u16string_view character, int transform, case_language language) {
    const bool to_upper = transform == text_transform::uppercase;
    // ASCII letters are mapped without ICU unless the language has rules of its own, as Turkish
    // has for "i".
    if (character[0] < 0x80 && language == case_language::any) {
        shown_[0] = char16_t(to_upper ? tool::uchar::to_upper(character[0]) : tool::uchar::to_lower(character[0]));
        return {shown_, 1};
    }
    // In the order of case_language, whose value is the index.
    constexpr const char* names[] = {"", "tr", "az", "el", "lt"};
    UErrorCode error = U_ZERO_ERROR;
    const int length = (to_upper ? u_strToUpper : u_strToLower)(shown_, int(std::size(shown_)), character.data(),
                                                                int(character.size()), names[int(language)], &error);
    // A result of more than four units is an error for ICU, and the character then stays as it was
    // written.
    return U_SUCCESS(error) && length > 0 ? std::u16string_view(shown_, size_t(length)) : character;
}

}  // namespace html
