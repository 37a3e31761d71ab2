// The parts of an element's markup, for those who write it in pieces.
#pragma once

#include "dom/markup.h"

namespace html {

class ustring_stream final : public ostream {
public:
    void write(tool::wchars text) override { characters.push_range(text); }
    void write_ascii(std::string_view text) override {
        for (char c : text) characters.push(static_cast<unsigned char>(c));
    }
    tool::array<char16_t> characters;
};

// A line end right behind the start tag is none of the text.
bool begins_on_next_line(int tag);
// Raw text in which &amp; is one character, as in what people type into a form.
bool has_references(int tag);
bool is_implied(const element&);  // it has no tags: readers make it anew
void write_start_tag(ostream&, const element&);
void write_end_tag(ostream&, const element&);  // nothing for elements that never have a content

}  // namespace html
