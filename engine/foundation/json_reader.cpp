/*
 * Reads a loose kind of JSON by recursive descent and builds script values from it. `one` chooses
 * a method by the next character; lists and maps call it again through `values`, and park their
 * finished items on a common stack until they close. A mistake is thrown from wherever it is found
 * and caught in `guarded`, which hands it to the handler or returns it as an error value. Reading
 * stops after the first value, and what follows it isn't looked at.
 */
#include "foundation/json_reader.h"

#include "foundation/date_time.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "style/color_value.h"

#include <array>

namespace tool::xjson {

namespace {

// Thrown by `wrong` and caught in `guarded`, so it doesn't reach callers.
struct mistake {
    string message;
};

constexpr bool is_space(char16_t c) { return c == ' ' || (c >= 9 && c <= 13); }
constexpr bool is_digit(char16_t c) { return c >= '0' && c <= '9'; }
// Setting bit 0x20 makes capitals small: "A", 0x41, becomes 0x61.
constexpr bool is_letter(char16_t c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; }
// −1 for what is no digit, which lets callers test and convert with the same call.
constexpr int hex_digit(char16_t c) {
    if (is_digit(c)) return c - '0';
    return (c | 0x20) >= 'a' && (c | 0x20) <= 'f' ? (c | 0x20) - 'a' + 10 : -1;
}

// Reads one text, which has to outlive it. `at_` is the next unit to read.
class reader {
public:
    explicit reader(wchars text) : text_(text), at_(text.begin()), end_(text.end()) {}

    value one() {
        skip();
        switch (ahead()) {
            case '[': ++at_; return list();
            case '{': ++at_; return members();
            case '(': return raw_text();
            case '"':
            case '\'': return quoted();
            case '#': return color();
            case '+':
            // A sign needs a digit right after it, so "-.5" is a mistake.
            case '-': return is_digit(ahead(1)) ? number() : wrong();
            default: break;
        }
        if (is_digit(ahead())) return number();
        return is_letter(ahead()) || ahead() == '_' ? name() : wrong();
    }

    // Members up to the closing brace.
    value members() {
        level deeper(*this);
        // Entries of the maps and lists around this one lie below this mark and must stay
        // untouched.
        int first = pending_.size();
        for (;;) {
            skip();
            if (take('}')) break;
            pending_.push(one());
            skip();
            if (!take(':')) wrong();
            // Nothing between ":" and the separator gives undefined, and several values give an
            // array. The end of the text doesn't close a map, as the next round or the test below
            // reports it.
            pending_.push(values());
            skip();
            if (take('}')) break;
            if (!take(',') && !take(';')) wrong();
        }
        auto* map = new function_value;
        value result = value::make_map(map);
        map->params.reserve((pending_.size() - first) / 2);
        // Keys and values alternate on the stack, hence the step of two and the halved size above.
        for (int i = first; i < pending_.size(); i += 2) map->add_param(pending_[i], std::move(pending_[i + 1]));
        pending_.resize(first);
        return result;
    }

private:
    // Keeps a hostile text from exhausting the stack.
    struct level {
        // When this throws, the destructor doesn't run and the depth stays raised. That does no
        // harm, since the mistake ends the reading.
        explicit level(reader& r) : depth(r.depth_) {
            if (++depth > value::max_depth) r.wrong(": too many levels");
        }
        ~level() { --depth; }
        int& depth;
    };

    // Zero stands for the end, so looking ahead needs no test of its own. A zero in the text looks
    // the same; where the difference matters, `at_` is compared with `end_`.
    char16_t ahead(int i = 0) const { return end_ - at_ > i ? at_[i] : u'\0'; }
    bool take(char16_t c) { return at_ < end_ && *at_ == c && (++at_, true); }

    [[noreturn]] value wrong(const char* why = "") const {
        wchars before(text_.begin(), size_t(at_ - text_.begin()));
        int line = int(std::ranges::count(before, u'\n'));
        const char16_t* start = at_;
        while (start > text_.begin() && start[-1] != '\n') --start;
        throw mistake{format("JSON parsing error in line %d at %d position%s", line, int(at_ - start), why)};
    }

    // White space and comments.
    void skip() {
        for (;;) {
            while (at_ < end_ && is_space(*at_)) ++at_;
            if (ahead() != '/' || (ahead(1) != '/' && ahead(1) != '*')) return;
            std::u16string_view close = ahead(1) == '*' ? u"*/" : u"\n", rest(at_ + 2, end_);
            size_t length = rest.find(close);
            // A comment that isn't closed reaches to the end of the text.
            at_ = length == rest.npos ? end_ : at_ + 2 + length + close.size();
        }
    }

    value list() {
        level deeper(*this);
        int first = pending_.size();
        for (;;) {
            skip();
            // Tested before each item, so "[1,]" has one item, and a text that ends after a
            // separator closes the list. "[1,,2]" has three, the middle one undefined.
            if (at_ == end_ || take(']')) break;
            pending_.push(values());
            skip();
            if (take(']')) break;
            if (!take(',') && !take(';')) wrong();
        }
        return take_pending(first);
    }

    // What stands up to the next separator: nothing, one value, or an array of several.
    value values() {
        int first = pending_.size();
        value only;
        for (int count = 0;; ++count) {
            skip();
            char16_t c = ahead();
            if (at_ == end_ || c == ',' || c == ';' || c == ']' || c == '}')
                return count > 1 ? take_pending(first) : only;
            // The first value waits in `only` and goes to the stack when a second turns up. "1 2
            // 3" thus becomes an array, while a lone "1" stays a plain value.
            if (count == 1) pending_.push(std::move(only));
            count ? void(pending_.push(one())) : void(only = one());
        }
    }

    // Moves the items from `first` on into a new array and cuts the stack back to there. In
    // "[1,[2,3]]" the inner list takes 2 and 3, then the outer one finds 1 and the finished list.
    value take_pending(int first) {
        auto* list = new array_value;
        value result = value::wrap_array(list, value::plain_list);
        list->items.reserve(pending_.size() - first);
        for (int i = first; i < pending_.size(); ++i) list->items.push(std::move(pending_[i]));
        pending_.resize(first);
        return result;
    }

    // ---- Texts

    // The character after a backslash.
    char16_t escaped() {
        // A backslash at the very end stands for itself.
        char16_t c = at_ < end_ ? *at_++ : u'\\';
        constexpr std::u16string_view letters = u"bfnrt", meanings = u"\b\f\n\r\t";
        if (size_t i = letters.find(c); i != letters.npos) return meanings[i];
        if (c != 'u') return c;
        int code = 0;
        // One bad digit makes the code −1 for good; "0041" gives 0x41, "A".
        for (int i = 0; i < 4; ++i) code = code < 0 || hex_digit(ahead(i)) < 0 ? -1 : code << 4 | hex_digit(ahead(i));
        if (code < 0) return at_ < end_ ? *at_++ : u'u';
        at_ += 4;
        return char16_t(code);
    }

    value quoted() {
        char16_t quote = *at_++;
        const char16_t* start = at_;
        while (at_ < end_ && *at_ != quote && *at_ != '\\') ++at_;
        // A text without escapes is taken straight from the source, and only such texts are
        // shared. Others go on in the buffer, which starts with what has been passed already.
        if (at_ < end_ && *at_ == quote) return shared({start, size_t(at_++ - start)});
        buffer_.clear();
        buffer_.push_range({start, size_t(at_ - start)});
        // A missing quote is no mistake: the text then ends with the source.
        while (at_ < end_) {
            char16_t c = *at_++;
            if (c == quote) break;
            buffer_.push(c == '\\' ? escaped() : c);
        }
        return value(wchars(buffer_));
    }

    value raw_text() {
        ++at_;
        while (at_ < end_ && is_space(*at_)) ++at_;
        if (at_ == end_) wrong();
        buffer_.clear();
        for (int depth = 1; at_ < end_;) {
            char16_t c = *at_++;
            // Inner parentheses are counted and kept, so "(a (b) c)" gives "a (b) c". One after a
            // backslash is eaten by `escaped` and doesn't count.
            depth += (c == '(') - (c == ')');
            if (!depth) break;
            buffer_.push(c == '\\' ? escaped() : c);
        }
        return value(wchars(buffer_).trim_right());
    }

    value name() {
        const char16_t* start = at_;
        while (is_letter(ahead()) || is_digit(ahead()) || ahead() == '_' || ahead() == '-') ++at_;
        wchars text(start, size_t(at_ - start));
        if (equals_ascii(text, "true")) return true;
        if (equals_ascii(text, "false")) return false;
        if (equals_ascii(text, "null")) return value::make_null();
        if (equals_ascii(text, "undefined")) return {};
        // Other words are texts marked as symbols.
        value symbol = shared(text);
        symbol.set_units(value::symbol);
        return symbol;
    }

    // The keys of most objects are the same few texts: short ones share their characters.
    value shared(wchars text) {
        if (text.is_empty() || text.length() > 32) return value(text);
        // Cheap, and only picks one of 128 slots: "id" gives 14 + 525 + 300 + 100 = 939, slot 43.
        // The text itself is compared below, so two that meet in a slot merely push each other
        // out. An empty text has no first character and must not get here.
        size_t mixed = text.length() * 7 + text.front() * 5 + text[text.length() / 2] * 3 + text.back();
        value& known = known_[mixed % known_.size()];
        if (known.get_chars() != text) known = value(text);
        return known;
    }

    // ---- Numbers

    value number() {
        const char16_t* start = at_;
        bool has_sign = !is_digit(*at_);
        if (has_sign) {
            ++at_;
        } else if (*at_ == '0' && (ahead(1) | 0x20) == 'x' && hex_digit(ahead(2)) >= 0) {
            return hexadecimal();
        } else if (*at_ == '0' && (ahead(1) | 0x20) == 'd' && is_digit(ahead(2))) {
            at_ += 2;
            return date();
        }

        uint64_t whole = 0;
        const char16_t* digits = at_;
        // This may wrap around with many digits; the result is used only up to 18 of them.
        for (; is_digit(ahead()); ++at_) whole = whole * 10 + (*at_ - '0');
        char16_t next = ahead();
        // "2024-01-31" is a date, but in "2024-5" the number ends before the sign. Years that
        // begin with 0 need the prefix "0d".
        if (next == '-' && !has_sign && *start != '0' && is_date_ahead(start)) {
            at_ = start;
            return date();
        }
        if (next != '.' && !is_letter(next)) {
            // 18 digits can't have overflown.
            int64_t n = *start == '-' ? -int64_t(whole) : int64_t(whole);
            // What doesn't fit an int, such as 3000000000, becomes a double.
            if (at_ - digits <= 18) return n == int(n) ? value(int(n)) : value(double(n));
            return real(start);
        }

        if (next == '.') {
            ++at_;
            while (is_digit(ahead())) ++at_;
        }
        if ((ahead() | 0x20) == 'e') {
            int sign = ahead(1) == '+' || ahead(1) == '-';
            // Only with a digit behind it does "e" begin an exponent; in "2em" it belongs to the
            // unit.
            if (is_digit(ahead(1 + sign))) {
                at_ += 1 + sign;
                while (is_digit(ahead())) ++at_;
            }
        }
        if (!is_letter(ahead())) return real(start);
        while (is_letter(ahead())) ++at_;
        // Letters right after the digits are passed on with them, as in "12px".
        return value::parse_number({start, size_t(at_ - start)});
    }

    value real(const char16_t* start) const {
        wchars text(start, size_t(at_ - start));
        double n = 0;
        return parse_double(text, n) ? value(n) : value();
    }

    value hexadecimal() {
        double n = 0;
        // Summed as a double, so that long numbers lose precision instead of wrapping around.
        // 0xFFFFFFFF is above the largest int and stays a double.
        for (at_ += 2; hex_digit(ahead()) >= 0; ++at_) n = n * 16 + hex_digit(*at_);
        return n <= INT32_MAX ? value(int(n)) : value(n);
    }

    // As in 2024-01-31.
    bool is_date_ahead(const char16_t* start) const {
        constexpr std::u16string_view pattern = u"####-##-##";
        // The comparison below reads ten units without asking for the end.
        if (size_t(end_ - start) < pattern.size()) return false;
        return std::equal(pattern.begin(), pattern.end(), start,
                          [](char16_t p, char16_t c) { return p == '#' ? is_digit(c) : p == c; });
    }

    value date() {
        const char16_t* start = at_;
        while (at_ < end_ && std::u16string_view(u"0123456789-+TZtz:").find(*at_) != std::u16string_view::npos) ++at_;
        uint32_t parts;
        date_time moment = date_time::parse({start, size_t(at_ - start)}, parts);
        // When no part of a date was recognized, the result is undefined, not a mistake.
        return parts ? value::make_date(moment.ticks(), parts) : value();
    }

    // #rgb, #rgbt, #rrggbb, #rrggbbtt; t is the transparency.
    value color() {
        ++at_;
        uint32_t bits = 0;
        int count = 0;
        for (; hex_digit(ahead()) >= 0; ++at_, ++count) bits = bits << 4 | uint32_t(hex_digit(*at_));
        // Any other count of digits gives undefined, with the digits already read.
        if (count != 3 && count != 4 && count != 6 && count != 8) return {};
        bool is_short = count < 6, has_transparency = count % 4 == 0;
        // Makes room for a transparency of 0, which is opaque: "#f80" becomes f800.
        if (!has_transparency) bits <<= is_short ? 4 : 8;
        // Channel 0 is the lowest. Short digits are doubled by the factor 17, so 8 becomes 0x88,
        // 136.
        auto channel = [&](int i) { return uint8_t(is_short ? (bits >> 4 * i & 15) * 17 : bits >> 8 * i); };
        return html::color_v(gool::color(channel(3), channel(2), channel(1), uint8_t(255 - channel(0)))).to_value();
    }

    const wchars text_;
    const char16_t* at_;
    const char16_t* const end_;
    array<value> pending_;  // items of the arrays and maps that are still open
    // Shared by `quoted` and `raw_text`; neither calls the other, and each clears it before use.
    array<char16_t> buffer_;
    std::array<value, 128> known_;
    int depth_ = 0;
};

template <class Read>
value guarded(wchars text, const error_handler& handler, Read read) {
    // Other exceptions pass through. With a handler the result is undefined, so a caller learns of
    // the mistake only there.
    try {
        reader r(text);
        return read(r);
    } catch (const mistake& m) {
        if (!handler) return value::make_error(m.message);
        handler(m.message);
        return {};
    }
}

}  // namespace

value parse(wchars text, const error_handler& handler) {
    return guarded(text, handler, [](reader& r) { return r.one(); });
}

// For a text that starts behind the opening brace; the closing one is still required.
value parse_members(wchars text, const error_handler& handler) {
    return guarded(text, handler, [](reader& r) { return r.members(); });
}

}  // namespace tool::xjson
