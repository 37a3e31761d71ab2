// Cuts markup into tags, attributes, texts and the rest. It rejects nothing: what makes no sense is an error token,
// or text.
#pragma once

#include "dom/markup_stream.h"

namespace html {

enum class markup_token {
    error = -1,
    end = 0,
    start_tag = 1,  // its attributes follow, then tag_end or empty_tag_end
    end_tag = 2,
    tag_end = 3,
    empty_tag_end = 4,
    attribute = 5,
    text = 6,
    comment = 7,
    cdata = 8,  // also the content of a raw-text element
    instruction = 9,
    doctype = 12,
    entity = 13
};

// Whether readers take all of it for the name, and nothing else. Scripts can give any.
bool is_tag_name(tool::wchars);
bool is_attribute_name(tool::wchars);
// Where an editor marked the ends of the selection. Readers pass them by, also within names and end tags.
constexpr bool is_selection_mark(char16_t c) { return (c | 1) == 0x87; }

class markup_tokenizer {
public:
    // The document knows entities of its own, and learns those that the markup declares.
    explicit markup_tokenizer(istream& in, document* entities = nullptr) : in_(in), entities_(entities) {}

    markup_token next();
    // Everything up to the element's end tag, which is consumed; for use behind its start tag. Without a name, all.
    markup_token read_raw_text(tool::chars tag_name, bool has_references = false);

    tool::wchars text() const { return text_; }  // of the last token; an attribute's value, too
    tool::array<char16_t> take_text() { return std::move(text_); }
    tool::chars tag_name() const { return tag_name_; }
    tool::chars attribute_name() const { return attribute_name_; }

    // Where an editor marked the ends of the selection, with U+0086 and U+0087: an offset in the last text, or −1
    // for a mark that was met elsewhere. It stands until somebody clears it.
    struct selection_mark {
        bool is_set = false;
        int offset = -1;
    };
    selection_mark selection_start, selection_end;

private:
    char16_t peek();
    bool take_if(char16_t);
    void skip_space();
    void take_mark(int offset);
    template <class Stop>
    void copy_until(Stop&&);
    template <class Belongs>
    void read_name(tool::array<char>& to, Belongs&&);

    markup_token read_text();
    markup_token read_tag();
    markup_token read_end_tag();
    markup_token read_declaration();
    markup_token read_comment();
    markup_token read_doctype();
    markup_token read_entity();
    markup_token read_past(std::u16string_view end, markup_token, int from = 0);
    markup_token read_attribute();
    markup_token read_shorthand(std::string_view attribute);
    markup_token read_parenthesized();
    void read_quoted(char16_t quote);
    void read_unquoted(std::u16string_view ends);
    void read_reference();
    size_t resolve_without_semicolon(tool::wchars name);
    bool resolve(tool::wchars name);

    enum class place { text, tag, attributes, empty_tag_end, output_name };

    istream& in_;
    document* entities_;
    place place_ = place::text;
    bool in_doctype_ = false;       // between its brackets, where entities are declared
    int expansion_left_ = 4 << 20;  // units that declared entities may still bring: they may name each other
    tool::array<char16_t> text_;
    tool::array<char> tag_name_, attribute_name_;
};

}  // namespace html
