/*
 * Finds the places in a UTF-16 text where a new line may begin. find_simple_line_breaks walks over
 * the text once, sorts characters into kinds and looks up what may happen between two of them; it
 * gives up with false where the kinds don't suffice. find_line_breaks asks a break iterator for
 * the language instead, which it keeps for each thread. Both clear the list first and fill it in
 * ascending order, without 0 and the length of the text. The functions at the end judge a text or
 * a single place and keep nothing.
 */
#include "layout/text/line_breaks.h"

#include "foundation/text_convert.h"
#include "graphics/skia/paragraph_fonts.h"
#include "style/style_codes.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <array>
#include <memory>
#include <string>

namespace html {

namespace {

// As the line breaking algorithm of Unicode sorts characters.
enum kind : uint8_t {
    // Has to stay the first, with value 0: characters that ascii_kinds doesn't set, such as
    // control characters, become this by zero-initialization.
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
    hyphen,
    last_of_line,  // where a line may always end: tabs, bars, short dashes
    long_dash,
    dots,
    glue,
    sign  // before or behind numbers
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
    k['\t'] = k['|'] = last_of_line, k['/'] = slash, k['-'] = hyphen;
    for (char c : {'$', '%', '+', '\\'}) k[size_t(c)] = sign;
    return k;
}();

// Looks at single UTF-16 units. Halves of surrogate pairs fall through to other, as do combining
// marks, so a text with one of them is not simple. The ranges leave out signs amid the letters,
// such as the multiplication sign at 0xD7.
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
        case 0x2013: return last_of_line;
        case 0x2014: return long_dash;
        case 0x2018:
        case 0x201C: return opening_quote;
        case 0x2019:
        case 0x201D: return closing_quote;
        case 0x2026: return dots;
        default: return other;
    }
}

enum answer : char { joined = '.', may_break = '|', ask = '?', within_line = '-' };

bool is_in_word(kind k) { return k == letter || k == digit; }
// Behind a letter; and with a space behind it, a line may end there.
bool ends_word(kind k) { return k == infix || k == exclamation || k == closing || k == closing_brace; }

// For two characters without a space between them. Each string holds the answers for a letter, a
// digit, an opening, a long dash, glue and a sign, in this order; the array has 7 places because
// of the closing zero. So "...|.." lets a line end behind a letter only before a long dash.
answer between(kind before, kind after) {
    // All others stand at the end of a line rather than at the beginning of the next one.
    auto answer_for = [after](const char(&in_order)[7]) {
        switch (after) {
            case letter: return answer(in_order[0]);
            case digit: return answer(in_order[1]);
            case opening: return answer(in_order[2]);
            case long_dash: return answer(in_order[3]);
            case glue: return answer(in_order[4]);
            case sign: return answer(in_order[5]);
            default: return joined;
        }
    };
    switch (before) {
        case letter:
        case digit: return answer_for("...|..");
        case infix:
        case closing: return answer_for("..||.?");
        case exclamation:
        case dots: return answer_for("||||.|");
        case closing_brace: return answer_for("||||.?");
        case slash: return answer_for("|?||.?");
        case last_of_line: return answer_for("||||||");
        // A digit stays with the hyphen, as in "-5". Before a letter it depends on where the
        // hyphen stands: "a-b" may break at 2, but in "a -b" the place 2 before the hyphen is
        // already listed, so that the b stays with it.
        case hyphen: return answer_for("-.||||");
        case long_dash: return answer_for("|||..|");
        case sign: return answer_for("..?|.|");
        default: return joined;  // quotes, what opens, glue
    }
}

// Here before is the last character in front of the spaces. What must not begin a line is joined
// even behind a space: "a , b" has its only place at 4. The answer is ask where more than these
// two characters decides, as with the point in "a .5".
answer across_spaces(kind before, kind after, bool is_before_digit) {
    switch (after) {
        case exclamation:
        case closing:
        case closing_brace:
        case slash: return joined;
        case infix: return is_before_digit ? ask : joined;
        case closing_quote: return ask;
        default: break;
    }
    if (before == opening || (before == long_dash && after == long_dash)) return joined;
    return before == opening_quote || (after == opening && (before == quote || before == closing_quote)) ? ask
                                                                                                         : may_break;
}

}  // namespace

// When this returns false, places holds only what was found up to there and is not to be used.
bool find_simple_line_breaks(std::u16string_view text, std::vector<int>& places) {
    places.clear();
    kind before = line_end, last_seen = line_end;  // with and without spaces
    auto goes_on = [text](size_t at) {
        return at < text.size() && text[at] < ascii_kinds.size() && is_in_word(ascii_kinds[text[at]]);
    };
    for (size_t i = 0; i < text.size(); ++i) {
        // Most characters stand inside of words, and most words between two spaces, perhaps with a comma behind them.
        if (is_in_word(before)) {
            // Runs through words without sorting each character. For "ab, cd ef" it starts at 1,
            // stops at the comma, finds a space and a letter behind it and lists 4, then 7 in the
            // same way. It needn't update before, since between treats letters and digits alike.
            for (;;) {
                while (goes_on(i)) ++i;
                const size_t end =
                    i + (i < text.size() && text[i] < ascii_kinds.size() && ends_word(ascii_kinds[text[i]]));
                // Leaves i at the first character behind the word, not behind its comma, so that
                // the code below still judges that character.
                if (end >= text.size() || text[end] != ' ' || !goes_on(end + 1)) break;
                places.push_back(int(i = end + 1));
            }
            if (i >= text.size()) break;
        }
        const kind k = kind_of(text[i]);
        if (before == space && is_in_word(k) && is_in_word(last_seen)) {
            places.push_back(int(i));
            before = last_seen = k;
            continue;
        }
        if (k == other) return false;
        if (before == line_end) {
            // Behind a forced line end there is a place whatever follows, even a space or another
            // line end. Only the start of the text has none.
            if (i) places.push_back(int(i));
            last_seen = line_end;
        } else if (k != space && k != line_end) {
            const bool is_before_digit = i + 1 < text.size() && kind_of(text[i + 1]) == digit;
            answer a = before == space ? across_spaces(last_seen, k, is_before_digit) : between(before, k);
            // A hyphen belongs to the letters behind it where a line may begin with it.
            if (a == within_line) a = i == 1 || (!places.empty() && places.back() == int(i) - 1) ? joined : may_break;
            if (a == ask) return false;
            if (a == may_break) places.push_back(int(i));
        }
        // Spaces are passed over here, so that across_spaces gets what stands in front of them,
        // however many there are.
        if (k != space) last_seen = k;
        before = k;
    }
    return true;
}

static bool has_kana(std::u16string_view text) {
    return std::ranges::any_of(text, [](char16_t c) { return c >= 0x3041 && c <= 0x30FF; });
}

void find_line_breaks(std::u16string_view text, tool::wchars language, int line_break, std::vector<int>& places) {
    places.clear();
    // The iterator holds the text it works on, so threads can't share one. It is made anew only
    // when the locale changes.
    static thread_local std::string cached_locale;
    static thread_local std::unique_ptr<SkBreakIterator> lines;
    // Japanese words in a foreign text, or in one of no language, are broken as at home.
    const bool is_foreign = !language.starts_with(u"ja") && !language.starts_with(u"zh") && has_kana(text);
    std::string locale = is_foreign            ? "ja"
                         : language.is_empty() ? "en"
                                               : std::string(tool::utf8::from_wchars(language).view());
    // The ending is the Unicode locale key for strictness: "de" becomes "de-u-lb-strict", for
    // example. Values other than strict and loose, auto among them, count as normal.
    locale += line_break == line_strictness::strict  ? "-u-lb-strict"
              : line_break == line_strictness::loose ? "-u-lb-loose"
                                                     : "-u-lb-normal";
    if (!lines || locale != cached_locale) {
        lines = xskia::unicode_service()->makeBreakIterator(locale.c_str(), SkUnicode::BreakType::kLines);
        cached_locale = locale;
    }
    // Without an iterator the list stays empty, as for a text with no places.
    if (!lines) return;
    lines->setText(text.data(), int(text.size()));
    for (int at = lines->first(); !lines->isDone(); at = lines->next()) {
        // The iterator also reports the start and the end of the text, which are no places between
        // two lines.
        if (at > 0 && at < int(text.size())) places.push_back(at);
    }
}

// Kana counts even with auto, since it can make find_line_breaks change the locale to Japanese.
bool has_breaks_of_language(std::u16string_view text, int line_break) {
    return line_break != line_break::auto_ || has_kana(text);
}

// Digits and marks count as letters: true at 1 in "a1", false in "a-". U16_GET reads whole
// characters, also where a surrogate pair stands beside the place.
bool is_between_letters(std::u16string_view text, size_t place) {
    auto is_letter = [](UChar32 c) {
        const bool is_word_part = U_MASK(u_charType(c)) & (U_GC_L_MASK | U_GC_N_MASK | U_GC_M_MASK);
        // Languages as Thai have words that only a dictionary tells apart.
        return is_word_part && u_getIntPropertyValue(c, UCHAR_LINE_BREAK) != U_LB_COMPLEX_CONTEXT;
    };
    if (!place || place >= text.size()) return false;
    UChar32 before = 0, behind = 0;
    U16_GET(text.data(), 0, place - 1, text.size(), before);
    U16_GET(text.data(), 0, place, text.size(), behind);
    return is_letter(before) && is_letter(behind);
}

// Keeps punctuation with its neighbours when a word is divided between any two characters. In
// "(ab)" only 2 will do: 1 stands behind the opening parenthesis and 3 before the closing one.
bool may_divide_word(std::u16string_view text, size_t place) {
    auto is_one_of = [&](size_t at, std::initializer_list<ULineBreak> kinds) {
        UChar32 c = 0;
        U16_GET(text.data(), 0, at, text.size(), c);
        return std::ranges::find(kinds, u_getIntPropertyValue(c, UCHAR_LINE_BREAK)) != kinds.end();
    };
    // Place is compared with 0 first because place - 1 would wrap around.
    return place && place < text.size() &&
           !is_one_of(place - 1, {U_LB_OPEN_PUNCTUATION, U_LB_QUOTATION, U_LB_PREFIX_NUMERIC, U_LB_BREAK_BEFORE,
                                  U_LB_GLUE, U_LB_WORD_JOINER}) &&
           !is_one_of(place, {U_LB_CLOSE_PUNCTUATION, U_LB_CLOSE_PARENTHESIS, U_LB_EXCLAMATION, U_LB_INFIX_NUMERIC,
                              U_LB_BREAK_SYMBOLS, U_LB_QUOTATION, U_LB_NONSTARTER, U_LB_INSEPARABLE, U_LB_HYPHEN,
                              U_LB_BREAK_AFTER, U_LB_POSTFIX_NUMERIC, U_LB_GLUE, U_LB_WORD_JOINER});
}

}  // namespace html
