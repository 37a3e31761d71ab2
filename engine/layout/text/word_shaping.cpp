#include "layout/text/word_shaping.h"

#include "graphics/skia/paragraph_fonts.h"
#include "layout/text/known_words.h"
#include "layout/text/line_breaks.h"
#include "layout/text/paragraph_access.h"

namespace html {

using namespace skia::textlayout;

namespace {

// Letters that stand side by side: Latin, Greek and Cyrillic with their punctuation, but without combining marks, soft
// hyphens, tabulators and what can't be seen.
bool is_plain(SkSpan<const char> text) {
    for (size_t i = 0; i < text.size(); ++i) {
        const unsigned char c = static_cast<unsigned char>(text[i]);
        if (c < 0x80) {
            if (c < ' ' && c != '\n') return false;
            continue;
        }
        const unsigned char next = i + 1 < text.size() ? static_cast<unsigned char>(text[i + 1]) : 0;
        const unsigned code = c < 0xE0 ? (c & 0x1Fu) << 6 | (next & 0x3Fu) : 0;
        if (code) {
            const bool joins = (code >= 0x300 && code < 0x370) || (code >= 0x483 && code < 0x48A);
            if (code < 0xA0 || code == 0xAD || joins || code >= 0x530) return false;
            ++i;
        } else if (c == 0xE2 && next == 0x80 && i + 2 < text.size()) {
            // U+2010 to U+2027: dashes, quotes, bullets.
            const unsigned char last = static_cast<unsigned char>(text[i + 2]);
            if (last < 0x90 || last > 0xA7) return false;
            i += 2;
        } else {
            return false;
        }
    }
    return true;
}

bool is_separate(char c) { return c == ' ' || c == '\n'; }

// A space with the letters on its sides.
std::string_view with_neighbours(std::string_view text, size_t space) {
    auto goes_on = [&](size_t at) { return (text[at] & 0xC0) == 0x80; };  // inside of a character
    size_t start = space, end = space + 1;
    if (start && !is_separate(text[start - 1])) {
        do --start;
        while (start && goes_on(start));
    }
    if (end < text.size() && !is_separate(text[end])) {
        do ++end;
        while (end < text.size() && goes_on(end));
    }
    return text.substr(start, end - start);
}

// The last fonts that were asked for, as text styles name them.
class recent_fonts {
public:
    struct entry {
        TextStyle style;
        SkFont font;
        int number = 0;
    };

    const entry& find(const TextStyle& style, FontCollection& fonts, known_words& words) {
        for (const entry& e : entries_) {
            if (e.style.matchOneAttribute(kFont, style) && e.style.getFontEdging() == style.getFontEdging() &&
                e.style.getSubpixel() == style.getSubpixel())
                return e;
        }
        constexpr size_t most = 32;
        if (entries_.size() == most) entries_.erase(entries_.begin());
        auto typefaces = fonts.findTypefaces(style.getFontFamilies(), style.getFontStyle(), style.getFontArguments());
        SkFont font(typefaces.empty() ? nullptr : typefaces.front(), style.getFontSize());
        font.setEdging(style.getFontEdging());
        font.setHinting(style.getFontHinting());
        font.setSubpixel(style.getSubpixel());
        const int number = words.number_of(font);
        return entries_.emplace_back(entry{style, std::move(font), number});
    }
    void forget() { entries_.clear(); }

private:
    std::vector<entry> entries_;
};

class plain_shaper {
public:
    bool shape(ParagraphImpl& p) {
        forget_old_fonts();
        used_.clear();
        stretches_.clear();
        for (const Block& block : p.styles()) {
            if (block.fRange.empty()) continue;
            if (!block.fStyle.getFontFeatures().empty()) return false;
            // The library makes one run of neighbours in the same font.
            if (!stretches_.empty() && block.fStyle.matchOneAttribute(kFont, *stretches_.back().style))
                stretches_.back().range.end = block.fRange.end;
            else
                stretches_.push_back({block.fRange, &block.fStyle, {}, 0, 0, 0, 0});
        }
        for (stretch& s : stretches_) {
            if (!look_up(p, s)) return false;
        }
        fill(p);
        return true;
    }

private:
    struct stretch {
        TextRange range;
        const TextStyle* style;
        SkFont font;
        size_t first_word, word_count, glyph_count;
        float width;
    };
    struct place {
        known_words::word word;
        uint32_t byte;  // of the stretch
    };

    void forget_old_fonts() {
        const int generation = xskia::assets().generation();
        words_.forget_if_many();
        if (generation != fonts_of_ || !words_.has_fonts()) {
            words_.forget();
            fonts_.forget();
        }
        fonts_of_ = generation;
    }

    bool look_up(ParagraphImpl& p, stretch& s) {
        const recent_fonts::entry& e = fonts_.find(*s.style, *p.fontCollection(), words_);
        if (!e.font.getTypeface()) return false;
        s.font = e.font;
        s.first_word = used_.size();
        const SkSpan<const char> span = p.text(s.range);
        const std::string_view text(span.data(), span.size());
        for (size_t i = 0, end; i < text.size(); i = end) {
            constexpr size_t longest = 1000;
            end = is_separate(text[i]) ? i + 1 : std::min(text.find_first_of(" \n", i), text.size());
            if (end - i > longest) return false;
            const known_words::word& w =
                words_.find(e.number, text[i] == ' ' ? with_neighbours(text, i) : text.substr(i, end - i));
            if (!w.is_complete) return false;
            used_.push_back({w, uint32_t(i)});
            s.glyph_count += w.glyph_count;
            s.width += w.width;
        }
        s.word_count = used_.size() - s.first_word;
        return true;
    }

    void fill(ParagraphImpl& p) {
        auto& runs = paragraph_access::runs(p);
        auto& clusters = paragraph_access::cluster_of_byte(p);
        runs.clear();
        runs.reserve_exact(int(stretches_.size()));  // they are large
        paragraph_access::clusters(p).clear();
        clusters.clear();
        clusters.push_back_n(int(p.text().size()) + 1, EMPTY_INDEX);
        constexpr SkFourByteTag latin = SkSetFourByteTag('l', 'a', 't', 'n');
        float x = 0;
        for (const stretch& s : stretches_) {
            const SkShaper::RunHandler::RunInfo info = {
                s.font, 0, latin, "", {s.width, 0}, s.glyph_count, {0, s.range.width()}};
            Run& run =
                runs.emplace_back(&p, info, s.range.start, s.style->getHeightOverride() ? s.style->getHeight() : 0,
                                  s.style->getHalfLeading(), s.style->getBaselineShift(), runs.size(), x);
            SkShaper::RunHandler::Buffer out = run.newRunBuffer();
            float word_x = x;
            for (size_t i = s.first_word; i < s.first_word + s.word_count; ++i) {
                const place& at = used_[i];
                const known_words::glyph* glyphs = words_.glyphs_of(at.word);
                for (unsigned g = 0; g < at.word.glyph_count; ++g) {
                    *out.glyphs++ = glyphs[g].id;
                    *out.positions++ = {word_x + glyphs[g].at.fX, glyphs[g].at.fY};
                    *out.offsets++ = glyphs[g].offset;
                    *out.clusters++ = at.byte + glyphs[g].byte;
                }
                word_x += at.word.width;
            }
            x += s.width;
        }
    }

    known_words words_;
    recent_fonts fonts_;
    int fonts_of_ = -1;
    std::vector<stretch> stretches_;
    std::vector<place> used_;
};

// Into its directions, and between the lines that it may have.
bool cut_text(ParagraphImpl& p) {
    const std::string_view text(p.text().data(), p.text().size());
    if (!find_simple_line_breaks(text, paragraph_access::code_unit_flags(p))) return p.computeCodeUnitProperties();
    paragraph_access::directions(p) = {{0, text.size(), 0}};
    return true;
}

}  // namespace

void shape_from_known_words(ParagraphImpl& p) {
    static thread_local plain_shaper shaper;
    constexpr size_t without_boxes = 1;  // the last placeholder only ends the list
    const bool from_left = p.paragraphStyle().getTextDirection() == TextDirection::kLtr;
    if (p.text().empty() || !from_left || p.placeholders().size() != without_boxes || !is_plain(p.text())) return;
    if (p.state() >= kShaped || !cut_text(p)) return;
    p.setState(kIndexed);
    if (!shaper.shape(p)) return;
    p.applySpacingAndBuildClusterTable();
    p.setState(kShaped);
}

}  // namespace html
