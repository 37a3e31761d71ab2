// A field that people write in, as assistive programs read it. Places count characters.
#pragma once

#include "platform/accessibility/page_objects.h"

namespace atk {

class text_field {
public:
    static bool is_one(const page_object::place&);
    static bool has_caret(const page_object::place&);  // others are read, and have parts of their own
    static bool has_lines(const page_object::place&);
    static bool can_be_written(const page_object::place&);  // not passwords: nobody else writes or reads them
    static std::string to_utf8(std::u32string_view);

    explicit text_field(const page_object::place&);

    // The character, word, sentence or line around a place.
    struct range {
        size_t start, end;
    };
    range part_at(size_t offset, AtkTextGranularity) const;
    std::string part(range r) const { return to_utf8(std::u32string_view(text).substr(r.start, r.end - r.start)); }

    std::u32string text;
    size_t caret = 0;
    range selection{};
};

}  // namespace atk
