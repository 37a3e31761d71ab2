/*
 * Writes numbers in the systems that pages name, driven by a table of names, kinds and signs. A
 * caller looks a system up with find and calls write, which hands the signs to the function for
 * that kind. Some of these put digits in front of the text and others look whether it is empty, so
 * it has to be empty at the start. After false it may hold a part of the number and is of no use.
 */
#include "style/number_systems.h"

#include <algorithm>

namespace html {

namespace {

using kind = number_system::kind;

// Ten digits, the signs of ten, hundred and thousand, and how "one" and gaps are written: "1" keeps each one, "-" none,
// "t" drops the one of 10 to 19; "0" marks a gap with a zero.
constexpr std::u16string_view comma = u"\u3001";

// Sorted by name. Where ten digits follow each other, the first is enough.
constexpr number_system systems[] = {
    {u"arabic-indic", kind::digits, u"٠"},
    {u"armenian", kind::decimal_places, u"ԱԲԳԴԵԶԷԸԹԺԻԼԽԾԿՀՁՂՃՄՅՆՇՈՉՊՋՌՍՎՏՐՑՒՓՔ"},
    {u"bengali", kind::digits, u"০"},
    {u"cambodian", kind::digits, u"០"},
    {u"cjk-decimal", kind::digits, u"〇一二三四五六七八九", comma},
    {u"cjk-earthly-branch", kind::list, u"子丑寅卯辰巳午未申酉戌亥", comma},
    {u"cjk-heavenly-stem", kind::list, u"甲乙丙丁戊己庚辛壬癸", comma},
    {u"cjk-ideographic", kind::east_asian, u"零一二三四五六七八九十百千t0", comma, u"負"},
    {u"devanagari", kind::digits, u"०"},
    {u"disclosure-closed", kind::list, u"▸", u" "},
    {u"disclosure-open", kind::list, u"▾", u" "},
    {u"ethiopic-numeric", kind::ethiopic, u"", u"/ "},
    {u"georgian", kind::decimal_places, u"აბგდევზჱთიკლმნჲოპჟრსტჳფქღყშჩცძწჭხჴჯჰჵ"},
    {u"gujarati", kind::digits, u"૦"},
    {u"gurmukhi", kind::digits, u"੦"},
    {u"hebrew", kind::hebrew, u"אבגדהוזחטיכלמנסעפצקרשת"},
    {u"hiragana", kind::letters,
     u"あいうえおかきくけこさしすせそたちつてとなにぬねのはひふへほまみむめもやゆよらりるれろわゐゑをん", comma},
    {u"hiragana-iroha", kind::letters,
     u"いろはにほへとちりぬるをわかよたれそつねならむうゐのおくやまけふこえてあさきゆめみしゑひもせす", comma},
    {u"japanese-formal", kind::east_asian, u"零壱弐参四伍六七八九拾百阡1-", comma, u"マイナス"},
    {u"japanese-informal", kind::east_asian, u"〇一二三四五六七八九十百千--", comma, u"マイナス"},
    {u"kannada", kind::digits, u"೦"},
    {u"katakana", kind::letters,
     u"アイウエオカキクケコサシスセソタチツテトナニヌネノハヒフヘホマミムメモヤユヨラリルレロワヰヱヲン", comma},
    {u"katakana-iroha", kind::letters,
     u"イロハニホヘトチリヌルヲワカヨタレソツネナラムウヰノオクヤマケフコエテアサキユメミシヱヒモセス", comma},
    {u"khmer", kind::digits, u"០"},
    {u"korean-hangul-formal", kind::east_asian, u"영일이삼사오육칠팔구십백천1-", u", ", u"마이너스 "},
    {u"korean-hanja-formal", kind::east_asian, u"零壹貳參四五六七八九拾百仟1-", u", ", u"마이너스 "},
    {u"korean-hanja-informal", kind::east_asian, u"零一二三四五六七八九十百千--", u", ", u"마이너스 "},
    {u"lao", kind::digits, u"໐"},
    {u"lower-armenian", kind::decimal_places, u"աբգդեզէըթժիլխծկհձղճմյնշոչպջռսվտրցւփք"},
    {u"malayalam", kind::digits, u"൦"},
    {u"mongolian", kind::digits, u"᠐"},
    {u"myanmar", kind::digits, u"၀"},
    {u"oriya", kind::digits, u"୦"},
    {u"persian", kind::digits, u"۰"},
    {u"simp-chinese-formal", kind::east_asian, u"零壹贰叁肆伍陆柒捌玖拾佰仟10", comma, u"负"},
    {u"simp-chinese-informal", kind::east_asian, u"零一二三四五六七八九十百千t0", comma, u"负"},
    {u"tamil", kind::digits, u"௦"},
    {u"telugu", kind::digits, u"౦"},
    {u"thai", kind::digits, u"๐"},
    {u"tibetan", kind::digits, u"༠"},
    {u"trad-chinese-formal", kind::east_asian, u"零壹貳參肆伍陸柒捌玖拾佰仟10", comma, u"負"},
    {u"trad-chinese-informal", kind::east_asian, u"零一二三四五六七八九十百千t0", comma, u"負"},
    {u"upper-armenian", kind::decimal_places, u"ԱԲԳԴԵԶԷԸԹԺԻԼԽԾԿՀՁՂՃՄՅՆՇՈՉՊՋՌՍՎՏՐՑՒՓՔ"},
};

void put_in_front(tool::ustring& out, char16_t c) { out = tool::ustring(&c, 1) + out; }

bool write_digits(std::u16string_view digits, int64_t n, tool::ustring& out) {
    // A single sign is the zero of ten consecutive characters, so 7 is that sign plus 7. The loop
    // runs once even for 0, which gets its one digit.
    do put_in_front(out, digits.size() == 1 ? char16_t(digits[0] + n % 10) : digits[size_t(n % 10)]);
    while (n /= 10);
    return true;
}

bool write_letters(std::u16string_view letters, int64_t n, tool::ustring& out) {
    const int64_t count = int64_t(letters.size());
    // There is no letter for zero, hence the n - 1. With 48 letters, 48 is the last one; 49 gives
    // the first letter, leaves n at 1 and gives the first letter again.
    for (; n > 0; n = (n - 1) / count) put_in_front(out, letters[size_t((n - 1) % count)]);
    return !out.is_empty();
}

// Letters for 1 to 9, 10 to 90 and so on.
bool write_places(std::u16string_view letters, int64_t n, tool::ustring& out) {
    if (n < 1 || n >= 20000) return false;
    for (size_t place = 0; n; n /= 10, place += 9) {
        if (!(n % 10)) continue;
        const size_t at = place + size_t(n % 10) - 1;
        // The number of letters sets the real limit: 36 reach 9999, and a 37th stands for 10000,
        // which takes Georgian to 19999.
        if (at >= letters.size()) return false;
        put_in_front(out, letters[at]);
    }
    return true;
}

// Thousands have a mark behind them; 15 and 16 would otherwise spell a holy name.
bool write_hebrew(std::u16string_view letters, int64_t n, tool::ustring& out) {
    // The first nine letters are units, the next nine tens, and the last four 100 to 400.
    constexpr size_t tens = 9, hundreds = 18;
    if (n < 1 || n >= 10000) return false;
    if (n >= 1000) {
        out += letters[size_t(n / 1000) - 1];
        out += u'\u05F3';
        n %= 1000;
    }
    // 400 is the highest letter, so 900 becomes 400, 400 and 100.
    for (; n >= 400; n -= 400) out += letters[hundreds + 3];
    if (n >= 100) out += letters[hundreds + size_t(n / 100) - 1];
    n %= 100;
    // 15 is split into 9 and 6, and 16 into 9 and 7. 23 gives the unit 3 behind the letter for 20,
    // and 20 has no unit.
    const int64_t unit = n == 15 || n == 16 ? n - 9 : n % 10;
    if (unit != n) out += n == 15 || n == 16 ? letters[8] : letters[tens + size_t(n / 10) - 1];
    if (unit) out += letters[size_t(unit) - 1];
    return true;
}

// Pairs of digits, between them hundreds and ten thousands in turn.
bool write_ethiopic(int64_t n, tool::ustring& out) {
    constexpr char16_t one = u'\u1369', ten = u'\u1372', hundred = u'\u137B', ten_thousand = u'\u137C';
    if (n < 1) return false;
    for (int group = 0; n; n /= 100, ++group) {
        const int digits = int(n % 100);
        const bool is_odd = group % 2, is_first = n < 100;
        tool::ustring part;
        // A one is left out before the hundred sign and where it leads a number before the ten
        // thousand sign, so 100 and 10000 are their sign alone.
        const bool is_left_out = !digits || (digits == 1 && (is_odd || (is_first && group)));
        if (!is_left_out && digits / 10) part += char16_t(ten + digits / 10 - 1);
        if (!is_left_out && digits % 10) part += char16_t(one + digits % 10 - 1);
        if (is_odd && digits) part += hundred;
        // Kept for an empty pair too, since the hundreds above it count in ten thousands: 1000000
        // is the hundred sign followed by this one.
        if (!is_odd && group) part += ten_thousand;
        out = part + out;
    }
    return true;
}

bool write_east_asian(std::u16string_view signs, int64_t n, tool::ustring& out) {
    constexpr size_t units = 10, ones = 13, gaps = 14;
    // The signs go up to the thousands, so four digits are the limit.
    if (n > 9999) return false;
    if (!n) return out += signs[0], true;
    const bool is_teen = n >= 10 && n < 20;
    bool has_gap = false;
    for (int place = 3, unit = 1000; place >= 0; --place, unit /= 10) {
        const int digit = int(n / unit % 10);
        if (!digit) {
            // Zeros count as a gap where a digit stands before them. 1005 gets one zero sign
            // before the 5, and 1500 none, as no digit follows its zeros.
            has_gap = !out.is_empty();
            continue;
        }
        if (std::exchange(has_gap, false) && signs[gaps] == '0') out += signs[0];
        // The units keep their one. With 't', 12 is written as ten and two, while 112 keeps the
        // one before its ten; with '-' both drop it.
        const bool drops_one = digit == 1 && place && (signs[ones] == '-' || (signs[ones] == 't' && is_teen));
        if (!drops_one) out += signs[size_t(digit)];
        if (place) out += signs[units + size_t(place) - 1];
    }
    return true;
}

}  // namespace

const number_system* number_system::find(tool::wchars name) {
    const std::u16string_view wanted = name.view();
    // The binary search needs the table in order of name; an entry in the wrong place may not be
    // found. The comparison is exact, so case counts.
    const auto* found = std::ranges::lower_bound(systems, wanted, {}, &number_system::name);
    return found != std::end(systems) && found->name == wanted ? found : nullptr;
}

bool number_system::write(int64_t n, tool::ustring& out) const {
    switch (system) {
        case kind::digits: return write_digits(symbols, n, out);
        case kind::letters: return write_letters(symbols, n, out);
        case kind::decimal_places: return write_places(symbols, n, out);
        case kind::hebrew: return write_hebrew(symbols, n, out);
        case kind::ethiopic: return write_ethiopic(n, out);
        case kind::east_asian: return write_east_asian(symbols, n, out);
        case kind::list: break;
    }
    // A single sign stands for all numbers.
    const int64_t count = int64_t(symbols.size());
    // A list doesn't start over: with twelve signs 13 has no form, and neither has 0.
    if (count > 1 && (n < 1 || n > count)) return false;
    out += symbols[count > 1 ? size_t(n) - 1 : 0];
    return true;
}

}  // namespace html
