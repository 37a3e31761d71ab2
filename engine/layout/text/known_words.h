// The glyphs of words, by font. One for each thread.
#pragma once

#include "include/core/SkFont.h"
#include "include/core/SkPoint.h"
#include "modules/skshaper/include/SkShaper.h"

#include <array>
#include <memory>
#include <string_view>
#include <vector>

namespace html {

class known_words {
public:
    struct glyph {
        SkGlyphID id;
        uint16_t unit;  // of the word, where its character begins
        SkPoint at, offset;
    };
    struct word {
        size_t hash = 0;
        int font = 0;
        unsigned text_start = 0, first_glyph = 0;
        unsigned short length = 0, glyph_count = 0;
        float width = 0;
        bool is_complete = false;  // the font has a glyph for every character
    };

    // A number for the font, which stays the same until the words are forgotten.
    int number_of(const SkFont&);
    const SkFont& font(int number) const { return fonts_[size_t(number)]; }
    const word& find(int font, std::u16string_view text);
    // Of a space with the letters beside it, "r V", since some pairs stand closer; below 0 where the font has none.
    float space_width(int font, std::u16string_view with_neighbours);
    const glyph* glyphs_of(const word& w) const { return glyphs_.data() + w.first_glyph; }

    bool has_many() const;
    void forget();  // font numbers too

private:
    void grow();
    void add(word&, std::u16string_view text);
    float shape(const SkFont&, std::u16string_view text);  // appends the glyphs and answers the width

    std::vector<SkFont> fonts_;
    std::vector<word> table_;  // open addressing; its size is a power of two
    size_t count_ = 0;
    struct known_space {
        uint64_t key = 0;
        float width = 0;
    };
    std::array<known_space, 1024> spaces_{};  // those asked for last
    std::vector<glyph> glyphs_;
    std::vector<char16_t> texts_;
    std::unique_ptr<SkShaper> shaper_;
};

}  // namespace html
