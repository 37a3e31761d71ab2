// The engine's printf: safe arguments, and the same text for strings, messages and values.
//
// %d %i signed, %u unsigned, %x %X %o %b, %c a character, %s and %S a text of either width, %f fixed, %e %E with an
// exponent, %g fixed without trailing zeros, %%. Flags - + space 0, width and precision as in C, * takes them from an
// argument. There is no %n.
#pragma once

#include "foundation/text.h"

namespace tool {

// One argument, whatever its type; it borrows texts for the call.
class format_argument {
public:
    format_argument() : integer_(0) {}
    template <std::integral T>
    format_argument(T n) : kind_(kind::integer), bits_(sizeof(T) * 8), integer_(int64_t(n)) {}
    template <class T>
        requires std::is_enum_v<T>
    format_argument(T n) : format_argument(std::underlying_type_t<T>(n)) {}
    format_argument(double n) : kind_(kind::real), real_(n) {}
    format_argument(const char* text) : format_argument(chars(text ? text : "<NULL>")) {}
    format_argument(chars text) : kind_(kind::narrow), narrow_(text) {}
    format_argument(const string& text) : format_argument(text.to_slice()) {}
    format_argument(std::string_view text) : format_argument(chars(text)) {}
    format_argument(const std::string& text) : format_argument(chars(text)) {}
    format_argument(const char16_t* text) : format_argument(wchars(text ? text : u"<NULL>")) {}
    format_argument(wchars text) : kind_(kind::wide), wide_(text) {}
    format_argument(const ustring& text) : format_argument(text.to_slice()) {}
    format_argument(std::u16string_view text) : format_argument(wchars(text)) {}

private:
    friend class formatter;
    enum class kind { integer, real, narrow, wide };

    kind kind_ = kind::integer;
    int bits_ = 32;
    union {
        int64_t integer_;
        double real_;
        chars narrow_;
        wchars wide_;
    };
};

string format_narrow(const char* format, slice<format_argument>);
ustring format_wide(const char* format, slice<format_argument>);

template <class... Arguments>
string format(const char* format, const Arguments&... arguments) {
    const format_argument list[] = {arguments..., 0};
    return format_narrow(format, {list, sizeof...(arguments)});
}
template <class... Arguments>
ustring wformat(const char* format, const Arguments&... arguments) {
    const format_argument list[] = {arguments..., 0};
    return format_wide(format, {list, sizeof...(arguments)});
}

}  // namespace tool
