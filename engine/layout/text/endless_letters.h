// Letters that never end: one with thousands of marks, or thousands of signs that are joined to one. Finding their
// glyphs takes time that grows with the square. And lines that run to the left and to the right by turns, without end:
// each turn takes as much memory as a dozen letters.
#pragma once

#include <string>
#include <string_view>

namespace html {

// Sees the pieces of a text in their order.
class endless_letters {
public:
    // The same text; what such a letter has too much of is replaced by signs that show nothing, unit by unit.
    std::u16string_view cut(std::u16string_view);
    // From here on, nothing is worth being seen.
    void end() { turns_ = most_turns; }

private:
    static constexpr int most_turns = 50'000;
    void follow_direction(char32_t);

    char32_t before_ = 0;
    int length_ = 0;  // of the letter so far
    int turns_ = 0;
    bool runs_left_ = false;  // as Hebrew and Arabic do
    std::u16string text_;     // when it had to be changed
};

}  // namespace html
