/*
 * Turns a value into text by walking it once, depth first, and appending to one buffer. Each call
 * makes a writer of its own; write picks the form by the kind of the value, and lists, maps and
 * calls come back to it for what they hold. The dialect is state of the writer, so that a call can
 * switch it for everything between its parentheses. The depth is shared as well: past the limit a
 * flag stays set, the walk winds up, and the unfinished text is thrown away.
 */
#include "foundation/json_writer.h"

#include "foundation/debug_output.h"
#include "style/color_value.h"

#include <charconv>
#include <cmath>

namespace tool::xjson {

namespace {

// Setting bit 0x20 maps A to Z onto a to z, so one range check does for both cases. The underscore
// is compared as it stands, since that bit would change it.
constexpr bool is_letter(char16_t c) { return ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') || c == '_'; }

// Whether the reader takes it for a symbol.
bool is_name(wchars text) {
    if (text.is_empty() || !is_letter(text[0])) return false;
    // A symbol spelled like one of these would read as the constant, so it gets quotes instead.
    for (std::string_view word : {"true", "false", "null", "undefined"}) {
        if (equals_ascii(text, word)) return false;
    }
    return std::ranges::all_of(text, [](char16_t c) { return is_letter(c) || uchar::is_digit(c) || c == '-'; });
}

class writer {
public:
    explicit writer(dialect d) : dialect_(d) {}

    ustring run(const value& v, bool members_only) {
        members_only&& v.is_map() ? members(*v.get_function()) : write(v);
        // Looked at only when the walk is over. A text cut off at the limit may lack brackets, so
        // none of it is handed out.
        if (!too_deep_) return ustring(out_.to_slice());
        html::debug_printf(html::debug_subsystem::script, html::debug_severity::rejected,
                           "A value nested more than %d levels deep can't be written as text.\n", value::max_depth);
        return {};
    }

private:
    using kind = value::kind;

    // A level of nesting; nothing more is written once there are too many.
    class level {
    public:
        // The count goes up each time, also when the flag is set already, so that the destructor
        // can take one off again. The outermost list, map or call is level 1; exactly max_depth
        // levels still pass.
        explicit level(writer& w) : writer_(w) { w.too_deep_ |= ++w.depth_ > value::max_depth; }
        ~level() { --writer_.depth_; }

    private:
        writer& writer_;
    };

    void put(wchars text) { out_.push_range(text); }
    void put(std::string_view ascii) {
        for (char c : ascii) out_.push(char16_t(c));
    }

    void write(const value& v) {
        bool strict = dialect_ == dialect::strict;
        switch (v.type()) {
            // In a strict array null keeps the places of the items after it. Strict maps leave
            // such a member out before it gets here.
            case kind::undefined: put(strict ? "null" : "undefined"); break;
            case kind::null:
            case kind::boolean:
            case kind::enumeration: put(v.to_string()); break;
            case kind::integer: integer(v.get_int64()); break;
            case kind::int64:
                integer(v.get_int64());
                if (!strict) out_.push('n');
                break;
            case kind::real: real(v.get_double()); break;
            case kind::string: text(v); break;
            case kind::length: length(v); break;
            case kind::color: color(v); break;
            case kind::angle: strict ? put(v.to_string()) : angle(v); break;
            case kind::duration: strict ? quoted(v.to_string()) : duration(v); break;
            case kind::date:
                if (strict) return quoted(v.to_string());
                put("0d");
                put(v.to_string());
                break;
            case kind::array: list(v.get_array()->items); break;
            case kind::map:
                out_.push('{');
                members(*v.get_function());
                out_.push('}');
                break;
            case kind::function: call(*v.get_function()); break;
            case kind::script_object: {
                value plain = v;
                plain.isolate();
                // What is still a script object after isolate() becomes null; passing it to write
                // again would never end.
                plain.is(kind::script_object) ? put("null") : write(plain);
                break;
            }
            default: put("null"); break;
        }
    }

    void integer(int64_t n) {
        char digits[24];
        put(std::string_view(digits, std::to_chars(digits, std::end(digits), n).ptr));
    }

    // The shortest text that gives the same number again, and gives a float.
    void real(double n) {
        if (!std::isfinite(n)) return put("null");
        char digits[32];
        std::string_view text(digits, std::to_chars(digits, std::end(digits), n).ptr);
        put(text);
        // 5.0 comes out of to_chars as 5, which would read as an integer. 1e+22 has an e and needs
        // nothing.
        if (text.find_first_of(".e") == text.npos) put(".0");
    }

    // Converted to its unit and back, a number is good for 15 digits.
    void measure(double n, std::string_view unit) {
        if (!std::isfinite(n)) return put("null");
        char digits[32];
        // Fifteen digits hide the rounding of the conversion: 29.999999999999996 is written as 30.
        put(std::string_view(digits, std::to_chars(digits, std::end(digits), n, std::chars_format::general, 15).ptr));
        put(unit);
    }
    void angle(const value& v) {
        constexpr std::string_view units[] = {"rad", "deg", "grad", "turn"};
        auto unit = angle_unit(std::min(v.units(), 3u));
        measure(v.get_angle() / tool::angle::radians_per(unit), units[int(unit)]);
    }
    void duration(const value& v) {
        constexpr std::string_view units[] = {"ms", "s", "m", "h", "d"};
        auto unit = time_unit(std::min(v.units(), 4u));
        measure(v.get_duration() / tool::duration::seconds_per(unit), units[int(unit)]);
    }

    // The reader takes % and * for tokens of their own, so that these units have a second name.
    void length(const value& v) {
        ustring text = v.to_string();
        // Splitting off one character is enough to tell % and *: 50% gives 50 and %, and becomes
        // 50pr in the extended dialect. 12px gives 12p and x, which are put together again
        // unchanged.
        wchars number(text.c_str(), size_t(std::max(text.length() - 1, 0)));
        char16_t unit = text[number.length()];
        put(number);
        if (dialect_ == dialect::extended && unit == '%')
            put("pr");
        else if (dialect_ == dialect::extended && unit == '*')
            put("fx");
        else if (unit)
            out_.push(unit);
    }

    // The last byte of a colour in JSON is its transparency, that of one in style text its alpha.
    void color(const value& v) {
        html::color_v color = html::color_v::from_bits(v.color_bits());
        if (dialect_ == dialect::style || color.is_system()) return put(color.to_string());
        gool::color c = color.to_color();
        put(format("#%02x%02x%02x", c.red(), c.green(), c.blue()).view());
        // An alpha of 128 is written as 255 - 128 = 127, so 7f. An opaque colour keeps six digits.
        if (c.alpha() < 255) put(format("%02x", 255 - c.alpha()).view());
    }

    void text(const value& v) {
        wchars text = v.get_chars();
        if (dialect_ == dialect::style ? v.is_symbol() || v.units() > value::secure
                                       : dialect_ == dialect::extended && v.is_symbol() && is_name(text))
            put(v.to_string());
        else
            quoted(text);
    }

    void quoted(wchars text) {
        out_.push('"');
        // The start of what isn't written yet. Characters that need no escape go out together,
        // when one that does need it or the end is reached.
        const char16_t* run = text.begin();
        for (const char16_t& c : text) {
            if (c >= 0x20 && c != '"' && c != '\\') continue;
            put(wchars(run, size_t(&c - run)));
            run = &c + 1;
            // The two strings run in parallel: a newline is at 2 in the first, and n at 2 in the
            // second. A character that isn't found, such as 0x01, is written as four hex digits.
            constexpr std::string_view plain = "\b\t\n\f\r\"\\", letters = "btnfr\"\\";
            size_t known = plain.find(char(c));
            if (known == plain.npos)
                put(format("\\u%04x", int(c)).view());
            else
                out_.push('\\'), out_.push(char16_t(letters[known]));
        }
        put(wchars(run, size_t(text.end() - run)));
        out_.push('"');
    }

    void list(slice<value> items) {
        level deeper(*this);
        out_.push('[');
        // Without the check of the flag, an array that holds itself twice would double the work
        // with each level down to the limit.
        for (size_t i = 0; i < items.size() && !too_deep_; ++i) {
            if (i) out_.push(',');
            write(items[i]);
        }
        out_.push(']');
    }

    void members(const function_value& map) {
        // Entered before the first member, because the depth is also the number of tabs.
        level deeper(*this);
        bool first = true;
        for (const auto& member : map.params) {
            if (too_deep_) return;
            // Has to come before the exchange below: a first member that is left out must not
            // cause a comma.
            if (dialect_ == dialect::strict && member.value.is_undefined()) continue;
            if (!std::exchange(first, false)) out_.push(',');
            put("\r\n");
            for (int i = 0; i < depth_; ++i) out_.push('\t');
            dialect_ == dialect::strict ? quoted(member.key.to_string()) : write(member.key);
            put("\t:");
            write(member.value);
        }
    }

    // Style text in every dialect.
    void call(const function_value& function) {
        level deeper(*this);
        // Holds for whatever the parameters contain, at any depth, and is put back at the end for
        // the values that follow the call.
        dialect outer = std::exchange(dialect_, dialect::style);
        put(function.name);
        out_.push('(');
        for (int i = 0; i < function.params.size() && !too_deep_; ++i) {
            const auto& parameter = function.params.at(i);
            if (i) out_.push(',');
            put(parameter.key.to_string());
            if (parameter.key.is_defined()) out_.push(':');
            write(parameter.value);
        }
        out_.push(')');
        dialect_ = outer;
    }

    dialect dialect_;
    array<char16_t> out_;
    int depth_ = 0;
    bool too_deep_ = false;
};

}  // namespace

ustring to_string(const value& v, dialect d, bool members_only) { return writer(d).run(v, members_only); }

}  // namespace tool::xjson
