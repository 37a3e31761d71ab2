/*
 * Cuts expression text into tokens, one for each call of next(), which skips spaces and comments
 * and then lets scan() choose by the first characters. The kind of the token, its piece of the
 * source and, for literals, its value stay in the object until the next call. Single signs are
 * their own character code as a token. take_raw_arguments() steps around all this for text that
 * isn't made of tokens.
 */
#include "css/css_script_lexer.h"

#include "css/media_features.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "style/length.h"

namespace html {

using tool::value;
using namespace script_token;

namespace {

bool is_digit(char16_t c) { return c >= '0' && c <= '9'; }
// Setting the bit 0x20 turns A to Z into a to z, so one comparison serves both. Letters beyond
// ASCII don't count and can't begin a token.
bool is_letter(char16_t c) { return ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') || c == '$' || c == '_'; }

[[noreturn]] void refuse(char16_t c) {
    throw css_script_error{tool::format("unknown character with code 0x%x", int(c))};
}

}  // namespace

void css_script_lexer::next() {
    for (;;) {
        while (!rest_.is_empty() && tool::uchar::is_space(rest_[0])) line_ += rest_.pop_front() == '\n';
        if (rest_.starts_with(u"//")) {
            // The line break is left in place, so that the loop above counts it.
            rest_ = rest_.skip(size_t(std::find(rest_.begin(), rest_.end(), u'\n') - rest_.begin()));
        } else if (rest_.starts_with(u"/*")) {
            int end = rest_.index_of(tool::wchars(u"*/"), 2);
            tool::wchars comment = end < 0 ? rest_ : rest_.sub_range(0, end + 2);
            line_ += int(std::count(comment.begin(), comment.end(), u'\n'));
            rest_ = rest_.skip(comment.length());
        } else {
            break;
        }
    }
    token_ = scan();
}

int css_script_lexer::take(size_t count, int token) {
    text_ = rest_.sub_range(0, int(count));
    rest_ = rest_.skip(count);
    return token;
}

size_t css_script_lexer::end_of_name(size_t from) const {
    while (is_letter(ahead(from)) || is_digit(ahead(from)) || ahead(from) == '-') ++from;
    return from;
}

int css_script_lexer::scan() {
    if (rest_.is_empty()) return take(0, end);
    char16_t c = rest_[0];
    if (is_digit(c) || (c == '.' && is_digit(ahead(1)))) return scan_number();
    // A minus that touches a letter or another minus begins a name, as in "--gap" or "-x". Before
    // a digit it stays an operator: "-2" is two tokens.
    if (is_letter(c) || (c == '-' && (is_letter(ahead(1)) || ahead(1) == '-'))) return scan_name();
    if (c == '"') return scan_string();
    if (c == '\'') return scan_character();
    if (c == '@') {
        if (ahead(1) == '(') return take(2, function);
        take(end_of_name(1), constant);
        // The "@" is cut off only after the token is taken, so that the name is looked up without
        // it while the rest already begins behind it.
        text_ = text_.skip(1);
        return constant;
    }
    constexpr struct {
        std::u16string_view text;
        int token;
    } doubles[] = {{u"!=", not_equal},     {u"&&", and_},       {u"..", range}, {u"::", double_colon}, {u"==", equal},
                   {u">=", greater_equal}, {u"<=", less_equal}, {u"->", arrow}, {u"||", or_}};
    for (auto [text, token] : doubles) {
        // Pairs are tried before single signs, or ">=" would come out as ">" and "=".
        if (rest_.starts_with(text)) return take(2, token);
    }
    if (!tool::wchars(u"#%()*+,;?[]^{}!&.:=><-|/").contains(c)) refuse(c);
    return take(1, c);
}

// With the letters behind it, which name its unit. A "*" there is an operator, as in calc(2*1px).
int css_script_lexer::scan_number() {
    tool::wchars after = rest_;
    double n = 0;
    tool::parse_double(after, n);
    size_t digits = rest_.length() - after.length();
    if (rest_[digits - 1] == '.' && ahead(digits) == '.') --digits;  // 1..4 is a range
    size_t end = digits;
    while (is_letter(ahead(end)) || ahead(end) == '%' || ahead(end) == '#') ++end;
    take(end, number);

    tool::wchars unit = text_.skip(digits);
    if (unit.is_empty()) {
        int integer = 0;
        tool::wchars whole = text_;
        // Without a unit "10" becomes an integer and "1.5" a double.
        literal_ = tool::parse_int(whole, integer) && whole.is_empty() ? value(integer) : value(n);
        return number;
    }
    if (unit == u"s" || unit == u"ms") {
        literal_ = tool::duration::of(n, unit == u"s" ? tool::time_unit::s : tool::time_unit::ms);
        return duration;
    }
    constexpr struct {
        std::u16string_view name;
        tool::angle_unit unit;
    } angles[] = {{u"deg", tool::angle_unit::deg},
                  {u"rad", tool::angle_unit::rad},
                  {u"turn", tool::angle_unit::turn},
                  {u"grad", tool::angle_unit::grad}};
    for (auto [known, angle_unit] : angles) {
        // Angles come as plain numbers to the grammar; only the value knows its unit.
        if (unit.view() == known) return literal_ = tool::angle::of(n, angle_unit), number;
    }
    if (unit == u"dppx" || unit == u"dpcm") return literal_ = read_media_number(text_), number;
    literal_ = parse_length(text_, bare_number::pixels).to_value();
    return length;
}

int css_script_lexer::scan_name() {
    take(end_of_name(1), name);
    constexpr struct {
        std::u16string_view text;
        int token;
    } words[] = {{u"true", true_},    {u"false", false_},   {u"null", null}, {u"self", self},
                 {u"cancel", cancel}, {u"return", return_}, {u"like", like}, {u"and", and_},
                 {u"or", or_},        {u"AND", and_},       {u"OR", or_}};
    // The spelling must match exactly, so "And" is a name. A word in this table can't be a member
    // either, since the compiler wants a name token behind "." and ":".
    for (auto [text, token] : words) {
        if (text_.view() == text) return token;
    }
    return name;
}

int css_script_lexer::scan_string() {
    size_t end = 1;
    while (end < rest_.length() && rest_[end] != '"') end += rest_[end] == '\\' ? 2 : 1;
    literal_ = unescape(rest_.sub_range(1, int(end)));
    return take(end + 1, string);
}

// The code of a character; '^C' is a control character, which the highest bit marks.
int css_script_lexer::scan_character() {
    // The caret alone, '^', is an ordinary character. 'A' gives 65, and '^C' gives 67 with the
    // highest bit set. More than one character between these quotes is refused.
    bool is_control = ahead(1) == '^' && ahead(2) != '\'';
    size_t at = is_control ? 2 : 1;
    if (ahead(at + 1) != '\'') refuse('\'');
    literal_ = int(ahead(at) | (is_control ? 0x80000000 : 0));
    return take(at + 2, number);
}

value css_script_lexer::unescape(tool::wchars text) {
    tool::array<char16_t> out;
    while (!text.is_empty()) {
        char16_t c = text.pop_front();
        if (c == '\\' && !text.is_empty()) {
            c = text.pop_front();
            // Any other character behind a backslash stands for itself, and a backslash at the
            // very end is kept.
            c = c == 'n' ? u'\n' : c == 'r' ? u'\r' : c == 't' ? u'\t' : c;
        }
        out.push(c);
    }
    return tool::wchars(out);
}

tool::wchars css_script_lexer::take_raw_arguments() {
    // The name must be the current token and the rest begin with its opening parenthesis. Inner
    // pairs are counted, so "(a(b)c)" gives "a(b)c"; without a closing one, all the rest is taken.
    size_t end = 1;
    for (int depth = 1; end < rest_.length(); ++end) {
        depth += (rest_[end] == '(') - (rest_[end] == ')');
        if (!depth) break;
    }
    tool::wchars inside = rest_.sub_range(1, int(end));
    rest_ = rest_.skip(end + 1);
    // Makes the token behind the parenthesis current, so callers don't move on themselves.
    next();
    return inside;
}

}  // namespace html
