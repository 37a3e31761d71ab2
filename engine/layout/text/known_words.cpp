/*
 * Keeps the glyphs and widths of words, so that each is shaped once for a font. A caller gets a
 * font's number from number_of, turns a text into a question with ask, and passes that to find,
 * which looks it up in an open hash table and shapes what isn't there. Glyphs and letters lie in
 * large rooms that are given back only all together. Widths of spaces have two small tables of
 * their own, where a newcomer replaces what was in its place.
 */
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

uint32_t hash_of(const known_words::question& q) {
    constexpr uint64_t factor = 0x9E3779B97F4A7C15u;
    uint64_t hash = (uint64_t(q.font) << 32 | q.text.size()) * factor;
    auto add = [&](uint64_t part) { hash = (hash ^ part ^ hash >> 32) * factor; };
    add(q.first_letters);
    add(q.last_letters);
    // First and last four are in already; this adds the middle. With 9 letters it takes 4 to 7,
    // and the last four cover 5 to 8.
    for (size_t i = 4; i + 4 < q.text.size(); i += 4) add(four_letters(q.text, i));
    return uint32_t(hash >> 32);
}

known_words::question question_for(int font, std::u16string_view text) {
    known_words::question q{0, 0, text, uint32_t(font), 0};
    if (text.size() < 4) {
        // Up to three letters fit into one number: "ab" becomes 0x00610062. The length is compared
        // too, so shorter texts can't be mistaken for longer ones.
        for (char16_t c : text) q.first_letters = q.first_letters << 16 | c;
    } else {
        q.first_letters = four_letters(text, 0);
        // Below 8 letters both halves overlap, which does no harm.
        q.last_letters = four_letters(text, text.size() - 4);
    }
    q.hash = hash_of(q);
    return q;
}

bool answers(const known_words::word& w, const known_words::question& q) {
    constexpr size_t short_word = 8;
    // Up to 8 letters, first and last four cover the whole text, and memory behind the shape
    // needn't be read.
    return w.first_letters == q.first_letters && w.last_letters == q.last_letters && w.font == q.font &&
           w.length == q.text.size() &&
           (w.length <= short_word || !std::memcmp(w.shape->letters(), q.text.data(), q.text.size() * sizeof(char16_t)));
}

}  // namespace

int known_words::number_of(const SkFont& font, const font_features& features) {
    const word_shaper* relative = nullptr;
    for (const word_shaper& known : fonts_) {
        // The number is an index into fonts_ and holds until forget.
        if (known.font() == font && known.features() == features) return int(&known - fonts_.data());
        if (known.font().getTypeface() == font.getTypeface()) relative = &known;
    }
    fonts_.emplace_back(font, features, relative);
    return int(fonts_.size()) - 1;
}

known_words::question known_words::ask(int font, std::u16string_view text) {
    if (table_.empty()) grow();
    const question q = question_for(font, text);
    // Fetches the slot ahead of time, which pays off if the caller has other work before find.
    __builtin_prefetch(&table_[q.hash & (table_.size() - 1)]);
    return q;
}

const known_words::word& known_words::find(const question& q) {
    // At most two thirds are full: 512 slots grow at 342 words. The search below ends only at a
    // match or an empty slot, so there must always be one. Growing moves the words, so a reference
    // from an earlier find doesn't outlast it.
    if (word_count_ * 3 >= table_.size() * 2) grow();
    const size_t mask = table_.size() - 1;
    for (size_t i = q.hash & mask;; i = (i + 1) & mask) {
        word& w = table_[i];
        if (!w.shape) return w = shape(q);
        if (answers(w, q)) return w;
    }
}

known_words::known_space& known_words::find_space(spaces& all, int font, char16_t before, char16_t after) {
    // Plus 1, so that font 0 without neighbours doesn't get the key 0.
    const uint64_t key = uint64_t(font + 1) << 32 | uint64_t(before) << 16 | after;
    // The shift leaves 10 bits, an index from 0 to 1023.
    known_space& found = all[(key * 0x9E3779B97F4A7C15u) >> 54];
    if (found.key != key) found = {key, unknown_width};
    return found;
}

float known_words::space_width(int font, char16_t before, char16_t after) {
    // This reference stays good during the calls below, because added_by_letter writes to a table
    // of its own.
    known_space& known = find_space(spaces_, font, before, after);
    if (known.width != unknown_width) return known.width;
    const word alone = find(font, u" ");
    // A font without a glyph for the space gives -1, which is remembered like a width.
    if (!alone.is_complete) return known.width = -1;
    known.width = alone.width;
    if (before) known.width += added_by_letter(font, before, 0);
    if (after) known.width += added_by_letter(font, 0, after);
    return known.width;
}

float known_words::added_by_letter(int font, char16_t before, char16_t after) {
    known_space& known = find_space(neighbours_, font, before, after);
    if (known.width != unknown_width) return known.width;
    auto width_of = [&](std::u16string_view part) { return find(font, part).width; };
    const char16_t letter = before ? before : after, pair[] = {before ? before : u' ', after ? after : u' '};
    // What the pair is wider than its letters alone. If "V " takes 14.5, V 10 and the space 5, the
    // letter adds -0.5.
    return known.width = width_of({pair, 2}) - width_of({&letter, 1}) - width_of(u" ");
}

void known_words::grow() {
    std::pmr::vector<word> larger(std::max<size_t>(512, table_.size() * 2), table_.get_allocator());
    const size_t mask = larger.size() - 1;
    for (const word& w : table_) {
        if (!w.shape) continue;
        // Words don't keep their hash, so it is computed again from the letters stored behind the
        // glyphs. The shapes stay where they are; only the entries move.
        size_t i = question_for(int(w.font), {w.shape->letters(), w.length}).hash & mask;
        while (larger[i].shape) i = (i + 1) & mask;
        larger[i] = w;
    }
    table_ = std::move(larger);
}

known_words::word known_words::shape(const question& q) {
    shaped_.clear();
    word w;
    w.first_letters = q.first_letters, w.last_letters = q.last_letters;
    // Font and length are cut to 20 and 11 bits, but compared in full: only fonts below 1048576
    // and texts below 2048 units are found again.
    w.font = q.font & 0xFFFFF;
    w.length = uint32_t(q.text.size()) & 0x7FF;
    w.width = fonts_[q.font].shape(q.text, shaped_);
    // A line break needs no glyph.
    w.is_complete =
        q.text == u"\n" || std::all_of(shaped_.begin(), shaped_.end(), [](const word_glyph& g) { return g.id != 0; });
    const bool has_offsets = std::ranges::any_of(shaped_, [](const word_glyph& g) { return !g.offset.isZero(); });
    // One piece of memory holds the header, the glyphs, offsets if there are any, and the letters.
    const size_t size = word_shape::size_of(size_t(shaped_.size()), has_offsets, q.text.size());
    auto* shape = new (take_room(size)) word_shape{unsigned(shaped_.size()), has_offsets};
    auto* glyphs = const_cast<glyph*>(shape->glyphs());
    for (const word_glyph& g : shaped_) *glyphs++ = {g.id, g.unit, g.x};
    if (has_offsets) {
        auto* offsets = const_cast<SkPoint*>(shape->offsets());
        for (const word_glyph& g : shaped_) *offsets++ = g.offset;
    }
    std::ranges::copy(q.text, const_cast<char16_t*>(shape->letters()));
    w.shape = shape;
    glyph_count_ += size_t(shaped_.size());
    ++word_count_;
    return w;
}

// All of one size: a page that has many words leaves no more of the last one empty than a small page.
void* known_words::take_room(size_t size) {
    constexpr size_t room_size = 64 << 10;
    size = (size + alignof(word_shape) - 1) / alignof(word_shape) * alignof(word_shape);
    // What is left of the old room stays unused. A room is filled from its end: the first 48 bytes
    // of 65536 begin at 65488.
    if (left_in_room_ < size) {
        left_in_room_ = std::max(size, room_size);  // a font may have a hundred glyphs for one letter
        rooms_.emplace_back(static_cast<char*>(tool::rooms_in_large_pages().allocate(left_in_room_)), left_in_room_);
    }
    left_in_room_ -= size;
    return rooms_.back().data() + left_in_room_;
}

void known_words::return_rooms() {
    // Each room goes back with the size it was allocated with, which may be more than the usual
    // one.
    for (const std::span<char> room : rooms_) tool::rooms_in_large_pages().deallocate(room.data(), room.size());
    rooms_.clear();
    left_in_room_ = 0;
}

bool known_words::has_many() const {
    constexpr size_t most_glyphs = 1'000'000;
    return glyph_count_ > most_glyphs;
}

void known_words::forget() {
    fonts_.clear();
    // The words point into the rooms and must be gone before those are returned. Font numbers
    // start again at 0, so the widths of spaces, whose keys contain them, are cleared as well.
    table_.clear();
    word_count_ = 0;
    return_rooms();
    glyph_count_ = 0;
    spaces_.fill({});
    neighbours_.fill({});
}

}  // namespace html
