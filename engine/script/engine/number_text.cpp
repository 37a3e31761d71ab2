#include "script/engine/number_text.h"

#include "foundation/text_convert.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <string>

namespace {

// Whether a positive number lies in the middle between two that have so many decimals; below zero, between two tens,
// hundreds… Of these, std::to_chars takes the even one.
bool is_half(double n, int decimals) {
    // A fraction of so many binary digits has as many decimals, of which the last is a five.
    if (decimals >= 0) return std::fmod(std::ldexp(n, decimals + 1), 2) == 1;
    if (decimals < -22) return false;  // it would have more digits than a double
    const double unit = std::pow(10, -decimals);
    return std::fmod(n, unit) == unit / 2;
}

// One more in the last place. False when all were nines: now they are zeros.
bool count_up(char* first, char* last) {
    while (last-- != first) {
        if (*last == '.') continue;
        if (*last != '9') return ++*last, true;
        *last = '0';
    }
    return false;
}

}  // namespace

double script_read_number(const char* text) {
    tool::chars rest(text);
    double number = 0;
    tool::parse_double(rest, number);
    return number;
}

int script_write_digits(double number, int wanted, char* digits, int* point) {
    char text[128];  // such as 1.25e+30
    const auto write = [&](int count) {
        constexpr auto form = std::chars_format::scientific;
        const char* end = count ? std::to_chars(text, std::end(text), number, form, count - 1).ptr
                                : std::to_chars(text, std::end(text), number, form).ptr;
        const char* exponent = std::find(static_cast<const char*>(text), end, 'e');
        std::from_chars(exponent + (exponent[1] == '+' ? 2 : 1), end, *point);
        ++*point;
        return int(std::remove_copy(static_cast<const char*>(text), exponent, digits, '.') - digits);
    };
    const int count = write(wanted);
    if (!wanted || !is_half(number, wanted - *point)) return count;
    write(wanted + 1);
    if (!count_up(digits, digits + wanted)) digits[0] = '1', ++*point;
    return wanted;
}

void script_write_fixed(double number, int decimals, char* text, int room) {
    char* const last = text + room - 2;  // for one digit more, and the end
    if (number < 0) *text++ = '-', number = -number;
    const bool rounds_up = is_half(number, decimals);
    char* end = std::to_chars(text, last, number, std::chars_format::fixed, decimals + rounds_up).ptr;
    if (rounds_up) {
        end -= decimals ? 1 : 2;  // the five, and the point when nothing is left behind it
        if (!count_up(text, end)) {
            std::memmove(text + 1, text, size_t(end++ - text));
            *text = '1';
        }
    }
    *end = 0;
}

void script_write_in_radix(double number, int radix, char* text) {
    constexpr double infinity = HUGE_VAL, most_exact = double(int64_t(1) << 53);
    const auto letter = [](int digit) { return char(digit < 10 ? '0' + digit : 'a' + digit - 10); };
    if (number < 0) *text++ = '-', number = -number;
    double whole = std::floor(number), rest = number - whole;
    // What is less than half of the way to the next number says nothing.
    double tolerance = std::max((std::nextafter(number, infinity) - number) / 2, std::nextafter(0., 1.));

    std::string decimals;
    while (rest >= tolerance) {
        rest *= radix;
        tolerance *= radix;
        int digit = int(rest);
        rest -= digit;
        const bool is_last = rest + tolerance > 1 && (rest > 0.5 || (rest == 0.5 && digit % 2));
        decimals += char(digit + is_last);
        if (!is_last) continue;
        // One more may carry over as far as the point.
        while (!decimals.empty() && decimals.back() == radix) {
            decimals.pop_back();
            if (decimals.empty())
                ++whole;
            else
                ++decimals.back();
        }
        break;
    }

    std::string digits;
    for (; whole / radix >= most_exact; whole /= radix) digits += '0';
    do {
        const double digit = std::fmod(whole, radix);
        digits += letter(int(digit));
        whole = (whole - digit) / radix;
    } while (whole > 0);
    text = std::reverse_copy(digits.begin(), digits.end(), text);
    if (!decimals.empty()) *text++ = '.';
    *std::transform(decimals.begin(), decimals.end(), text, letter) = 0;
}
