/*
 * Fills a Skia paragraph with glyphs directly, from words that are already known, in place of
 * shaping by the library. The characters are marked first; then each part of equal measures
 * becomes one run and each object a run of one empty glyph. The parts must come in the order of
 * the text, since the place in bytes, the x position and the next object carry over from one to
 * the next. At the end the library builds its clusters and takes the paragraph as shaped.
 */
#include "layout/text/plain_glyphs.h"

#include "layout/text/paragraph_access.h"
#include "layout/text/plain_text.h"

namespace html {

using namespace skia::textlayout;

namespace {

using code_unit_flags = SkUnicode::CodeUnitFlags;

// What the library asks of the text once it has lines.
void mark_characters(ParagraphImpl& p) {
    const SkSpan<const char> text = p.text();
    auto& flags = paragraph_access::code_unit_flags(p);
    flags.clear();
    // One entry more than there are bytes, for the place behind the last character. A line end
    // there sets its flag in that entry.
    flags.push_back_n(int(text.size()) + 1, code_unit_flags::kGraphemeStart);
    for (size_t i = 0; i < text.size(); ++i) {
        // Bytes of the form 10xxxxxx go on with a character and begin none. An é is C3 A9, and A9
        // & C0 is 80, so the second byte loses its flag.
        if ((text[i] & 0xC0) == 0x80) flags[int(i)] = code_unit_flags::kNoCodeUnitFlag;
        if (text[i] == ' ' || text[i] == '\n' || text[i] == '\t')
            flags[int(i)] |= code_unit_flags::kPartOfWhiteSpaceBreak;
        if (text[i] == '\n') flags[int(i) + 1] |= code_unit_flags::kHardLineBreakBefore;
    }
    // One stretch at level 0: the whole text runs from left to right.
    paragraph_access::directions(p) = {{0, text.size(), 0}};
}

// The length in UTF-8 of a character that is one unit long: 1 for a, 2 for é (0xE9), 3 for a dash
// at 0x2014. It doesn't hold for the halves of a surrogate pair.
size_t bytes_of(char16_t c) { return c < 0x80 ? 1 : c < 0x800 ? 2 : 3; }

size_t bytes_in(std::u16string_view text) {
    size_t count = 0;
    for (const char16_t c : text) count += bytes_of(c);
    return count;
}

class plain_shaper {
public:
    // What an earlier shaping left is thrown away. The bytes belong to no cluster until the
    // library builds the table at the end.
    explicit plain_shaper(ParagraphImpl& p) : paragraph_(p), words_(text_fonts::of_thread().words()) {
        paragraph_access::runs(p).clear();
        paragraph_access::clusters(p).clear();
        auto& clusters = paragraph_access::cluster_of_byte(p);
        clusters.clear();
        clusters.push_back_n(int(p.text().size()) + 1, EMPTY_INDEX);
    }

    // Its place in the whole text tells how wide the tabs are.
    void add_text(std::u16string_view text, const text_measures& measures, int position, const text_words& measured) {
        // Goes over the text twice: the run needs its width and number of glyphs when it is made,
        // and its buffers can be filled just after that.
        pieces_.clear();
        size_t glyph_count = 0;
        float width = 0;
        for (size_t i = 0; i < text.size();) {
            const plain_piece piece(text, i);
            known_words::word w = piece.find_in(words_, measures);
            // A tab is found as a space, so its width has to be replaced by one that depends on
            // where it stands.
            if (text[i] == '\t') w.width = measured.tab_width_at(position + int(i));
            pieces_.push_back({w, text.substr(piece.start, piece.end - piece.start)});
            glyph_count += w.glyph_count();
            width += w.width;
            i = piece.end;
        }
        const size_t end = byte_ + bytes_in(text);
        const TextStyle& style = paragraph_.block(paragraph_.findAllBlocks({byte_, end}).start).fStyle;
        Run& run = add_run(end, words_.font(measures.font), {width, 0}, glyph_count, style);
        const SkShaper::RunHandler::Buffer out = run.newRunBuffer();
        size_t at = 0, byte = 0;
        for (const known_piece& piece : pieces_) {
            const known_words::glyph* glyphs = piece.word.glyphs();
            size_t unit = 0, byte_of_unit = byte;
            for (unsigned g = 0; g < piece.word.glyph_count(); ++g, ++at) {
                out.glyphs[at] = glyphs[g].id;
                out.positions[at] = {x_ + glyphs[g].x, 0};
                out.offsets[at] = piece.word.offset_of(g);
                // Glyphs know their unit within the word, but clusters are counted in bytes from
                // the start of the run. In "éa" the second glyph has unit 1 and gets byte 2. The
                // count only goes forward, so the units must not fall from one glyph to the next.
                for (; unit < glyphs[g].unit; ++unit) byte_of_unit += bytes_of(piece.text[unit]);
                out.clusters[at] = uint32_t(byte_of_unit);
            }
            x_ += piece.word.width;
            byte += bytes_in(piece.text);
        }
    }

    // None of its glyphs is a font's: there may be no text yet whose words are known.
    void add_object() {
        const Placeholder& o = paragraph_.placeholders()[next_object_];
        Run& run = add_run(o.fRange.end, SkFont(), {o.fStyle.fWidth, o.fStyle.fHeight}, 1, {});
        const SkShaper::RunHandler::Buffer out = run.newRunBuffer();
        out.positions[0] = {x_, 0};
        out.offsets[0] = {0, 0};
        out.clusters[0] = 0;
        // This ties the run to its placeholder. The number then moves on, so objects have to be
        // added in the order of the placeholders.
        paragraph_access::placeholder_of(run) = next_object_++;
        x_ += o.fStyle.fWidth;
    }

private:
    struct known_piece {
        known_words::word word;
        std::u16string_view text;
    };

    // Takes the bytes from byte_ up to end. Clusters are counted from the run's own start, but its
    // positions from the start of the paragraph, which is why x_ is handed over too. The reference
    // should be used before another run is added.
    Run& add_run(size_t end, const SkFont& font, SkVector size, size_t glyph_count, const TextStyle& style) {
        constexpr SkFourByteTag latin = SkSetFourByteTag('l', 'a', 't', 'n');
        auto& runs = paragraph_access::runs(paragraph_);
        const SkShaper::RunHandler::RunInfo info = {font, 0, latin, "", size, glyph_count,
                                                    {0, end - byte_}};
        Run& run = runs.emplace_back(&paragraph_, info, byte_, style.getHeightOverride() ? style.getHeight() : 0,
                                     style.getHalfLeading(), style.getBaselineShift(), runs.size(), x_);
        byte_ = end;
        return run;
    }

    ParagraphImpl& paragraph_;
    known_words& words_;
    size_t byte_ = 0, next_object_ = 0;
    float x_ = 0;
    std::vector<known_piece> pieces_;
};

}  // namespace

void shape_plain_text(view& v, const text_flow& flow, element& block, int start, int end, const text_words& measured,
                      ParagraphImpl& p) {
    static thread_local std::vector<plain_part> parts;
    block_measures measures(v, block);
    find_plain_parts(measures, flow, start, end, parts);
    mark_characters(p);
    plain_shaper shaper(p);
    // One run comes from each part, so this is exactly enough and none has to be moved.
    paragraph_access::runs(p).reserve_exact(int(parts.size()));  // they are large
    for (const plain_part& part : parts) {
        if (part.is_object)
            shaper.add_object();
        else
            shaper.add_text(flow.characters.view().substr(size_t(part.start), size_t(part.end - part.start)),
                            part.measures, part.start, measured);
    }
    // Comes after the last run, as it goes over all of them. The spacing between letters isn't in
    // the positions until then.
    p.applySpacingAndBuildClusterTable();
    p.setState(kShaped);
}

}  // namespace html
