#include "layout/text/text_case.h"

#include "foundation/unicode_case.h"
#include "style/style_codes.h"

#include <unicode/ustring.h>

#include <iterator>

namespace html {

namespace {

constexpr char16_t no_break_space = 0xA0;

// Whether a word begins behind these two. An apostrophe between letters goes on with it.
bool begins_word(char16_t before_that, char16_t before) {
    auto is_part = [](char16_t c) {
        return (c > 127 && c != no_break_space) || tool::uchar::is_digit(c) || (c | 32) - 'a' < 26u || c == '@' ||
               c == '_' || c == '`' || c == '~';
    };
    return !is_part(before) && !(before == '\'' && is_part(before_that));
}

// As wide as an ideograph.
char16_t to_full_width(char16_t c) {
    if (c == ' ') return 0x3000;
    return c > ' ' && c < 0x7F ? char16_t(c + 0xFEE0) : c;
}

}  // namespace

bool text_case::is_small(char16_t c) { return tool::uchar::to_upper(c) != c; }

std::u16string_view text_case::show(char16_t c, int transform, bool has_dotted_i) {
    const bool begins = begins_word(before_that_, before_);
    remember(c);
    shown_[0] = c;
    size_t count = 1;
    switch (transform) {
        case text_transform::capitalize:
            if (begins) shown_[0] = char16_t(tool::uchar::to_upper(c));
            break;
        case text_transform::lowercase: shown_[0] = char16_t(tool::uchar::to_lower(c)); break;
        case text_transform::full_width: shown_[0] = to_full_width(c); break;
        case text_transform::uppercase: {
            if (c < 0x80) {
                shown_[0] = has_dotted_i && c == 'i' ? u'\u0130' : char16_t(tool::uchar::to_upper(c));
                break;
            }
            // Some letters become two, as that of "Straße".
            UErrorCode error = U_ZERO_ERROR;
            const int length = u_strToUpper(shown_, int(std::size(shown_)), &c, 1, "", &error);
            if (U_SUCCESS(error) && length > 0) count = size_t(length);
            break;
        }
    }
    return {shown_, count};
}

}  // namespace html
