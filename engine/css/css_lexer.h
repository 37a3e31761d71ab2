// Cuts style text into tokens. The same characters mean different things in a selector, before a colon and in a value,
// so there is a scanner for each.
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"

namespace html {

// A single character is a token with its own code.
namespace css_token {
enum : int {
    end = 0,
    error = -1,  // a character that begins no token here; it has been passed
    white_space = 32,
    identifier = 256,
    id_name,
    pseudo_class,
    pseudo_element,
    class_name,
    at_name,
    string,
    integer,
    length,
    number,
    duration,
    angle,
    resolution,
    includes_match,   // ~=
    percent_match,    // %=
    dash_match,       // |=
    prefix_match,     // ^=
    suffix_match,     // $=
    substring_match,  // *=
    equals_match,     // ==
    url,
    path,
    icon,
    calc,
    function,  // the cursor stands behind its "("
    hash,
    selector,
    library,
    important,
    variable,   // --name or var(name), where a declaration begins
    attribute,  // attr(name), likewise
};
}

// Reads a text that the caller keeps. It reports nothing: who reads an error token knows what was expected.
class css_lexer {
public:
    css_lexer(tool::wchars text, tool::string source, int first_line = 1);

    int next_selector_token(bool skip_spaces = true);
    int next_declaration_token();
    int next_value_token();
    // Of the last token, without its marks and with its escapes resolved. Both are valid until the next token is read.
    tool::wchars token_text() const { return text_; }
    tool::chars token_utf8();
    // The last token is read again.
    void push_back() { at_ = token_start_; }
    // The name of an attribute in a selector, where "@" is a letter.
    bool scan_attribute_name();
    bool is_before_parenthesis() const { return current() == '('; }
    // The next character that isn't white space or a comment; it stays to be read. 0 at the end.
    char16_t peek();

    // From here up to a character, which is passed. False, with nothing read, when the statement ends before it.
    // Here and in the next two, strings, comments and addresses may hold what they like.
    bool read_until(char16_t delimiter, tool::wchars& out);
    // From behind a parenthesis up to the one that closes it, which is passed. False when none does.
    bool read_inside(tool::wchars& out);
    // Behind the ";" or the block that ends a statement or declaration; at a "}" that closes the block around it, it
    // stops.
    void skip_statement();
    // Behind the "}" of the block that the cursor is in.
    void skip_block();

    // Where the last token began: for messages, and to begin again from there.
    const char16_t* token_start() const { return token_start_; }
    void go_back_to(const char16_t* place) { at_ = token_start_ = place; }
    tool::wchars text_from(const char16_t* start) const { return {start, size_t(at_ - start)}; }
    tool::wchars rest() const { return {at_, size_t(end_ - at_)}; }
    int line() const;

    const tool::string source;

private:
    enum class name_form { plain, property, value, attribute, rest };

    char16_t ahead(int n) const { return end_ - at_ > n ? at_[n] : 0; }
    char16_t current() const { return ahead(0); }
    void skip_spaces();
    bool skip_comment();
    void skip_spaces_and_comments();
    bool scan_escape();
    bool scan_name(name_form);
    bool scan_string();
    int scan_number();
    int scan_call();
    bool scan_raw_arguments(bool nested);
    int scan_match(char16_t first);
    int fail();
    void pass_one();

    const char16_t* at_;
    const char16_t* const end_;
    const char16_t* token_start_;
    tool::wchars text_;  // a part of the source, or of what follows
    tool::array<char16_t> unescaped_;
    tool::array<tool::byte> utf8_;
    // Lines are counted when somebody asks.
    mutable const char16_t* counted_to_;
    mutable int line_;
};

}  // namespace html
