/*
 * Turns a word into placed glyphs with HarfBuzz, while glyph numbers and widths agree with those
 * that Skia paints with. There are two levels of fonts: one read from the typeface's file, in the
 * file's own units, which shapers of several sizes can share, and below it one per shaper with its
 * size, which asks a measured_font. Kerning and ligatures come from the file's tables, the rest
 * from the SkFont. Shaping is const but writes to the shaper's buffer and to the remembered
 * answers, so one shaper can't serve two threads at once.
 */
#include "layout/text/word_shaping.h"

#include "include/core/SkData.h"
#include "include/core/SkFontArguments.h"
#include "include/core/SkRect.h"
#include "include/core/SkStream.h"
#include "include/core/SkTypeface.h"

#include <harfbuzz/hb-ot.h>
#include <harfbuzz/hb.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <string_view>
#include <vector>

namespace html {

namespace {

// HarfBuzz counts in 65536ths.
constexpr float unit = 1 << 16;
// A size of 16 becomes 1048576.
hb_position_t to_units(float length) { return SkScalarRoundToInt(length * unit); }

// Answers HarfBuzz as the painter's own font does. Most questions are about the same few letters.
class measured_font {
public:
    explicit measured_font(const SkFont& font) : font_(font) {}

    // One table for all fonts, made at the first call; the font itself comes in through the data
    // pointer. Questions without a function here go to the parent font.
    static hb_font_funcs_t* functions() {
        static hb_font_funcs_t* const all = [] {
            hb_font_funcs_t* f = hb_font_funcs_create();
            hb_font_funcs_set_nominal_glyph_func(f, find_glyph, nullptr, nullptr);
            hb_font_funcs_set_glyph_h_advance_func(f, find_advance, nullptr, nullptr);
            hb_font_funcs_set_glyph_extents_func(f, find_extents, nullptr, nullptr);
            hb_font_funcs_make_immutable(f);
            return f;
        }();
        return all;
    }

private:
    struct answer {
        hb_codepoint_t question = hb_codepoint_t(-1);
        int32_t value = 0;
    };
    using answers = std::array<answer, 256>;  // the last one for each lower byte of a question

    static measured_font& self(void* data) { return *static_cast<measured_font*>(data); }

    template <class Find>
    static int32_t answer_of(answers& known, hb_codepoint_t question, Find&& find) {
        // Questions with the same lower byte push each other out: 0x141 takes the place of 0x41.
        // An empty entry holds −1, which is neither a character nor a glyph.
        answer& a = known[question % std::size(known)];
        if (a.question != question) a = {question, find()};
        return a.value;
    }

    static hb_bool_t find_glyph(hb_font_t*, void* data, hb_codepoint_t character, hb_codepoint_t* glyph, void*) {
        const SkFont& font = self(data).font_;
        *glyph = hb_codepoint_t(
            answer_of(self(data).glyphs_, character, [&] { return font.unicharToGlyph(SkUnichar(character)); }));
        // Glyph 0 stands for a missing character, and HarfBuzz has to be told so.
        return *glyph != 0;
    }
    static hb_position_t find_advance(hb_font_t* sized, void* data, hb_codepoint_t glyph, void*) {
        measured_font& own = self(data);
        return answer_of(own.advances_, glyph, [&] {
            // Decided at the first question, since the comparison needs the sized font, and kept
            // for all later ones.
            if (!own.is_as_in_table_) own.is_as_in_table_ = own.is_as_in_table(sized);
            const float width =
                *own.is_as_in_table_ ? own.width_in_table(sized, glyph) : own.font_.getWidth(SkGlyphID(glyph));
            // Without subpixel text, each glyph advances by whole pixels, so the sum of a word has
            // to be made of rounded widths too.
            return to_units(own.font_.isSubpixel() ? width : float(SkScalarRoundToInt(width)));
        });
    }
    // Most fonts have the widths that their file names for each glyph, to the last bit. To ask for them otherwise draws
    // the glyph, which takes a hundred times longer.
    float width_in_table(hb_font_t* sized, hb_codepoint_t glyph) const {
        // The parent keeps the scale of its face, so its advances are in the font's own units.
        hb_font_t* const whole = hb_font_get_parent(sized);
        const int64_t em = hb_face_get_upem(hb_font_get_face(whole)), size = std::lround(font_.getSize() * 64);
        // Whole-number steps, whose rounding has to stay as it is for the result to equal Skia's.
        // At size 16 with 2048 units per em, the size is 1024 and the scale 32768; an advance of
        // 1024 units then gives 524288, which is 8 pixels.
        const int64_t scale = ((size << 16) + em / 2) / em;
        return float((hb_font_get_glyph_h_advance(whole, glyph) * scale + 32) / 64) / 65536;
    }
    // Not those that are made bold, or fitted to pixels.
    bool is_as_in_table(hb_font_t* sized) const {
        constexpr std::string_view letters = "oiMW";
        // Four letters stand for the whole font. If one is missing or differs at all, every width
        // is asked of the SkFont, which is slower but holds for any font.
        return std::all_of(letters.begin(), letters.end(), [&](char letter) {
            const SkGlyphID glyph = font_.unicharToGlyph(letter);
            return glyph && width_in_table(sized, glyph) == font_.getWidth(glyph);
        });
    }
    // For marks that the font has no place for.
    static hb_bool_t find_extents(hb_font_t*, void* data, hb_codepoint_t glyph, hb_glyph_extents_t* extents, void*) {
        const SkFont& font = self(data).font_;
        SkRect box = font.getBounds(SkGlyphID(glyph), nullptr);
        if (!font.isSubpixel()) box.set(box.roundOut());
        *extents = {to_units(box.fLeft), to_units(-box.fTop), to_units(box.width()), to_units(-box.height())};
        return true;
    }

    const SkFont font_;
    answers glyphs_, advances_;
    std::optional<bool> is_as_in_table_;
};

std::shared_ptr<hb_font_t> read(const SkTypeface& typeface) {
    int index = 0;
    std::unique_ptr<SkStreamAsset> file = typeface.openExistingStream(&index);
    sk_sp<const SkData> bytes = file ? file->getData() : nullptr;
    // Not every stream has its data in memory; then the file is read into a copy.
    if (!bytes && file) bytes = SkData::MakeFromStream(file.get(), file->getLength());
    const size_t size = bytes ? bytes->size() : 0;
    const void* start = bytes ? bytes->data() : nullptr;
    // The blob takes over the reference to the data and gives it back when it is destroyed, so the
    // bytes live as long as the font that reads them. Without a file the pointer is null, which
    // SkSafeUnref accepts.
    const std::unique_ptr<hb_blob_t, decltype(&hb_blob_destroy)> blob(
        hb_blob_create(static_cast<const char*>(start), unsigned(size), HB_MEMORY_MODE_READONLY,
                       const_cast<SkData*>(bytes.release()),
                       [](void* data) { SkSafeUnref(static_cast<SkData*>(data)); }),
        hb_blob_destroy);
    const std::unique_ptr<hb_face_t, decltype(&hb_face_destroy)> face(hb_face_create(blob.get(), unsigned(index)),
                                                                      hb_face_destroy);
    // Has to come before the font is created, which takes its scale from the face.
    hb_face_set_upem(face.get(), unsigned(typeface.getUnitsPerEm()));

    std::shared_ptr<hb_font_t> font(hb_font_create(face.get()), hb_font_destroy);
    // Asked with no room, the typeface only tells how many axes it has; an error is negative and
    // counts as none. The second call fills them in, so that the widths are those of the same
    // variation.
    std::vector<SkFontArguments::VariationPosition::Coordinate> axes(
        size_t(std::max(0, typeface.getVariationDesignPosition({}))));
    typeface.getVariationDesignPosition(axes);
    std::vector<hb_variation_t> variations;
    for (const auto& axis : axes) variations.push_back({axis.axis, axis.value});
    hb_font_set_variations(font.get(), variations.data(), unsigned(variations.size()));
    return font;
}

}  // namespace

// With a relative, the file isn't read again and the font's own typeface isn't looked at, so both
// have to be of the same typeface and variation.
word_shaper::word_shaper(const SkFont& font, const font_features& features, const word_shaper* relative)
    : font_(font),
      features_(features),
      typeface_(relative ? relative->typeface_ : read(*font.getTypeface())),
      sized_(hb_font_create_sub_font(typeface_.get()), hb_font_destroy),
      buffer_(hb_buffer_create(), hb_buffer_destroy) {
    // The sized font owns the measured_font and deletes it at its own end.
    hb_font_set_funcs(sized_.get(), measured_font::functions(), new measured_font(font),
                      [](void* data) { delete static_cast<measured_font*>(data); });
    // Otherwise the parent's scale would hold, and kerning would come in font units beside
    // advances in 65536ths.
    hb_font_set_scale(sized_.get(), to_units(font.getSize()), to_units(font.getSize()));
}

// Appends to what the array already holds, with places counted from the beginning of this word,
// and returns the word's width.
float word_shaper::shape(std::u16string_view word, tool::array<word_glyph>& out) const {
    static const hb_language_t any_language = hb_language_from_string("und", -1);
    auto script_of = [&](size_t at) { return hb_unicode_script(hb_unicode_funcs_get_default(), word[at]); };
    auto is_shared = [](hb_script_t s) { return s == HB_SCRIPT_COMMON || s == HB_SCRIPT_INHERITED; };
    std::vector<hb_feature_t> features;
    for (const font_feature& f : features_)
        features.push_back({f.name, uint32_t(f.value), HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END});
    float x = 0;
    for (size_t start = 0, end; start < word.size(); start = end) {
        // Each script by itself. Digits, signs and punctuation go with any.
        hb_script_t script = script_of(start);
        for (end = start + 1; end < word.size(); ++end) {
            const hb_script_t next = script_of(end);
            // A run that begins with shared characters takes the first real script it meets: "1a"
            // is one Latin run, while "a1б" becomes "a1" and "б".
            if (is_shared(script))
                script = next;
            else if (next != script && !is_shared(next))
                break;
        }
        hb_buffer_clear_contents(buffer_.get());
        hb_buffer_set_cluster_level(buffer_.get(), HB_BUFFER_CLUSTER_LEVEL_MONOTONE_CHARACTERS);
        // HarfBuzz gets the whole word and the range in it, so it sees the neighbours across a
        // change of script, and clusters count from the start of the word rather than of the run.
        hb_buffer_add_utf16(buffer_.get(), reinterpret_cast<const uint16_t*>(word.data()), int(word.size()),
                            unsigned(start), int(end - start));
        hb_buffer_set_direction(buffer_.get(), HB_DIRECTION_LTR);
        hb_buffer_set_script(buffer_.get(), script == HB_SCRIPT_INHERITED ? HB_SCRIPT_COMMON : script);
        hb_buffer_set_language(buffer_.get(), any_language);
        hb_shape(sized_.get(), buffer_.get(), features.data(), unsigned(features.size()));

        unsigned count = 0;
        const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer_.get(), &count);
        const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer_.get(), nullptr);
        for (unsigned g = 0; g < count; ++g) {
            const SkPoint offset = {float(places[g].x_offset) / unit, -float(places[g].y_offset) / unit};
            // The cluster is kept in 16 bits, so a word has to be shorter than 65536 units. The
            // offset shifts only this glyph; the next one follows from the advance alone.
            out.push({SkGlyphID(glyphs[g].codepoint), uint16_t(glyphs[g].cluster), x, offset});
            x += float(places[g].x_advance) / unit;
        }
    }
    return x;
}

}  // namespace html
