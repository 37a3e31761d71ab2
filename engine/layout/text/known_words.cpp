#include "layout/text/known_words.h"

#include <algorithm>
#include <cstring>

namespace html {

namespace {

// Quick for texts of a few characters: four at once, and the last four, whatever of them was there before.
uint32_t hash_of(int font, std::u16string_view text) {
    constexpr uint64_t factor = 0x9E3779B97F4A7C15u;
    uint64_t hash = (uint64_t(font) << 32 | text.size()) * factor;
    auto add = [&](uint64_t part) { hash = (hash ^ part ^ hash >> 32) * factor; };
    auto four_from = [&](size_t at) {
        uint64_t four;
        std::memcpy(&four, text.data() + at, sizeof four);
        return four;
    };
    if (text.size() < 4) {
        uint64_t few = 0;
        for (char16_t c : text) few = few << 16 | c;
        add(few);
    } else {
        for (size_t i = 0; i + 4 < text.size(); i += 4) add(four_from(i));
        add(four_from(text.size() - 4));
    }
    return uint32_t(hash >> 32);
}

}  // namespace

int known_words::number_of(const SkFont& font, const font_features& features) {
    const word_shaper* relative = nullptr;
    for (const word_shaper& known : fonts_) {
        if (known.font() == font && known.features() == features) return int(&known - fonts_.data());
        if (known.font().getTypeface() == font.getTypeface()) relative = &known;
    }
    fonts_.emplace_back(font, features, relative);
    return int(fonts_.size()) - 1;
}

const known_words::word& known_words::find(int font, std::u16string_view text) {
    if (words_.size() * 2 >= table_.size()) grow();
    const uint32_t hash = hash_of(font, text);
    const size_t mask = table_.size() - 1;
    for (size_t i = hash & mask;; i = (i + 1) & mask) {
        place& p = table_[i];
        if (!p.known) {
            add(font, text);
            p = {hash, &words_.back()};
            return *p.known;
        }
        if (p.hash != hash) continue;
        const word& w = *p.known;
        if (w.font == font && w.text.size() == text.size() &&
            !std::memcmp(w.text.data(), text.data(), text.size() * sizeof(char16_t)))
            return w;
    }
}

float known_words::space_width(int font, std::u16string_view text) {
    uint64_t key = uint64_t(font + 1) << 48;
    std::memcpy(&key, text.data(), text.size() * sizeof(char16_t));
    known_space& s = spaces_[(key * 0x9E3779B97F4A7C15u) >> 54];
    if (s.key == key) return s.width;
    auto width_of = [&](std::u16string_view part) { return find(font, part).width; };
    const size_t at = text.find(u' ');
    const std::u16string_view before = text.substr(0, at), after = text.substr(at + 1);
    float width = width_of(u" ");
    // What each neighbour brings closer.
    const float natural = width;
    if (!before.empty()) width += width_of(text.substr(0, at + 1)) - width_of(before) - natural;
    if (!after.empty()) width += width_of(text.substr(at)) - width_of(after) - natural;
    s = {key, find(font, u" ").is_complete ? width : -1};
    return s.width;
}

void known_words::grow() {
    const std::vector<place> old = std::exchange(table_, std::vector<place>(std::max<size_t>(1024, table_.size() * 2)));
    const size_t mask = table_.size() - 1;
    for (const place& p : old) {
        if (!p.known) continue;
        size_t i = p.hash & mask;
        while (table_[i].known) i = (i + 1) & mask;
        table_[i] = p;
    }
}

void known_words::add(int font, std::u16string_view text) {
    shaped_.clear();
    const float width = fonts_[size_t(font)].shape(text, shaped_);
    // A line break needs no glyph.
    const bool is_complete =
        text == u"\n" || std::all_of(shaped_.begin(), shaped_.end(), [](const word_glyph& g) { return g.id != 0; });
    std::pmr::polymorphic_allocator<> memory(&memory_);
    auto* letters = memory.allocate_object<char16_t>(text.size());
    auto* glyphs = memory.allocate_object<word_glyph>(size_t(shaped_.size()));
    std::copy(text.begin(), text.end(), letters);
    std::copy(shaped_.begin(), shaped_.end(), glyphs);
    words_.push_back({{letters, text.size()}, glyphs, unsigned(shaped_.size()), font, width, is_complete});
    glyph_count_ += size_t(shaped_.size());
}

bool known_words::has_many() const {
    constexpr size_t most_glyphs = 1'000'000;
    return glyph_count_ > most_glyphs;
}

void known_words::forget() {
    fonts_.clear();
    table_.clear();
    words_.clear();
    memory_.release();
    glyph_count_ = 0;
    spaces_.fill({});
}

}  // namespace html
