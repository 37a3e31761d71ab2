// Tokens become values: those of declarations, variables and constants, and the arguments of functions.
#pragma once

#include "css/css_lexer.h"
#include "foundation/value.h"

namespace html {

class style_bag;

class value_reader {
public:
    // Addresses are resolved against the base, at-names are the bag's constants; the bag may be null.
    value_reader(css_lexer& lexer, tool::string base_url, const style_bag* constants)
        : lexer_(lexer), base_url_(std::move(base_url)), constants_(constants) {}
    void set_constants(const style_bag* constants) { constants_ = constants; }

    // Where a value stands decides what ends it, besides the end of its declaration, and what it may be.
    enum class place { declaration, variable, constant, argument, parentheses };

    // Reads up to the ";", "}", … that ends the value, which stays to be read. False when it makes no sense. With
    // in_groups, even a single value is a comma list.
    bool read(place, bool in_groups = false);

    // What was read, until the next call. With commas or slashes, each item is the list of one group.
    tool::slice<tool::value> items() const { return items_; }
    uint32_t list_kind() const { return list_kind_; }
    bool is_important() const { return is_important_; }
    // The single value, or the list.
    tool::value to_value() const;

    // One value from the next token, undefined when there is none.
    tool::value read_one();

private:
    tool::value read_item(int token);
    tool::value read_expression(tool::wchars text);
    tool::value read_word();
    tool::value meaning_of(tool::wchars word);
    tool::value read_call();
    tool::value read_argument(tool::value& name);
    tool::value read_bracketed_names();  // undefined where the bracket isn't closed
    bool is_end(int token, place);
    void close_group(uint32_t kind);
    void add_constant(const tool::value&);
    void split_at_slashes();

    css_lexer& lexer_;
    const tool::string base_url_;
    const style_bag* constants_;

    tool::array<tool::value> items_, group_;
    uint32_t list_kind_ = 0;
    bool is_important_ = false;
    int slashes_ = 0;
    int depth_ = 0;

    // The same few words make up most values.
    struct known_word {
        tool::ustring text;
        tool::value meaning;
    };
    tool::array<known_word> words_;
    tool::hash_index word_index_;
};

}  // namespace html
