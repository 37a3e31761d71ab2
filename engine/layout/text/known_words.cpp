#include "layout/text/known_words.h"

#include "graphics/skia/paragraph_fonts.h"

#include "include/core/SkFontMgr.h"
#include "modules/skshaper/include/SkShaper_harfbuzz.h"

#include <algorithm>
#include <cstring>
#include <limits>

namespace html {

namespace {

// A word may come in several runs, when its letters belong to several scripts.
class collector final : public SkShaper::RunHandler {
public:
    explicit collector(std::vector<known_words::glyph>& out) : out_(out) {}
    float width() const { return width_; }

private:
    void beginLine() override {}
    void runInfo(const RunInfo&) override {}
    void commitRunInfo() override {}
    void commitLine() override {}
    Buffer runBuffer(const RunInfo& run) override {
        ids_.resize(run.glyphCount), positions_.resize(run.glyphCount + 1), offsets_.resize(run.glyphCount + 1);
        bytes_.resize(run.glyphCount + 1);
        return {ids_.data(), positions_.data(), offsets_.data(), bytes_.data(), {width_, 0}};
    }
    void commitRunBuffer(const RunInfo& run) override {
        for (size_t i = 0; i < run.glyphCount; ++i)
            out_.push_back({ids_[i], uint16_t(bytes_[i]), positions_[i], offsets_[i]});
        width_ += run.fAdvance.fX;
    }

    std::vector<known_words::glyph>& out_;
    std::vector<SkGlyphID> ids_;
    std::vector<SkPoint> positions_, offsets_;
    std::vector<uint32_t> bytes_;
    float width_ = 0;
};

// Quick for texts of a few characters: four at once, and the last four, whatever of them was there before.
size_t hash_of(int font, std::u16string_view text) {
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
    return hash ^ hash >> 32;
}

uint16_t units_in(std::string_view bytes) {
    return uint16_t(std::count_if(bytes.begin(), bytes.end(), [](char c) { return (c & 0xC0) != 0x80; }));
}

}  // namespace

int known_words::number_of(const SkFont& font) {
    auto at = std::find(fonts_.begin(), fonts_.end(), font);
    if (at == fonts_.end()) at = fonts_.insert(at, font);
    return int(at - fonts_.begin());
}

const known_words::word& known_words::find(int font, std::u16string_view text) {
    if (count_ * 2 >= table_.size()) grow();
    const size_t hash = hash_of(font, text) | 1;
    const size_t mask = table_.size() - 1;
    for (size_t i = hash >> 7 & mask;; i = (i + 1) & mask) {
        word& w = table_[i];
        if (w.hash == hash && w.font == font && w.length == text.size() &&
            !std::memcmp(texts_.data() + w.text_start, text.data(), text.size() * sizeof(char16_t)))
            return w;
        if (w.hash) continue;
        w.hash = hash, w.font = font;
        add(w, text);
        ++count_;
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
    std::vector<word> old = std::exchange(table_, std::vector<word>(std::max<size_t>(1024, table_.size() * 2)));
    const size_t mask = table_.size() - 1;
    for (const word& w : old) {
        if (!w.hash) continue;
        size_t i = w.hash >> 7 & mask;
        while (table_[i].hash) i = (i + 1) & mask;
        table_[i] = w;
    }
}

float known_words::shape(const SkFont& font, std::u16string_view units) {
    const SkString text = SkUnicode::convertUtf16ToUtf8(units.data(), int(units.size()));
    if (!shaper_) shaper_ = SkShapers::HB::ShapeDontWrapOrReorder(xskia::unicode_service(), SkFontMgr::RefEmpty());
    SkShaper::TrivialFontRunIterator fonts(font, text.size());
    SkShaper::TrivialBiDiRunIterator directions(0, text.size());
    SkShaper::TrivialLanguageRunIterator languages("", text.size());
    auto scripts = SkShapers::HB::ScriptRunIterator(text.c_str(), text.size());
    const size_t first = glyphs_.size();
    collector glyphs(glyphs_);
    shaper_->shape(text.c_str(), text.size(), fonts, directions, *scripts, languages, nullptr, 0,
                   std::numeric_limits<float>::max(), &glyphs);
    if (text.size() != units.size()) {
        for (size_t g = first; g < glyphs_.size(); ++g) glyphs_[g].unit = units_in({text.c_str(), glyphs_[g].unit});
    }
    return glyphs.width();
}

void known_words::add(word& w, std::u16string_view text) {
    w.text_start = unsigned(texts_.size());
    w.length = uint16_t(text.size());
    texts_.insert(texts_.end(), text.begin(), text.end());
    const size_t first = glyphs_.size();
    w.first_glyph = unsigned(first);

    w.width = shape(fonts_[size_t(w.font)], text);
    w.glyph_count = uint16_t(glyphs_.size() - first);
    // A line break needs no glyph.
    w.is_complete = text == u"\n" ||
                    std::all_of(glyphs_.begin() + long(first), glyphs_.end(), [](const glyph& g) { return g.id != 0; });
}

bool known_words::has_many() const {
    constexpr size_t most_glyphs = 1'000'000;
    return glyphs_.size() > most_glyphs;
}

void known_words::forget() {
    fonts_.clear();
    table_.clear();
    spaces_.fill({});
    count_ = 0;
    glyphs_.clear();
    texts_.clear();
}

}  // namespace html
