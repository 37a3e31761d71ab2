// The glyphs of words, by font. One for each thread.
#pragma once

#include "foundation/large_pages.h"
#include "layout/text/word_shaping.h"

#include <array>
#include <deque>
#include <memory_resource>
#include <string_view>
#include <vector>

namespace html {

class known_words {
public:
    struct word {
        std::u16string_view text;
        const word_glyph* glyphs;
        unsigned glyph_count;
        int font;
        float width;
        bool is_complete;  // the font has a glyph for every character
    };

    // A number for the font, which stays the same until the words are forgotten.
    int number_of(const SkFont&, const font_features&);
    const SkFont& font(int number) const { return fonts_[size_t(number)].font(); }
    const word& find(int font, std::u16string_view text);
    // Of a space with the letters beside it, "r V", since some pairs stand closer; below 0 where the font has none.
    float space_width(int font, std::u16string_view with_neighbours);

    bool has_many() const;
    void forget();  // font numbers too

private:
    struct place {
        uint32_t hash = 0;
        const word* known = nullptr;
    };

    void grow();
    void add(int font, std::u16string_view text);

    std::vector<word_shaper> fonts_;
    std::vector<place> table_;  // open addressing; its size is a power of two
    std::deque<word> words_;
    std::pmr::monotonic_buffer_resource memory_{60'000, &tool::rooms_in_large_pages()};  // of their letters and glyphs
    size_t glyph_count_ = 0;
    tool::array<word_glyph> shaped_;
    struct known_space {
        uint64_t key = 0;
        float width = 0;
    };
    std::array<known_space, 1024> spaces_{};  // those asked for last
};

}  // namespace html
