// The glyphs of words, by font. One for each thread.
#pragma once

#include "foundation/large_pages.h"
#include "layout/text/word_shaping.h"

#include <array>
#include <cfloat>
#include <memory_resource>
#include <span>
#include <string_view>
#include <vector>

namespace html {

class known_words {
public:
    struct glyph {
        SkGlyphID id;
        uint16_t unit;  // of the word, where its character begins
        float x;        // from the start of the word
    };
    // Behind it lie the glyphs, where they are moved if any is, and the letters.
    struct word_shape {
        unsigned glyph_count;
        bool has_offsets;
        static size_t size_of(size_t glyph_count, bool has_offsets, size_t letter_count) {
            return sizeof(word_shape) + glyph_count * (sizeof(glyph) + has_offsets * sizeof(SkPoint)) +
                   letter_count * sizeof(char16_t);
        }
        const glyph* glyphs() const { return reinterpret_cast<const glyph*>(this + 1); }
        const SkPoint* offsets() const { return reinterpret_cast<const SkPoint*>(glyphs() + glyph_count); }
        const char16_t* letters() const {
            return reinterpret_cast<const char16_t*>(offsets() + (has_offsets ? glyph_count : 0));
        }
    };
    // Its place in the table says all that measuring asks: one look into memory is enough for most words.
    struct word {
        uint64_t first_letters = 0, last_letters = 0;  // four and four: a short word has no others
        const word_shape* shape = nullptr;             // null where there is no word
        float width = 0;
        uint32_t font : 20 = 0, length : 11 = 0;
        uint32_t is_complete : 1 = false;  // the font has a glyph for every character

        const glyph* glyphs() const { return shape->glyphs(); }
        unsigned glyph_count() const { return shape->glyph_count; }
        SkPoint offset_of(unsigned glyph) const { return shape->has_offsets ? shape->offsets()[glyph] : SkPoint(); }
    };
    static_assert(sizeof(word) == 32);

    known_words() = default;
    ~known_words() { return_rooms(); }

    // A number for the font, which stays the same until the words are forgotten.
    int number_of(const SkFont&, const font_features&);
    const SkFont& font(int number) const { return fonts_[size_t(number)].font(); }
    // A word has 2,000 letters at most. Who has questions for several asks them all before the first answer: the memory
    // of one arrives while another one is found.
    struct question {
        uint64_t first_letters, last_letters;
        std::u16string_view text;
        uint32_t font, hash;
    };
    question ask(int font, std::u16string_view text);
    const word& find(const question&);  // the answer lasts until the next one
    const word& find(int font, std::u16string_view text) { return find(ask(font, text)); }
    // Of a space with the letters beside it, as in "r V", since some pairs stand closer; 0 where there is no letter.
    // Below 0 where the font has no space.
    float space_width(int font, char16_t before, char16_t after);

    bool has_many() const;
    void forget();  // font numbers too

private:
    void grow();
    word shape(const question&);
    void* take_room(size_t);
    void return_rooms();

    std::vector<word_shaper> fonts_;
    // Open addressing; its size is a power of two.
    std::pmr::vector<word> table_{&tool::rooms_in_large_pages()};
    size_t word_count_ = 0;
    std::vector<std::span<char>> rooms_;  // of the words' shapes; they are filled from their ends
    size_t left_in_room_ = 0;
    size_t glyph_count_ = 0;
    tool::array<word_glyph> shaped_;
    // Those asked for last.
    static constexpr float unknown_width = -FLT_MAX;
    struct known_space {
        uint64_t key = 0;
        float width = unknown_width;
    };
    using spaces = std::array<known_space, 1024>;
    static known_space& find_space(spaces&, int font, char16_t before, char16_t after);
    float added_by_letter(int font, char16_t before, char16_t after);  // to a space beside it; the other is 0
    spaces spaces_{}, neighbours_{};
};

}  // namespace html
