#include "layout/text/known_words.h"

#include <algorithm>
#include <cstring>

namespace html {

namespace {

uint64_t four_letters(std::u16string_view text, size_t at) {
    uint64_t four;
    std::memcpy(&four, text.data() + at, sizeof four);
    return four;
}

// Without its glyphs.
known_words::word describe(int font, std::u16string_view text) {
    known_words::word w;
    if (text.size() < 4) {
        for (char16_t c : text) w.first_letters = w.first_letters << 16 | c;
    } else {
        w.first_letters = four_letters(text, 0);
        w.last_letters = four_letters(text, text.size() - 4);
    }
    w.font = uint32_t(font) & 0xFFFFF;
    w.length = uint32_t(text.size()) & 0x7FF;
    return w;
}

constexpr size_t short_word = 8;

uint32_t hash_of(const known_words::word& w, std::u16string_view text) {
    constexpr uint64_t factor = 0x9E3779B97F4A7C15u;
    uint64_t hash = (uint64_t(w.font) << 32 | text.size()) * factor;
    auto add = [&](uint64_t part) { hash = (hash ^ part ^ hash >> 32) * factor; };
    add(w.first_letters);
    add(w.last_letters);
    for (size_t i = 4; i + 4 < text.size(); i += 4) add(four_letters(text, i));
    return uint32_t(hash >> 32);
}

bool is_same(const known_words::word& known, const known_words::word& wanted, std::u16string_view text) {
    return known.first_letters == wanted.first_letters && known.last_letters == wanted.last_letters &&
           known.font == wanted.font && known.length == wanted.length &&
           (text.size() <= short_word || !std::memcmp(known.shape->letters, text.data(), text.size() * sizeof(char16_t)));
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

known_words::question known_words::ask(int font, std::u16string_view text) {
    if (table_.empty()) grow();
    const word wanted = describe(font, text);
    const uint32_t hash = hash_of(wanted, text);
    __builtin_prefetch(&table_[hash & (table_.size() - 1)]);
    return {wanted, text, hash};
}

const known_words::word& known_words::find(const question& q) {
    if (word_count_ * 3 >= table_.size() * 2) grow();
    const size_t mask = table_.size() - 1;
    for (size_t i = q.hash & mask;; i = (i + 1) & mask) {
        word& w = table_[i];
        if (!w.shape) {
            w = q.wanted;
            shape(q.text, w);
            return w;
        }
        if (is_same(w, q.wanted, q.text)) return w;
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
    const std::vector<word> old = std::exchange(table_, std::vector<word>(std::max<size_t>(512, table_.size() * 2)));
    const size_t mask = table_.size() - 1;
    for (const word& w : old) {
        if (!w.shape) continue;
        size_t i = hash_of(w, {w.shape->letters, w.length}) & mask;
        while (table_[i].shape) i = (i + 1) & mask;
        table_[i] = w;
    }
}

void known_words::shape(std::u16string_view text, word& w) {
    shaped_.clear();
    w.width = fonts_[w.font].shape(text, shaped_);
    // A line break needs no glyph.
    w.is_complete =
        text == u"\n" || std::all_of(shaped_.begin(), shaped_.end(), [](const word_glyph& g) { return g.id != 0; });
    std::pmr::polymorphic_allocator<> memory(&memory_);
    auto* letters = memory.allocate_object<char16_t>(text.size());
    auto* glyphs = memory.allocate_object<word_glyph>(size_t(shaped_.size()));
    std::copy(text.begin(), text.end(), letters);
    std::copy(shaped_.begin(), shaped_.end(), glyphs);
    w.shape = memory.new_object<word_shape>(letters, glyphs, unsigned(shaped_.size()));
    glyph_count_ += size_t(shaped_.size());
    ++word_count_;
}

bool known_words::has_many() const {
    constexpr size_t most_glyphs = 1'000'000;
    return glyph_count_ > most_glyphs;
}

void known_words::forget() {
    fonts_.clear();
    table_.clear();
    word_count_ = 0;
    memory_.release();
    glyph_count_ = 0;
    spaces_.fill({});
}

}  // namespace html
