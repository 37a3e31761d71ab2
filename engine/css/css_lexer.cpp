/*
 * Moves one cursor, at_, over the caller's text; the caller picks the scanner that suits the place
 * it is in. A scanner passes white space and comments, marks token_start_, moves at_ behind the
 * token and answers its code, with text_ as a view of the source or, after an escape, of
 * unescaped_. Since token_start_ stays until the next token, push_back() can return the token and
 * another scanner may read it differently. The functions that pass unread text go by characters
 * through pass_one(), so that a brace in a string or comment doesn't count; they overwrite text_
 * but leave token_start_ alone.
 */
#include "css/css_lexer.h"

#include "foundation/text_convert.h"

#include <array>

namespace html {

namespace {

// Bits, so that one look at the table can ask for several kinds together.
enum : uint8_t { space = 1, letter = 2, digit = 4, hexadecimal = 8, name_mark = 16 };

// Filled by the compiler. Subtracting 32 from a small letter gives its capital, and a to f also
// count as hexadecimal digits.
constexpr auto ascii_kinds = [] {
    std::array<uint8_t, 128> kinds{};
    for (char c : {' ', '\t', '\n', '\v', '\f', '\r'}) kinds[size_t(c)] = space;
    for (char c = '0'; c <= '9'; ++c) kinds[size_t(c)] = digit | hexadecimal;
    for (char c = 'a'; c <= 'z'; ++c) kinds[size_t(c)] = kinds[size_t(c - 32)] = letter | (c <= 'f' ? hexadecimal : 0);
    kinds['-'] = kinds['_'] = name_mark;
    return kinds;
}();

// Beyond ASCII, whatever is no space is a letter.
constexpr bool is(char16_t c, int kinds) {
    if (c < 128) return ascii_kinds[c] & kinds;
    return kinds & (tool::uchar::is_space(c) ? space : letter);
}

// Right for ASCII letters alone; other characters may turn into something else, "@" into "`" for
// example.
constexpr char16_t lower(char16_t c) { return c | 0x20; }

// In the table a name must stand before a shorter one that it begins with: "%%" before "%", "svw"
// before "s". Names are in small letters, because scan_number() compares their first character
// with a lowered one.
struct unit {
    std::u16string_view name;
    int token;
};
// The first that the text begins with is the one; it may be followed by anything.
constexpr unit units[] = {
    {u"px", css_token::length},    {u"%%", css_token::length},      {u"%", css_token::length},
    {u"rem", css_token::length},   {u"em", css_token::length},      {u"dip", css_token::length},
    {u"ppx", css_token::length},   {u"ex", css_token::length},      {u"ch", css_token::length},
    {u"in", css_token::length},    {u"cm", css_token::length},      {u"mm", css_token::length},
    {u"pt", css_token::length},    {u"pc", css_token::length},      {u"vw", css_token::length},
    {u"vh", css_token::length},    {u"vmin", css_token::length},    {u"vmax", css_token::length},
    {u"svw", css_token::length},   {u"lvw", css_token::length},     {u"dvw", css_token::length},
    {u"svh", css_token::length},   {u"lvh", css_token::length},     {u"dvh", css_token::length},
    {u"vi", css_token::length},    {u"vb", css_token::length},      {u"svmin", css_token::length},
    {u"lvmin", css_token::length}, {u"dvmin", css_token::length},   {u"svmax", css_token::length},
    {u"lvmax", css_token::length}, {u"dvmax", css_token::length},   {u"q", css_token::length},
    {u"xwing", css_token::length}, {u"pr", css_token::length},      {u"*", css_token::length},
    {u"fr", css_token::length},    {u"#", css_token::length},       {u"s", css_token::duration},
    {u"ms", css_token::duration},  {u"deg", css_token::angle},      {u"grad", css_token::angle},
    {u"rad", css_token::angle},    {u"turn", css_token::angle},     {u"dpi", css_token::resolution},
};

}  // namespace

// The count starts at the beginning of the text, so line() answers first_line until a token
// further down is read.
css_lexer::css_lexer(tool::wchars text, tool::string source, int first_line)
    : source(std::move(source)),
      at_(text.begin()),
      end_(text.end()),
      token_start_(text.begin()),
      counted_to_(text.begin()),
      line_(first_line) {}

// The buffer is used again by the next call, which ends the life of the earlier result.
tool::chars css_lexer::token_utf8() {
    utf8_.clear();
    tool::utf8::encode(text_, utf8_);
    return {reinterpret_cast<const char*>(utf8_.begin()), size_t(utf8_.size())};
}

// Counts from the place of the last question to the last token, in either direction, since
// push-backs and go_back_to() may have moved it up. Asking often therefore costs the distance
// between the questions, not the whole text.
int css_lexer::line() const {
    if (counted_to_ < token_start_)
        line_ += int(std::count(counted_to_, token_start_, u'\n'));
    else
        line_ -= int(std::count(token_start_, counted_to_, u'\n'));
    counted_to_ = token_start_;
    return line_;
}

// Passing a character keeps a caller that loops over error tokens moving. At the end there is none
// to pass.
int css_lexer::fail() {
    if (at_ < end_) ++at_;
    return css_token::error;
}

// ---- White space and comments

void css_lexer::skip_spaces() {
    while (at_ < end_ && is(*at_, space)) ++at_;
}

// False where the slash begins none. An unclosed comment reaches to the end of the text.
bool css_lexer::skip_comment() {
    // A "//" comment stops before its line break, which is left to skip_spaces().
    if (current() != '/') return false;
    if (ahead(1) == '/') {
        at_ = std::find(at_, end_, u'\n');
        return true;
    }
    if (ahead(1) != '*') return false;
    for (at_ += 2; at_ < end_; ++at_) {
        if (*at_ != '*' || ahead(1) != '/') continue;
        at_ += 2;
        break;
    }
    return true;
}

void css_lexer::skip_spaces_and_comments() {
    do skip_spaces();
    while (skip_comment());
}

// The cursor moves to that character, but token_start_ doesn't: push_back() still returns to the
// last token.
char16_t css_lexer::peek() {
    skip_spaces_and_comments();
    return current();
}

// ---- Names and strings

// From the backslash past the escape. A single hexadecimal digit gives its character, and ends a name. A space behind
// the digits only ends them.
bool css_lexer::scan_escape() {
    // The result tells scan_name() whether the name may go on; scan_string() goes on regardless.
    ++at_;
    if (at_ >= end_) return false;
    char16_t c = *at_;
    if (!is(c, hexadecimal)) {
        ++at_;
        unescaped_.push(c == 'n' ? u'\n' : c == 'r' ? u'\r' : c == 't' ? u'\t' : c);
        return true;
    }
    char32_t code = 0;
    int digits = 0;
    // "\41 b" gives 4, then 4 * 16 + 1 = 0x41, which is "A"; the space is dropped and "b" follows.
    // The seventh digit would be an ordinary character again.
    for (; digits < 6 && is(current(), hexadecimal); ++digits, ++at_)
        code = code << 4 | char32_t(is(*at_, digit) ? *at_ - '0' : lower(*at_) - 'a' + 10);
    // Six digits reach 0xFFFFFF, beyond the last code point; such values become the replacement
    // character.
    if (code > 0x10FFFF) code = 0xFFFD;
    // Splits the code into a surrogate pair. For 0x1F600 the first half is 0xD7C0 + 0x7D = 0xD83D
    // and the second 0xDC00 | 0x200 = 0xDE00. The subtraction of 0x10000 is already contained in
    // 0xD7C0.
    if (code > 0xFFFF) {
        unescaped_.push(char16_t(0xD7C0 + (code >> 10)));
        code = 0xDC00 | (code & 0x3FF);
    }
    unescaped_.push(char16_t(code));
    if (is(current(), space)) return ++at_, true;
    return digits > 1;
}

bool css_lexer::scan_name(name_form form) {
    // Besides what all names may hold.
    char16_t extra = form == name_form::property    ? u'!'
                     : form == name_form::value     ? u'.'
                     : form == name_form::attribute ? u'@'
                                                    : u'\0';
    char16_t first = current();
    // A digit can't begin a name, except in the form "rest", which follows a "#" or "." and
    // succeeds even when nothing is there; text_ is then empty.
    bool begins = is(first, letter | name_mark) || first == '\\' || (form == name_form::attribute && first == '@');
    text_ = {at_, 0};
    if (!begins && form != name_form::rest) return false;

    auto pass_run = [&] {
        const char16_t* start = at_;
        // The extra character may come repeatedly, so "a.b.c" is one name in a value. The test for
        // a nonzero extra matters: at the end current() is 0 as well, and the cursor would step
        // past the text.
        do {
            while (at_ < end_ && is(*at_, letter | digit | name_mark)) ++at_;
        } while (extra && current() == extra && ++at_);
        return tool::wchars(start, size_t(at_ - start));
    };
    text_ = pass_run();
    // Without an escape the name stays a view of the source and nothing is copied.
    if (current() != '\\') return true;

    unescaped_.clear();
    unescaped_.push_range(text_);
    while (current() == '\\' && scan_escape()) unescaped_.push_range(pass_run());
    // Taken when the array has stopped growing, since growth may move its characters.
    text_ = unescaped_;
    return true;
}

// Sets no token_start_, so push_back() after it returns to the token before the name.
bool css_lexer::scan_attribute_name() {
    skip_spaces_and_comments();
    return scan_name(name_form::attribute);
}

// The cursor must be on the opening quote. The text comes without quotes, so "a\22 b" gives a"b.
// If the closing quote is missing, the cursor ends up at the end of the text, and it is for the
// caller to go back.
bool css_lexer::scan_string() {
    char16_t quote = *at_++;
    auto pass_run = [&] {
        const char16_t* start = at_;
        while (at_ < end_ && *at_ != quote && *at_ != '\\') ++at_;
        return tool::wchars(start, size_t(at_ - start));
    };
    text_ = pass_run();
    if (current() == '\\') {
        unescaped_.clear();
        unescaped_.push_range(text_);
        while (current() == '\\') {
            // A backslash at the end of a line joins it to the next.
            if (ahead(1) == '\n')
                at_ += 2;
            else
                scan_escape();
            unescaped_.push_range(pass_run());
        }
        text_ = unescaped_;
    }
    if (at_ >= end_) return false;
    ++at_;
    return true;
}

// ---- Numbers and calls

int css_lexer::scan_number() {
    // The token text includes the unit: "10px" is a length with the text "10px".
    const char16_t* start = at_;
    auto token = [&](int kind) {
        text_ = text_from(start);
        return kind;
    };
    bool has_point = *start == '.';
    ++at_;
    // A star with no number before it is a length by itself.
    if (*start == '*') return token(css_token::length);
    for (; at_ < end_; ++at_) {
        if (*at_ == '.') {
            // A second point begins something new: "1.5.2" gives "1.5" and leaves ".2".
            if (has_point) return token(css_token::number);
            has_point = true;
        } else if (lower(*at_) == 'e') {
            // An "e" belongs to the number if a digit follows, with or without a sign. In "1e-3"
            // the sign is passed here and the "e" by the loop; in "2em" the loop ends, and "em" is
            // found as the unit.
            int sign = ahead(1) == '+' || ahead(1) == '-';
            if (!is(ahead(1 + sign), digit)) break;
            at_ += sign;
        } else if (!is(*at_, digit)) {
            break;
        }
    }
    if (at_ - start == 1 && has_point) return css_token::error;

    tool::wchars rest(at_, size_t(end_ - at_));
    // The first character sorts out most of the table before the longer comparison.
    if (char16_t c = current(); is(c, letter) || c == '%' || c == '*' || c == '#') {
        if (is(c, letter)) c = lower(c);
        for (const unit& u : units) {
            if (u.name[0] != c || rest.length() < u.name.size()) continue;
            if (!rest.sub(0, int(u.name.size())).equals_ignore_case(u.name)) continue;
            at_ += u.name.size();
            return token(u.token);
        }
    }
    // An unknown unit is left in place: "10foo" is the integer "10", then the identifier "foo".
    return token(has_point ? css_token::number : css_token::integer);
}

// What stands between the parentheses, as it is. The limit also keeps the work small where nothing closes them.
bool css_lexer::scan_raw_arguments(bool nested) {
    // Starts behind the opening parenthesis. With nesting, "a(b)c)" gives "a(b)c"; without, the
    // first ")" closes and the text is "a(b".
    const char16_t* start = at_;
    for (int depth = 0; at_ < end_; ++at_) {
        if (*at_ == '(' && nested && ++depth > 32) return false;
        if (*at_ == ')' && depth-- == 0) {
            text_ = text_from(start);
            ++at_;
            return true;
        }
    }
    text_ = text_from(start);
    return false;
}

int css_lexer::scan_call() {
    ++at_;
    // Drops the eight characters of "-webkit-", so that "calc" is left for the table below.
    if (text_.equals_ignore_case(u"-webkit-calc")) text_ = text_.skip(8);
    if (text_.equals_ignore_case(u"url")) {
        skip_spaces();
        if (current() != '"' && current() != '\'') {
            if (!scan_raw_arguments(true)) return css_token::error;
            text_ = text_.trim_right();
            return css_token::url;
        }
        // The text of the string remains the text of the token; just spaces may stand between the
        // closing quote and the parenthesis.
        if (!scan_string()) return css_token::error;
        skip_spaces();
        if (current() != ')') return fail();
        ++at_;
        return css_token::url;
    }
    constexpr struct {
        std::u16string_view name;
        int token;
        bool nested;
    } raw_calls[] = {{u"calc", css_token::calc, true},
                     {u"path", css_token::path, true},
                     {u"icon", css_token::icon, true},
                     {u"selector", css_token::selector, false},
                     {u"library", css_token::library, false}};
    // These may stand alone. The bounds of a clamp() are kept as such where they are lengths.
    const bool is_clamp = text_ == u"clamp";
    // These become a calc token whose text includes the name, as in "min(1px, 2px)", taken from
    // token_start_. That works because next_value_token() has set it; pass_one() comes here for
    // url() alone.
    if (is_clamp || text_ == u"min" || text_ == u"max") {
        const char16_t* start = at_;
        const tool::wchars name = text_;
        const bool is_closed = scan_raw_arguments(true);
        // "clamp(10px, 5vw, 40px)" has no arithmetic, so the cursor returns behind the "(" and the
        // bounds are read as tokens. "clamp(10px, 5vw + 1px, 40px)" goes out whole. A minus counts
        // with spaces around it, since otherwise it may be a sign or a part of a name.
        const bool is_plain =
            is_clamp && text_.view().find_first_of(u"+*/(") == text_.view().npos && text_.index_of(u" - ") < 0;
        if (is_plain) return at_ = start, text_ = name, int(css_token::function);
        text_ = text_from(token_start_);
        return is_closed ? int(css_token::calc) : int(css_token::error);
    }
    for (const auto& call : raw_calls) {
        if (!text_.equals_ignore_case(call.name)) continue;
        // The text of an attribute may leave it open.
        bool is_closed = scan_raw_arguments(call.nested) || (call.token == css_token::calc && at_ >= end_);
        text_ = text_.trim();
        // A path loses its quotes; the other calls keep theirs.
        const bool is_quoted = text_.length() > 1 && (text_[0] == '"' || text_[0] == '\'') && text_.back() == text_[0];
        if (is_quoted && call.token == css_token::path) text_ = text_.sub(1, int(text_.length()) - 2);
        return is_closed ? call.token : int(css_token::error);
    }
    return css_token::function;
}

// ---- The three scanners

int css_lexer::scan_match(char16_t first) {
    // Without a "=" behind it the character stands for itself, as "*" and "~" do in selectors.
    ++at_;
    if (current() != '=') return first;
    ++at_;
    switch (first) {
        case '$': return css_token::suffix_match;
        case '%': return css_token::percent_match;
        case '*': return css_token::substring_match;
        case '=': return css_token::equals_match;
        case '^': return css_token::prefix_match;
        case '|': return css_token::dash_match;
        default: return css_token::includes_match;
    }
}

int css_lexer::next_selector_token(bool skip) {
    for (;;) {
        if (skip) skip_spaces();
        // Set again in each round, so that the token doesn't begin at a comment that was passed.
        token_start_ = at_;
        if (skip_comment()) continue;
        // Old pages hide their style text from old browsers.
        tool::wchars rest(at_, size_t(end_ - at_));
        if (rest.starts_with(u"<!--"))
            at_ += 4;
        else if (rest.starts_with(u"-->"))
            at_ += 3;
        else
            break;
    }
    if (at_ >= end_) return css_token::end;
    char16_t c = *at_;
    switch (c) {
        case '"':
        case '\'': return scan_string() ? css_token::string : css_token::error;
        case '#':
        case '.':
            ++at_;
            scan_name(name_form::rest);
            return c == '#' ? css_token::id_name : css_token::class_name;
        case '$':
        case '%':
        case '*':
        case '=':
        case '^':
        case '|':
        case '~': return scan_match(c);
        case '(':
        case ')':
        case '+':
        case ',':
        case '>':
        case '[':
        case ']':
        case '{':
        case '}':
        case '<':
        case '/':
        case ';': ++at_; return c;
        case ':': {
            ++at_;
            bool is_element = current() == ':';
            at_ += is_element;
            if (!scan_name(name_form::plain)) return fail();
            return is_element ? css_token::pseudo_element : css_token::pseudo_class;
        }
        case '@': ++at_; return scan_name(name_form::plain) ? int(css_token::at_name) : int('@');
    }
    // Reached just when the caller asked for white space, since it has been skipped otherwise.
    if (is(c, space)) {
        skip_spaces();
        return css_token::white_space;
    }
    // Stops at the last digit and looks for no unit: "2n" gives the integer "2" and the identifier
    // "n".
    if (is(c, digit)) {
        while (is(current(), digit)) ++at_;
        text_ = text_from(token_start_);
        return css_token::integer;
    }
    return scan_name(name_form::plain) ? css_token::identifier : fail();
}

int css_lexer::next_declaration_token() {
    skip_spaces_and_comments();
    token_start_ = at_;
    if (at_ >= end_) return css_token::end;
    switch (char16_t c = *at_) {
        case '(':
        case ')':
        case ',':
        case ':':
        case ';':
        case '{':
        case '}':
        case '/': ++at_; return c;
        case '@': ++at_; return scan_name(name_form::property) ? int(css_token::at_name) : int('@');
    }
    if (!scan_name(name_form::property)) return fail();
    // "--gap", "var(--gap)" and "var(gap)" all come out as a variable with the text "gap".
    if (text_.starts_with(u"--")) {
        text_ = text_.skip(2);
        return css_token::variable;
    }
    bool is_variable = text_ == u"var";
    if (current() != '(' || (!is_variable && text_ != u"attr")) return css_token::identifier;
    ++at_;
    // No space may stand inside these parentheses; one there makes an error token.
    if (!scan_name(name_form::property) || current() != ')') return fail();
    ++at_;
    if (is_variable && text_.starts_with(u"--")) text_ = text_.skip(2);
    return is_variable ? css_token::variable : css_token::attribute;
}

int css_lexer::next_value_token() {
    skip_spaces_and_comments();
    token_start_ = at_;
    if (at_ >= end_) return css_token::end;
    char16_t c = *at_;
    switch (c) {
        case ')':
        case ',':
        case '/':
        case ';':
        case '[':
        case ']':
        case '{':
        case '}': ++at_; return c;
        case '.':
        case '+':
        case '*': return scan_number();
        case '"':
        case '\'': return scan_string() ? css_token::string : css_token::error;
        // White space and comments may stand between the mark and the word.
        case '!':
            ++at_;
            skip_spaces_and_comments();
            return scan_name(name_form::plain) && text_.equals_ignore_case(u"important") ? css_token::important
                                                                                         : fail();
        // The length includes the "#", so three to eight digits pass.
        case '#':
            do ++at_;
            while (is(current(), hexadecimal));
            text_ = text_from(token_start_);
            return text_.length() >= 4 && text_.length() <= 9 ? css_token::hash : css_token::error;
        case '@': ++at_; return scan_name(name_form::plain) ? int(css_token::at_name) : int('@');
        case '~':
            ++at_;
            text_ = text_from(token_start_);
            return css_token::identifier;
        case '-':
            // "-5px" and "-.5em" are numbers; "-webkit-box" and "--gap" are names.
            if (ahead(1) != '-' && !is(ahead(1), letter)) return scan_number();
            break;
    }
    if (is(c, digit)) return scan_number();
    if (!scan_name(name_form::value)) return fail();
    // The parenthesis must follow directly. Behind a space it isn't part of a call, and by itself
    // it begins no token here.
    return current() == '(' ? scan_call() : css_token::identifier;
}

// ---- Passing what wasn't understood

// A string, an address, a comment, a name or a character. A quote that is never closed is just a character, so that it
// doesn't cost the rest of the sheet.
void css_lexer::pass_one() {
    // Needs a character at the cursor and moves by at least one, which lets the loops below end.
    // Names are passed whole, so that the end of "myurl(" isn't taken for an address.
    if (skip_comment()) return;
    const char16_t* start = at_;
    char16_t c = *at_;
    bool passed = true;
    if (c == '"' || c == '\'')
        passed = scan_string();
    else if (!is(c, letter))
        at_ += c == '\\' && end_ - at_ > 1 ? 2 : 1;
    else if (scan_name(name_form::plain) && text_ == u"url" && current() == '(')
        passed = scan_call() == css_token::url;
    if (!passed) at_ = start + 1;
}

bool css_lexer::read_until(char16_t delimiter, tool::wchars& out) {
    const char16_t* start = at_;
    for (; at_ < end_; pass_one()) {
        char16_t c = *at_;
        // Comes before the test for the end of the statement, so "{" or ";" may itself be the
        // delimiter. What is returned is the source as written, with its escapes.
        if (c == delimiter) {
            out = text_from(start);
            ++at_;
            return true;
        }
        if (c == ';' || c == '{' || c == '}') break;
    }
    at_ = start;
    return false;
}

// Without a closing parenthesis, out may still hold the rest of the text, so the result has to be
// looked at first.
bool css_lexer::read_inside(tool::wchars& out) {
    const bool is_closed = scan_raw_arguments(true);
    out = text_;
    return is_closed;
}

// A semicolon between parentheses ends nothing. A brace does, in case that nothing closes them.
void css_lexer::skip_statement() {
    for (int depth = 0, parentheses = 0; at_ < end_;) {
        char16_t c = *at_;
        // The reader of the surrounding block still needs to see this brace.
        if (c == '}' && !depth) return;
        pass_one();
        depth += (c == '{') - (c == '}');
        // In "a: f(1;2);" the first semicolon finds one open parenthesis and is passed, the second
        // finds none and ends the statement. A stray ")" doesn't take the count below zero, where
        // a later "(" would go unnoticed.
        if (!depth) parentheses = std::max(0, parentheses + (c == '(' || c == '[') - (c == ')' || c == ']'));
        if (!depth && ((c == ';' && !parentheses) || c == '}')) return;
    }
}

void css_lexer::skip_block() {
    // Starts at one for the block the cursor is already in. The character is taken before
    // pass_one(), so a string counts as its quote and braces inside it change nothing. An unclosed
    // block ends with the text.
    for (int depth = 1; at_ < end_ && depth;) {
        char16_t c = *at_;
        pass_one();
        depth += (c == '{') - (c == '}');
    }
}

}  // namespace html
