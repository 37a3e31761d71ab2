// Letters that never end: one with thousands of marks, or thousands of signs that are joined to one. Finding their
// glyphs takes time that grows with the square.
#pragma once

#include <string>
#include <string_view>

namespace html {

// Sees the pieces of a text in their order.
class endless_letters {
public:
    // The same text; what such a letter has too much of is replaced by signs that show nothing, unit by unit.
    std::u16string_view cut(std::u16string_view);

private:
    char32_t before_ = 0;
    int length_ = 0;       // of the letter so far
    std::u16string text_;  // when it had to be changed
};

}  // namespace html
