/*
 * Splits characters pulled from a callback into tokens, with one character of lookahead and no way
 * back. next_token() skips white space and chooses a reader by the first character; the readers
 * gather what belongs to the token in text_, which the next call empties. In ahead_ a 0 means that
 * nothing has been read ahead, so at its end the source is asked again by every peek and has to go
 * on giving 0.
 */
#include "foundation/source_tokenizer.h"

namespace tool {

namespace {

constexpr std::u16string_view operator_characters = u"%&*+-./:;=?[]^{}";

bool is_operator(char16_t c) { return c && operator_characters.find(c) != operator_characters.npos; }
bool is_letter(char16_t c) {
    return c != source_tokenizer::island_end && uchar::is_letter_or_digit(c) && !uchar::is_digit(c);
}
bool is_hex_digit(char16_t c) { return uchar::is_digit(c) || ((c | 0x20) >= 'a' && (c | 0x20) <= 'f'); }

}  // namespace

template <class Belongs>
void source_tokenizer::collect(Belongs&& belongs) {
    while (belongs(peek())) text_.push(take());
}

int source_tokenizer::next_token() {
    text_.clear();
    while (uchar::is_space(peek())) take();
    if (!peek()) return end;
    // The first character has been read ahead by now, hence -1. The end of the source returned
    // above, without callbacks.
    if (on_start) on_start(-1);
    int token = read_token();
    if (on_end) on_end(ahead_ ? -1 : 0);
    return token;
}

int source_tokenizer::read_token() {
    char16_t c = peek();
    if (uchar::is_digit(c)) return read_number();
    if (is_letter(c) || c == '$' || c == '@' || c == '_' || c == '#') return read_name();
    take();
    switch (c) {
        case '"':
        case '\'': return read_text(c);
        case '(': return open_parenthesis;
        case ')': return close_parenthesis;
        case island_end: return end_of_island;
        default: break;
    }
    if (!is_operator(c)) return c;
    if (c == '/' && (peek() == '/' || peek() == '*')) {
        skip_comment(take());
        return comment;
    }
    text_.push(c);
    collect(is_operator);
    return operators;
}

void source_tokenizer::skip_comment(char16_t kind) {
    for (char16_t before = 0; peek() && peek() != island_end;) {
        char16_t c = take();
        if (kind == '/' ? c == '\n' : before == '*' && c == '/') return;
        before = c;
    }
}

int source_tokenizer::read_number() {
    text_.push(take());
    if (text_[0] == '0' && (peek() | 0x20) == 'x') {
        text_.push(take());
        collect(is_hex_digit);
        return number;
    }
    collect(uchar::is_digit);
    if (peek() == '.') {
        text_.push(take());
        collect(uchar::is_digit);
    }
    if ((peek() | 0x20) == 'e') {
        text_.push(take());
        if (peek() == '+' || peek() == '-') text_.push(take());
        collect(uchar::is_digit);
    }
    // In "2em" the "e" was taken for an exponent, so this is 2; the "m" makes it 3, which means a
    // unit. "2e3" has 3 here and gains nothing.
    int digits = text_.size();
    collect(is_letter);
    return text_.size() > digits ? number_with_unit : number;
}

int source_tokenizer::read_text(char16_t quote) {
    while (char16_t c = peek()) {
        // Not taken, so that the next token is end_of_island.
        if (c == island_end) return broken_text;
        take();
        if (c == quote) break;
        if (c == '\n') return broken_text;
        if (c == '\\') {
            c = take();
            constexpr std::u16string_view letters = u"bfnrt", meanings = u"\b\f\n\r\t";
            if (size_t i = letters.find(c); i != letters.npos) c = meanings[i];
            if (!c) break;
        }
        text_.push(c);
    }
    return text;
}

int source_tokenizer::read_name() {
    text_.push(take());
    // "#main-box" is one name even where "main-box" comes as name, operators, name.
    bool has_hyphens = names_have_hyphens_ || text_[0] == '#';
    collect([&](char16_t c) {
        return is_letter(c) || uchar::is_digit(c) || c == '_' || c == '$' || (c == '-' && has_hyphens);
    });
    return name;
}

}  // namespace tool
