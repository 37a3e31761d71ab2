// Markup becomes a tree, and a tree becomes markup.
#pragma once

#include "dom/document.h"

namespace html {

struct markup_source {
    tool::string url;
    tool::string encoding;  // as the server names it; empty means UTF-8, or what the markup itself says
    int line = 1;
};

// Reads markup into the target, a document or an element; never fails.
void parse_markup(element& target, tool::bytes, const markup_source&, view* = nullptr);

// Receives the text of nodes that write themselves.
class ostream {
public:
    virtual ~ostream() = default;
    virtual void write(tool::wchars) = 0;
    virtual void write_ascii(std::string_view) = 0;
    void write_escaped(tool::wchars);
};

tool::ustring outer_markup(const node&);
tool::ustring inner_markup(const element&);
// A node a line, for people and tests: elements with their attributes sorted, texts in quotes.
tool::string dump_tree(const node&);

}  // namespace html
