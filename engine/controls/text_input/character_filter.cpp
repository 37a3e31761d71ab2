/*
 * Brings text into the form a field holds and tests single characters against a filter.
 * with_pasted_lines builds on with_own_line_ends, so there a line break is one '\n' already. No
 * state is kept between calls.
 */
#include "controls/text_input/character_filter.h"

#include "foundation/array.h"

namespace html::behavior {

tool::ustring with_own_line_ends(tool::wchars all, bool has_lines) {
    tool::array<char16_t> text;
    for (size_t i = 0; i < all.length(); ++i) {
        const char16_t c = all[i];
        // A "\r\n" counts once: the '\r' yields the '\n', and a '\n' right behind it is skipped.
        if (c != '\r' && c != '\n')
            text.push(c);
        else if (has_lines && !(c == '\n' && i && all[i - 1] == '\r'))
            text.push(u'\n');
    }
    return tool::ustring(text.to_slice());
}

tool::ustring with_pasted_lines(tool::wchars text, bool has_lines) {
    tool::ustring lines = with_own_line_ends(text, true);
    if (has_lines) return lines;
    while (lines.to_slice().ends_with(u"\n")) lines = lines.to_slice().sub(0, lines.length() - 1);
    // Breaks at the end are gone by now: "a\r\nb\r\n" gives "a b".
    lines.replace_char(u'\n', u' ');
    return lines;
}

bool passes_filter(tool::wchars filter, char16_t c) {
    const bool is_inverted = filter.starts_with(u"^");
    if (is_inverted) filter = filter.skip(1);
    bool is_listed = false;
    // An empty filter passes nothing, "^" alone everything.
    while (!filter.is_empty() && !is_listed) {
        char16_t first = filter.pop_front();
        if (first == '\\') {
            if (filter.is_empty()) break;
            first = filter.pop_front();
        }
        char16_t last = first;
        if (filter.length() > 1 && filter[0] == '~') last = filter[1], filter = filter.skip(2);
        is_listed = c >= first && c <= last;
    }
    return is_listed != is_inverted;
}

}  // namespace html::behavior
