#include "layout/text/line_breaks.h"

#include <array>

namespace html {

namespace {

// As the line breaking algorithm of Unicode sorts the characters of ASCII.
enum kind : uint8_t { other, letter, digit, space, line_end, quote, infix, exclamation, opening, closing, hyphen };

constexpr std::array<kind, 128> kinds = [] {
    std::array<kind, 128> k{};
    for (char c = 'a'; c <= 'z'; ++c) k[size_t(c)] = k[size_t(c - 'a' + 'A')] = letter;
    for (char c : {'_', '=', '<', '>', '*', '&', '#', '@', '^', '`', '~'}) k[size_t(c)] = letter;
    for (char c = '0'; c <= '9'; ++c) k[size_t(c)] = digit;
    for (char c : {'.', ',', ':', ';'}) k[size_t(c)] = infix;
    for (char c : {'!', '?'}) k[size_t(c)] = exclamation;
    k[' '] = space, k['\n'] = line_end, k['\''] = k['"'] = quote;
    k['('] = opening, k[')'] = closing, k['-'] = hyphen;
    return k;
}();

enum class answer { joined, may_break, ask };

answer between(kind earlier, kind before, kind after) {
    const bool in_word = after == letter || after == digit;
    if (after == quote || after == infix || after == exclamation || after == closing || after == hyphen)
        return answer::joined;
    switch (before) {
        case letter:
        case digit:
        case quote:
        case opening: return answer::joined;
        case infix:
        case closing: return in_word ? answer::joined : answer::ask;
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
    const bool clings = after == infix || after == exclamation || after == closing;
    return before == opening || (before == quote && after == opening) || clings ? answer::ask : answer::may_break;
}

}  // namespace

bool find_simple_line_breaks(std::string_view text, skia_private::TArray<SkUnicode::CodeUnitFlags, true>& flags) {
    using flag = SkUnicode::CodeUnitFlags;
    flags.clear();
    flags.push_back_n(int(text.size()) + 1, flag::kGraphemeStart);
    auto add = [&](size_t at, int bits) { flags[int(at)] = flag(flags[int(at)] | bits); };
    kind earlier = line_end, before = line_end, last_seen = line_end;
    for (size_t i = 0; i < text.size(); ++i) {
        const unsigned char c = static_cast<unsigned char>(text[i]);
        const kind k = c < 0x80 ? kinds[c] : other;
        if (k == other) return false;
        if (k == space || k == line_end) add(i, flag::kPartOfIntraWordBreak | flag::kPartOfWhiteSpaceBreak);
        if (k == line_end) add(i, flag::kControl);

        if (before == line_end) {
            add(i, i ? flag::kHardLineBreakBefore | flag::kSoftLineBreakBefore : flag::kSoftLineBreakBefore);
            last_seen = line_end;
        } else if (k != space && k != line_end) {
            const answer a = before == space ? across_spaces(last_seen, k) : between(earlier, before, k);
            if (a == answer::ask) return false;
            if (a == answer::may_break) add(i, flag::kSoftLineBreakBefore);
        }
        if (k != space) last_seen = k;
        earlier = before;
        before = k;
    }
    add(text.size(), flag::kSoftLineBreakBefore);
    if (before == line_end && !text.empty()) add(text.size(), flag::kHardLineBreakBefore);
    return true;
}

}  // namespace html
