// Markup becomes a tree, and a tree becomes markup.
#pragma once

#include "dom/document.h"

namespace html {

struct markup_source {
    tool::string url;
    tool::string encoding;  // as the server names it; empty means UTF-8, or what the markup itself says
    int line = 1;
    bool is_of_page = false;  // not given as a text by somebody: it may bring scripts
};

// Where an editor has marked the selection in a text, with U+0086 before it and U+0087 behind it.
struct marked_selection {
    bookmark start, end;
};

// Reads markup into the target, a document or an element; never fails. With a view, what the markup names is loaded.
void parse_markup(element& target, tool::bytes, const markup_source&, view* = nullptr, marked_selection* = nullptr);
// Whether the markup is an SVG page, which needs a document of its own kind.
bool is_svg_markup(tool::bytes, const markup_source&);
// The declaration that the page's markup began with, and a line end. Browsers show pages without one in another way.
tool::ustring doctype_of(const document&);

enum class markup_place { content = 0, first = 1, last = 2, replacement = 3, before = 4, after = 5 };
// Reads markup into an element's content, or around the element. Answers an element that was made, if any.
tool::handle<element> insert_markup(element&, markup_place, tool::bytes, const markup_source&, view&);

// What an editor holds, to be saved as a page.
struct draft {
    const int own_text;  // the number of the text that it began as, if that is no text of others
    tool::ustring markup;
    bool quotes_others = false;  // or has a sheet, an element or an attribute of theirs
};

// Receives the text of nodes that write themselves.
class ostream {
public:
    virtual ~ostream() = default;
    virtual void write(tool::wchars) = 0;
    virtual void write_ascii(std::string_view) = 0;
    void write_escaped(tool::wchars);

    // Of a page that is saved, it tells who has written what (dom/writers.h).
    bool is_page_to_save = false;
    bool is_edited_text = false;  // what is written now
    draft* saved_draft = nullptr;
};

tool::ustring outer_markup(const node&);
tool::ustring inner_markup(const element&);
// What brings no scripts to the page now brings none to the one that is read from this.
tool::ustring markup_to_save(const document&);
draft draft_to_save(const element& editor, int own_text);
// A node a line, for people and tests: elements with their attributes sorted, texts in quotes.
tool::string dump_tree(const node&);

}  // namespace html
