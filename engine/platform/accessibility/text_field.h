// A text with a caret, or a value that reads as one, as assistive programs read it. Places count characters.
#pragma once

#include "platform/accessibility/page_objects.h"
#include "view/accessibility/readable_text.h"

namespace html {
class selection_model;
}

namespace atk {

// A field, or a paragraph of a rich text.
class text_field {
public:
    using range = html::accessibility::readable_text::range;

    static bool is_one(const page_object::place&);
    static bool has_caret(const page_object::place&);  // others are read, or have parts of their own
    static bool has_lines(const page_object::place&);
    static bool can_be_written(const page_object::place&);  // not passwords: nobody else writes or reads them
    static std::string to_utf8(std::u32string_view);

    explicit text_field(const page_object::place&);

    // The character, word, sentence or line around a place; lines are those that people see.
    range part_at(size_t offset, AtkTextGranularity) const;
    std::string part(range r) const { return to_utf8(std::u32string_view(text).substr(r.start, r.end - r.start)); }
    html::accessibility::readable_text shown() const { return {*at_.view, *holder_}; }
    bool select(size_t start, size_t end) const;

    std::u32string text;
    size_t caret = 0;
    range selection{};

private:
    const page_object::place at_;
    tool::handle<html::element> holder_;  // of its text: a field may have a part for that
};

}  // namespace atk
