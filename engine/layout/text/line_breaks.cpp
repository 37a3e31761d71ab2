#include "layout/text/line_breaks.h"

#include <array>

namespace html {

namespace {

// As the line breaking algorithm of Unicode sorts characters.
enum kind : uint8_t {
    other,
    letter,
    digit,  // up to here inside of words
    space,
    line_end,
    quote,
    opening_quote,
    closing_quote,
    infix,
    exclamation,
    opening,
    closing,
    closing_brace,
    slash,
    tab,
    hyphen,
    dash,
    long_dash,
    dots,
    glue
};

constexpr std::array<kind, 128> ascii_kinds = [] {
    std::array<kind, 128> k{};
    for (char c = 'a'; c <= 'z'; ++c) k[size_t(c)] = k[size_t(c - 'a' + 'A')] = letter;
    for (char c : {'_', '=', '<', '>', '*', '&', '#', '@', '^', '`', '~'}) k[size_t(c)] = letter;
    for (char c = '0'; c <= '9'; ++c) k[size_t(c)] = digit;
    for (char c : {'.', ',', ':', ';'}) k[size_t(c)] = infix;
    for (char c : {'!', '?'}) k[size_t(c)] = exclamation;
    k[' '] = space, k['\n'] = line_end, k['\''] = k['"'] = quote;
    k['('] = k['['] = k['{'] = opening, k[')'] = k[']'] = closing, k['}'] = closing_brace;
    k['\t'] = tab, k['/'] = slash, k['-'] = hyphen;
    return k;
}();

kind kind_of(char16_t c) {
    if (c < ascii_kinds.size()) return ascii_kinds[c];
    const bool is_latin = c >= 0xC0 && c < 0x250 && c != 0xD7 && c != 0xF7;
    if (is_latin || (c >= 0x388 && c < 0x3F6) || (c >= 0x400 && c < 0x482) || (c >= 0x48A && c < 0x530)) return letter;
    if ((c >= 0x2190 && c < 0x2194) || (c >= 0x2500 && c < 0x2580)) return letter;
    switch (c) {
        case 0xA0: return glue;
        case 0xA9:
        case 0xAE:
        case 0xB6:
        case 0x2022: return letter;
        case 0x2013: return dash;
        case 0x2014: return long_dash;
        case 0x2018:
        case 0x201C: return opening_quote;
        case 0x2019:
        case 0x201D: return closing_quote;
        case 0x2026: return dots;
        default: return other;
    }
}

enum class answer { joined, may_break, ask };

bool is_in_word(kind k) { return k == letter || k == digit; }

answer between(kind earlier, kind before, kind after) {
    const bool in_word = is_in_word(after);
    if (before == glue) return answer::joined;
    switch (after) {
        case glue: return before == tab || before == hyphen || before == dash ? answer::ask : answer::joined;
        case quote:
        case opening_quote:
        case closing_quote:
        case infix:
        case exclamation:
        case closing:
        case closing_brace:
        case slash:
        case tab:
        case hyphen:
        case dash:
        case dots: return answer::joined;
        case long_dash:
            return before == letter || before == digit          ? answer::may_break
                   : before == quote || before == closing_quote ? answer::joined
                                                                : answer::ask;
        default: break;
    }
    switch (before) {
        case letter:
        case digit:
        case quote:
        case opening_quote:
        case closing_quote:
        case opening: return answer::joined;
        case infix:
        case closing: return in_word ? answer::joined : answer::ask;
        case slash: return after == letter ? answer::may_break : answer::ask;
        case closing_brace:
        case tab:
        case dash:
        case long_dash:
        case dots: return in_word ? answer::may_break : answer::ask;
        case hyphen:
            if (after == digit) return answer::joined;
            if (after != letter) return answer::ask;
            // One that begins a word belongs to it.
            return earlier == space || earlier == line_end ? answer::joined
                   : earlier == letter || earlier == digit ? answer::may_break
                                                           : answer::ask;
        default: return answer::ask;
    }
}

answer across_spaces(kind before, kind after) {
    const bool clings = after == infix || after == exclamation || after == closing || after == closing_brace ||
                        after == slash || after == closing_quote;
    const bool holds = before == opening || before == opening_quote || (before == long_dash && after == long_dash);
    const bool is_quoted = (before == quote || before == closing_quote) && after == opening;
    return holds || is_quoted || clings ? answer::ask : answer::may_break;
}

}  // namespace

bool find_simple_line_breaks(std::u16string_view text, std::vector<int>& places) {
    places.clear();
    kind earlier = line_end, before = line_end, last_seen = line_end;
    for (size_t i = 0; i < text.size(); ++i) {
        // Most characters stand inside of words.
        if (is_in_word(before)) {
            for (; i < text.size() && text[i] < ascii_kinds.size() && is_in_word(ascii_kinds[text[i]]); ++i)
                earlier = before, before = ascii_kinds[text[i]];
            last_seen = before;
            if (i == text.size()) break;
        }
        const kind k = kind_of(text[i]);
        if (k == other) return false;
        if (before == line_end) {
            if (i) places.push_back(int(i));
            last_seen = line_end;
        } else if (k != space && k != line_end) {
            const answer a = before == space ? across_spaces(last_seen, k) : between(earlier, before, k);
            if (a == answer::ask) return false;
            if (a == answer::may_break) places.push_back(int(i));
        }
        if (k != space) last_seen = k;
        earlier = before;
        before = k;
    }
    return true;
}

}  // namespace html
