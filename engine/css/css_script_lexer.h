// The tokens of conditions and of calc().
#pragma once

#include "foundation/value.h"

namespace html {

// Ends the compilation of a text.
struct css_script_error {
    tool::string message;
};

// Single characters are tokens with their own code.
namespace script_token {
enum : int {
    end = 0,
    number = 256,
    length,
    duration,
    string,
    constant,  // @name
    name,
    true_,
    false_,
    null,
    self,
    cancel,
    return_,
    like,
    arrow,  // ->
    less_equal,
    greater_equal,
    equal,
    not_equal,
    function,  // @(
    and_,
    or_,
    double_colon,
    range  // ..
};
}

class css_script_lexer {
public:
    css_script_lexer(tool::wchars text, int line) : rest_(text), line_(line) { next(); }

    void next();
    // The token that was read last.
    int token() const { return token_; }
    tool::wchars text() const { return text_; }
    const tool::value& literal() const { return literal_; }  // of numbers, lengths, durations and strings
    int line() const { return line_; }

    bool is_before_parenthesis() const { return rest_.starts_with(u"("); }
    bool is_call() const { return token_ == script_token::name && is_before_parenthesis(); }
    // From a call's name: what stands in its parentheses, up to the one that matches. They are passed.
    tool::wchars take_raw_arguments();
    static tool::value unescape(tool::wchars);

private:
    char16_t ahead(size_t i) const { return i < rest_.length() ? rest_[i] : 0; }
    size_t end_of_name(size_t from) const;
    int take(size_t count, int token);
    int scan();
    int scan_number();
    int scan_name();
    int scan_string();
    int scan_character();

    tool::wchars rest_;
    int line_;
    int token_ = script_token::end;
    tool::wchars text_;
    tool::value literal_;
};

}  // namespace html
