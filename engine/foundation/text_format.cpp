#include "foundation/text_format.h"

#include "foundation/text_convert.h"

#include <charconv>
#include <cmath>

namespace tool {

// Writes a format's output as UTF-8 runs; wide texts are converted at the end, once.
class formatter {
public:
    formatter(const char* format, slice<format_argument> arguments) : at_(format), arguments_(arguments) {}

    const std::string& run() {
        while (*at_) {
            const char* run = at_;
            while (*at_ && *at_ != '%') ++at_;
            out_.append(run, at_);
            if (*at_) placeholder();
        }
        return out_;
    }

private:
    struct layout {
        bool left = false, plus = false, space = false, zero = false;
        int width = 0, precision = -1;
    };

    const format_argument& next() {
        static const format_argument none{0};
        return arguments_.is_empty() ? none : (arguments_ = arguments_.skip(1), arguments_.data()[-1]);
    }

    int number() {
        constexpr int most = 4096;
        if (*at_ == '*') return ++at_, int(std::clamp<int64_t>(next().integer_, -most, most));
        int n = 0;
        for (; uchar::is_digit(char32_t(*at_)); ++at_) n = std::min(n * 10 + (*at_ - '0'), most);
        return n;
    }

    void placeholder() {
        layout l;
        for (++at_;; ++at_) {
            if (*at_ == '-')
                l.left = true;
            else if (*at_ == '+')
                l.plus = true;
            else if (*at_ == ' ')
                l.space = true;
            else if (*at_ == '0')
                l.zero = true;
            else if (*at_ != '#')
                break;
        }
        l.width = number();
        if (l.width < 0) l.left = true, l.width = -l.width;
        if (*at_ == '.') ++at_, l.precision = std::max(0, number());
        while (*at_ == 'h' || *at_ == 'l' || *at_ == 'L') ++at_;
        if (!*at_) return;
        convert(*at_++, l);
    }

    void convert(char conversion, const layout& l) {
        switch (conversion) {
            case '%': out_ += '%'; break;
            case 'c':
            case 'C': character(char32_t(next().integer_)); break;
            case 's':
            case 'S': text(next(), l); break;
            case 'd':
            case 'i': integer(next(), l, true, 10, false); break;
            case 'u': integer(next(), l, false, 10, false); break;
            case 'o': integer(next(), l, false, 8, false); break;
            case 'b': integer(next(), l, false, 2, false); break;
            case 'p':
            case 'x': integer(next(), l, false, 16, false); break;
            case 'X': integer(next(), l, false, 16, true); break;
            case 'f': real(next(), l, false); break;
            case 'e':
            case 'E': real(next(), l, false, conversion); break;
            case 'g':
            case 'G': real(next(), l, true); break;
            default: break;
        }
    }

    void character(char32_t c) {
        array<byte> encoded;
        utf8::encode_codepoint(c, encoded);
        out_.append(reinterpret_cast<const char*>(encoded.data()), size_t(encoded.size()));
    }

    void text(const format_argument& a, const layout& l) {
        using kind = format_argument::kind;
        string held;
        chars content;
        size_t most = l.precision < 0 ? SIZE_MAX : size_t(l.precision);
        if (a.kind_ == kind::wide) {
            held = utf8::from_wchars({a.wide_.data(), std::min(most, a.wide_.length())});
            content = held;
        } else if (a.kind_ == kind::narrow) {
            content = {a.narrow_.data(), std::min(most, a.narrow_.length())};
        } else {
            return convert(a.kind_ == kind::real ? 'g' : 'd', l, a);
        }
        size_t length = a.kind_ == kind::wide ? std::min(most, a.wide_.length()) : content.length();
        size_t padding = size_t(l.width) > length ? size_t(l.width) - length : 0;
        if (!l.left) out_.append(padding, ' ');
        out_.append(content);
        if (l.left) out_.append(padding, ' ');
    }
    // A number where a text was asked for.
    void convert(char conversion, const layout& l, const format_argument& a) {
        conversion == 'g' ? real(a, l, true) : integer(a, l, true, 10, false);
    }

    // Spaces, sign, zeros, digits, spaces.
    void padded(std::string_view sign, std::string_view digits, int zeros, const layout& l) {
        int padding = std::max(0, l.width - int(sign.size()) - zeros - int(digits.size()));
        if (l.zero && !l.left) zeros += std::exchange(padding, 0);
        if (!l.left) out_.append(size_t(padding), ' ');
        out_.append(sign).append(size_t(zeros), '0').append(digits);
        if (l.left) out_.append(size_t(padding), ' ');
    }
    static std::string_view sign(bool negative, const layout& l) {
        return negative ? "-" : l.plus ? "+" : l.space ? " " : "";
    }

    void integer(const format_argument& a, const layout& l, bool is_signed, int base, bool upper) {
        int64_t n = a.kind_ == format_argument::kind::real ? int64_t(a.real_) : a.integer_;
        uint64_t magnitude = uint64_t(n);
        bool negative = is_signed && n < 0;
        if (negative)
            magnitude = 0 - magnitude;
        else if (!is_signed && a.bits_ < 64)
            magnitude &= (uint64_t(1) << a.bits_) - 1;
        char digits[64];
        char* end = std::to_chars(digits, std::end(digits), magnitude, base).ptr;
        if (upper) std::transform(digits, end, digits, [](char c) { return char(uchar::to_upper(char32_t(c))); });
        padded(is_signed ? sign(negative, l) : "", {digits, size_t(end - digits)},
               std::max(0, l.precision - int(end - digits)), l);
    }

    void real(const format_argument& a, const layout& l, bool short_form, char exponent = 0) {
        double n = a.kind_ == format_argument::kind::integer ? double(a.integer_) : a.real_;
        if (std::isnan(n)) {
            out_ += "#NAN";
            return;
        }
        char digits[400];
        int precision = l.precision < 0 ? 6 : std::min(l.precision, 16);
        const auto form = exponent ? std::chars_format::scientific : std::chars_format::fixed;
        char* end = std::to_chars(digits, std::end(digits), std::abs(n), form, precision).ptr;
        if (exponent) std::replace(digits, end, 'e', exponent);
        if (short_form && precision > 0 && std::isfinite(n)) {
            while (end[-1] == '0') --end;
            if (end[-1] == '.') --end;
        }
        padded(sign(std::signbit(n), l), {digits, size_t(end - digits)}, 0, l);
    }

    const char* at_;
    slice<format_argument> arguments_;
    std::string out_;
};

string format_narrow(const char* format, slice<format_argument> arguments) {
    return string(formatter(format, arguments).run());
}
ustring format_wide(const char* format, slice<format_argument> arguments) {
    return utf8::to_wide_string(chars(formatter(format, arguments).run()));
}

}  // namespace tool
