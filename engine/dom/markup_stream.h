// The characters of a markup text: bytes in any encoding become UTF-16, block by block.
#pragma once

#include "dom/markup.h"

namespace html {

// The bytes given are borrowed. Line ends arrive as LF (a lone CR stays), and a NUL in the text as U+FFFD, so that
// 0 means nothing but the end.
class istream {
public:
    istream(tool::bytes, const markup_source&);
    ~istream();
    istream(const istream&) = delete;

    char16_t peek() { return is_ready() ? *at_ : 0; }
    char16_t next() { return is_ready() ? *at_++ : 0; }
    // The units that are decoded and not read yet; empty only at the end.
    tool::wchars buffered() { return is_ready() ? tool::wchars(at_, size_t(end_ - at_)) : tool::wchars(); }
    void skip(size_t units) { at_ += units; }

    // As the markup itself names it. It holds for the text after the declaration, unless a byte-order mark, the server
    // or an earlier declaration has settled the question.
    void set_charset(tool::chars name);

    // Goes on with another text, and returns when it is used up. One that is being read already, or one too many,
    // becomes a paragraph that says so.
    void push_include(const tool::string& url, tool::array<tool::byte> data);

    const tool::string& url() const;
    int line();
    size_t position() const;  // in units from the start of the present text

private:
    struct text;

    bool is_ready() { return at_ != end_ || refill(); }
    bool refill();
    void open(std::unique_ptr<text>);
    void count_lines();

    const char16_t *at_ = nullptr, *end_ = nullptr, *counted_ = nullptr;
    std::unique_ptr<text> text_;
    int includes_ = 0;
};

}  // namespace html
