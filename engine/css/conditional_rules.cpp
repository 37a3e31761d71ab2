// @media, whose rules come and go with the media; @if and @supports, which are decided while the sheet is read.
#include "css/media_condition.h"
#include "css/sheet_parser.h"
#include "dom/document.h"
#include "foundation/scope.h"
#include "style/evaluation_context.h"

namespace html {

// With no enclosing condition this is true even without an owner; once there is a condition, a
// missing owner makes it false.
bool sheet_parser::holds() const { return !condition_ || (owner_ && condition_->evaluate(*owner_)); }

// Sheets repeat a few conditions many times. Constants may change from one to the next.
tool::handle<media_query> sheet_parser::make_condition(tool::wchars text, int line) {
    text = text.trim();
    // The text alone is the key, so what lies outside it must be the same for everybody who
    // shares: no "@" that a constant could fill differently, and no enclosing condition but the
    // one the source came with. Inside another @media the condition is made anew.
    bool may_share = !text.contains(u'@') && condition_ == source_.condition;
    if (may_share) {
        if (const auto* known = conditions_.find(text)) return *known;
    }
    tool::handle<media_query> made = new media_condition(text, condition_, bag_, source_.url, line);
    if (may_share) conditions_.push(text, made);
    return made;
}

// The block is read whether or not the condition holds at the moment; condition_ stands for it
// while read_block() runs.
void sheet_parser::read_media() {
    int line = lexer_.line();
    tool::wchars text;
    if (!lexer_.read_until('{', text))
        return skip(statement_, debug_severity::ignored, "invalid @media declaration at (%s(%d))\n");
    tool::auto_state inside(condition_, make_condition(text, line));
    read_block();
}

// The verdict is taken once. Without an owner it is false, so the block behind @else is the one
// that is read.
void sheet_parser::read_if() {
    int line = lexer_.line();
    tool::wchars text;
    if (!lexer_.read_until('{', text))
        return skip(statement_, debug_severity::ignored, "invalid @if declaration at (%s(%d))\n");
    media_condition condition(text, condition_, bag_, source_.url, line, "error parsing if expression at (%s(%d))\n");
    bool is_true = owner_ && condition.evaluate(*owner_);
    // Both branches start behind the "{", where read_until() leaves the cursor.
    auto read_if = [this](bool wanted) {
        if (wanted)
            read_block();
        else
            lexer_.skip_block();
    };
    read_if(is_true);

    // A token that isn't @else belongs to the next statement and is given back.
    if (lexer_.next_selector_token() != css_token::at_name || lexer_.token_text() != u"else") return lexer_.push_back();
    const char16_t* start = lexer_.token_start();
    if (!lexer_.read_until('{', text))
        return skip(start, debug_severity::ignored, "invalid @else declaration at (%s(%d))\n");
    // Uses the verdict from before the first block, so constants set in there can't let both
    // blocks in, or neither.
    read_if(!is_true);
}

// ---- @supports

void sheet_parser::read_supports() {
    const char16_t* start = statement_;
    const char* error = nullptr;
    bool is_true = read_support_terms(error);
    // After an error no further token is taken, and the first message stays.
    if (!error && lexer_.next_declaration_token() != '{') error = "expecting '{'";
    if (error)
        skip(start, debug_severity::ignored, "@supports: %s at (%s(%d))\n", error);
    else if (is_true)
        read_block();
    else
        lexer_.skip_block();
}

// The whole text has to be used up: "(color: red) x" is false, because peek() still finds the "x".
bool sheet_parser::read_supports_condition() {
    const char* error = nullptr;
    return read_support_terms(error) && !error && !lexer_.peek();
}

bool supports_condition(document& page, tool::wchars text) {
    return sheet_parser(page.styles(), &page, {}, text).read_supports_condition();
}

// One test that "not" turns, or several that are joined by "and", or by "or". All of them are read, so that the block
// is found.
bool sheet_parser::read_support_terms(const char*& error) {
    // Right before a parenthesis, the word is the name of a test.
    auto take_word = [this](std::u16string_view word) {
        // "not (a: b)" begins with the word. "not(a: b)" is left to read_support_test(), which
        // takes it for a call that isn't selector() and answers false.
        const bool is_it = lexer_.next_declaration_token() == css_token::identifier &&
                           lexer_.token_text().equals_ignore_case(word) && !lexer_.is_before_parenthesis();
        if (!is_it) lexer_.push_back();
        return is_it;
    };
    // The error is looked at after the test, since turning the false of an unreadable test would
    // make it true.
    if (take_word(u"not")) return !read_support_test(error) && !error;
    bool holds = read_support_test(error);
    const bool are_all_wanted = take_word(u"and");
    if (!are_all_wanted && !take_word(u"or")) return holds && !error;
    // The first joining word binds the loop: "(a: b) and (c: d) or (e: f)" stops before "or", and
    // the caller, who expects "{", reports it.
    do {
        // Kept in a variable, because behind && or || the call would be left out once the result
        // is settled.
        const bool next = read_support_test(error);
        holds = are_all_wanted ? holds && next : holds || next;
    } while (!error && take_word(are_all_wanted ? u"and" : u"or"));
    return holds && !error;
}

// (name: value), tests in parentheses, or selector(…). What nobody understands isn't supported.
bool sheet_parser::read_support_test(const char*& error) {
    // Nested parentheses recurse through read_support_terms(), so the depth of the text has to be
    // bounded.
    constexpr int deepest = 32;
    int token = lexer_.next_declaration_token();
    const bool is_call = token == css_token::identifier,
               asks_for_selector = is_call && lexer_.token_text() == u"selector";
    if (is_call) token = lexer_.next_declaration_token();
    if (token != '(') return error = "expecting (", false;
    if (is_call) {
        tool::wchars text;
        const bool is_closed = lexer_.read_inside(text);
        return is_closed && asks_for_selector && !parse_selector_list(text).is_empty();
    }
    bool is_true = false;
    token = lexer_.next_declaration_token();
    // Recovery below starts again from here, the first token behind the "(".
    const char16_t* start = lexer_.token_start();
    if (token == '(' || (token == css_token::identifier && lexer_.token_text().equals_ignore_case(u"not"))) {
        lexer_.push_back();
        if (depth_ >= deepest) return error = "bad paren expression", false;
        ++depth_;
        is_true = read_support_terms(error);
        --depth_;
    } else if (token == css_token::identifier || token == css_token::variable) {
        // Has to come before the colon is read, which replaces the token text.
        int property = css_property::find_id(lexer_.token_utf8());
        // The order of the operands is the order of reading. A variable needs no more than a value
        // that can be read; a property must also accept it.
        is_true = lexer_.next_declaration_token() == ':' && values().read(value_reader::place::parentheses) &&
                  (token == css_token::variable || accepts(property));
    }
    // Something other than ")" means that the content wasn't understood. In "((a: b) and foo)" the
    // search for "(" behind "foo" has already eaten the last ")", so the cursor returns to the
    // start and read_inside() finds the matching one; the message is dropped and the test is
    // false.
    if (lexer_.next_declaration_token() == ')') return is_true && !error;
    error = nullptr;
    lexer_.go_back_to(start);
    tool::wchars rest;
    if (!lexer_.read_inside(rest)) error = "missing ')'";
    return false;
}

// Whether a style takes the value that was read last.
bool sheet_parser::accepts(int property) {
    // The value is applied to a style that is thrown away afterwards. It is taken from values(),
    // so this must follow the read directly.
    if (!owner_ || css_property::place_of(property) < 0) return false;
    style probe;
    element_context context(owner_->view(), owner_, *owner_, &probe);
    return probe.apply_property(context, property, values().items(), values().list_kind(), bag_);
}

}  // namespace html
