/*
 * Formats text by a printf-like pattern, for scripts and for their console. One formatter serves
 * both: it copies plain text, and at a "%" reads the conversion and writes the next argument by
 * it. For the console fewer conversions count, and a number or JSON that can't be made doesn't
 * throw. The console functions then append the arguments that the pattern has not taken, so they
 * ask for left_over only after the run.
 */
#include "script/text_formatting.h"

#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "script/scalar_conversion.h"

#include <cmath>

namespace qjs {

namespace {

constexpr char16_t not_a_number[] = u"<NaN>";

// Good for one run, as the pattern and the arguments are used up on the way. It holds views and a
// reference, so the pattern, the arguments and the context must outlive it.
class script_formatter {
public:
    script_formatter(const xcontext& c, tool::wchars format, std::span<const hvalue> arguments, bool for_console)
        : c_(c), rest_(format), arguments_(arguments), for_console_(for_console) {}

    tool::ustring run() {
        convert_all();
        return std::move(out_);
    }
    std::span<const hvalue> left_over() const { return arguments_; }

    object_describer describe = nullptr;
    std::vector<hvalue> parts;  // with a describer
    void collect() {
        convert_all();
        end_text();
    }
    // Empty text makes no part, so "%O%O" gives two parts with nothing between them. The exchange
    // leaves out_ empty for the text that follows.
    void end_text() {
        if (!out_.is_empty()) parts.emplace_back(make_string(c_, std::exchange(out_, {})));
    }

private:
    void convert_all() {
        while (!rest_.is_empty()) {
            const int at = rest_.index_of(u'%');
            out_ += at < 0 ? rest_ : rest_.sub_range(0, at);
            rest_ = at < 0 ? tool::wchars() : rest_.skip(size_t(at) + 1);
            if (at >= 0) convert();
        }
    }

    // The value is borrowed and stays owned by the caller's span. Once the arguments run out, a
    // conversion gets JS_UNINITIALIZED and has to cope with that itself.
    JSValueConst next() {
        if (arguments_.empty()) return JS_UNINITIALIZED;
        const JSValueConst argument = arguments_.front().get();
        arguments_ = arguments_.subspan(1);
        return argument;
    }

    // From behind the "%" to the end of the conversion.
    void convert() {
        if (for_console_ && !is_console_format()) return void(out_ += u'%');
        if (rest_.is_empty()) return;
        if (rest_[0] == '%') {
            out_ += rest_.pop_front();
            return;
        }
        // Digits and points gather here until the letter of the conversion: "%08.3f" leaves
        // "%08.3", to which put adds the "f".
        spec_ = "%";
        is_long_ = false;
        while (!rest_.is_empty()) {
            const char16_t c = rest_.pop_front();
            if (c == '%') return;
            if (c == '*') {
                spec_ += tool::format("%d", for_console_ ? std::max(1, to_int(c_, next())) : to_int(c_, next()));
            } else if ((c >= '0' && c <= '9') || c == '.') {
                spec_ += char(c);
            } else if (c == 'l' && !for_console_) {
                // The l isn't added to the specification; put_integer reads the flag and converts
                // to 64 bits.
                is_long_ = true;
            } else {
                return write(c);
            }
        }
    }

    // What people log has a "%" of its own: "50% of a%20b.txt". So a width needs a point: "%5.2f".
    bool is_console_format() const {
        // In "a%20b" two digits pass without a point, so it is no conversion; "%.2f" has the point
        // and is one. "%x" and "%5d" stay text as well.
        size_t at = 0;
        bool has_point = false;
        for (; at < rest_.length() && ((rest_[at] >= '0' && rest_[at] <= '9') || rest_[at] == '.'); ++at)
            has_point |= rest_[at] == '.';
        constexpr tool::wchars conversions = u"sdifoOcvV%";
        return at < rest_.length() && (!at || has_point) && conversions.index_of(rest_[at]) >= 0;
    }

    void write(char16_t conversion) {
        switch (conversion) {
            case 's': return put('s', to_wstring(c_, next()));
            case 'S': return put('s', tool::xml_escape(to_wstring(c_, next())));
            case 'c':
                // The argument is still taken, or the next conversion would print the style.
                if (for_console_) return void(next());  // a style, which texts don't have
                [[fallthrough]];
            case 'C': return put_integer('c');
            case 'd':
            case 'i':
            case 'o':
            case 'x':
            case 'X':
            case 'b':
            case 'u': return put_integer(char(conversion));
            case 'f':
            case 'g':
            case 'G':
            case 'e':
            case 'E': return put_real(char(conversion));
            case 'v': return put_json(0);
            case 'O':
                if (!describe) return put_json(2);
                // What has been written so far must become a part first, or it would land behind
                // the object.
                end_text();
                return void(parts.push_back(describe(c_, next())));
            case 'V': return put_json(2);
            // Puts back what was read and takes no argument for it: "%-5d" stops at the "-", which
            // gives "%-", and "5d" follows as plain text.
            default: out_ += tool::utf8::to_wide_string(spec_) + tool::wchars(&conversion, 1);
        }
    }

    template <class T>
    void put(char conversion, const T& argument) {
        out_ += tool::wformat((spec_ + tool::chars(&conversion, 1)).c_str(), argument);
    }
    void put_integer(char conversion) {
        const JSValueConst argument = next();
        if (for_console_) {
            const double number = number_in(argument);
            // The fraction is cut off, so 3.9 becomes 3. NaN and the infinities, with which
            // number_in also reports failure, have no integer.
            std::isfinite(number) ? put(conversion, int64_t(number)) : void(out_ += not_a_number);
        } else if (is_long_ && conversion != 'c') {
            put(conversion, to_int64(c_, argument));
        } else {
            put(conversion, to_int(c_, argument));
        }
    }
    void put_real(char conversion) {
        const JSValueConst argument = next();
        const double number = for_console_                   ? number_in(argument)
                              : JS_IsUninitialized(argument) ? 0
                                                             : to_double(c_, argument);
        number == INFINITY&& for_console_ ? void(out_ += not_a_number) : put(conversion, number);
    }
    // Infinity for what is no number at all.
    double number_in(JSValueConst argument) const {
        double number = 0;
        if (!JS_ToFloat64(c_, &number, JS_IsUninitialized(argument) ? JS_UNDEFINED : argument)) return number;
        // The exception is taken and freed, or it would stay pending in the context after logging.
        JS_FreeValue(c_, JS_GetException(c_));
        return INFINITY;
    }
    // An indentation of 0 keeps the JSON on one line. When it can't be made, as for an object that
    // contains itself, the console writes nothing and drops the exception, while for scripts it is
    // thrown.
    void put_json(int indentation) {
        const hvalue text(JS_JSONStringify(c_, next(), JS_UNDEFINED, JS_NewInt32(c_, indentation)));
        if (!JS_IsException(text.get()))
            out_ += to_wstring(c_, text.get());
        else if (for_console_)
            JS_FreeValue(c_, JS_GetException(c_));
        else
            throw exec_exception();
    }

    const xcontext& c_;
    tool::wchars rest_;
    std::span<const hvalue> arguments_;
    const bool for_console_;
    bool is_long_ = false;
    tool::string spec_;
    tool::ustring out_;
};

}  // namespace

tool::ustring format_script_text(const xcontext& c, tool::wchars format, std::span<const hvalue> arguments) {
    return script_formatter(c, format, arguments, false).run();
}

tool::ustring console_text(const xcontext& c, std::span<const hvalue> arguments) {
    tool::ustring text;
    // A text alone is none: it may have a "%" of its own.
    if (arguments.size() > 1 && JS_IsString(arguments[0].get())) {
        const tool::ustring format = to_wstring(c, arguments[0].get());
        script_formatter formatter(c, format, arguments.subspan(1), true);
        text = formatter.run();
        arguments = formatter.left_over();
    }
    for (const hvalue& argument : arguments) {
        if (!text.is_empty()) text += u" ";
        text += to_wstring(c, argument.get());
    }
    return text;
}

std::vector<hvalue> console_parts(const xcontext& c, std::span<const hvalue> arguments, object_describer describe) {
    std::vector<hvalue> parts;
    if (arguments.size() > 1 && JS_IsString(arguments[0].get())) {
        const tool::ustring format = to_wstring(c, arguments[0].get());
        script_formatter formatter(c, format, arguments.subspan(1), true);
        formatter.describe = describe;
        formatter.collect();
        parts = std::move(formatter.parts);
        arguments = formatter.left_over();
    }
    // For "x=%O!", an object and 5, the parts are "x=", the described object, "!" and the
    // described 5.
    for (const hvalue& argument : arguments) parts.push_back(describe(c, argument.get()));
    return parts;
}

}  // namespace qjs
