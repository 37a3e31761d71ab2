/*
 * Turns computed styles into what Skia's paragraph library takes: text styles, font features, and
 * the alignment and line limits of a block. Font size and line height come from the same two
 * helpers for measuring and for painting, so that a line is as high as its text expects. Colours
 * aren't written into a text style. Each one is registered as an ink, and its number is handed on
 * as a paint id or disguised as a colour, with lengths such as a stroke's width added to the ink
 * as its measure. Inks must therefore be added before their measures are set.
 */
#include "layout/text/text_styles.h"

#include "dom/element.h"
#include "foundation/text_convert.h"
#include "graphics/skia/skia_access.h"
#include "graphics/skia/system_fonts.h"
#include "layout/baselines.h"
#include "layout/paint/list_markers.h"
#include "layout/svg/svg_lengths.h"
#include "layout/text/inline_frames.h"
#include "layout/text/text_directions.h"
#include "layout/text/text_fonts.h"
#include "layout/text/text_looks.h"
#include "layout/text/text_painter.h"
#include "style/effects/shadow.h"
#include "style/first_text.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"
#include "style/style_bag.h"
#include "style/style_codes.h"
#include "view/view.h"

#include "include/core/SkData.h"

namespace html {

using namespace skia::textlayout;

namespace {

// Used for text without a line height of its own, as a multiple of the font size.
constexpr float normal_line_height = 1.2f;
// The library takes 0 for no line height of its own.
constexpr float least_line_height = 0.001f;
// With size 0, a line height in pixels would make the line infinitely high.
constexpr float least_font_size = 0.01f;

// Takes the vertical result, which counts where a length differs by direction.
float to_px(view& v, const element& e, const size_v& length) { return pixels(v, e, length).y(); }

float font_size_of(view& v, const element& e, const style& s) {
    // Never 0, because line heights and thicknesses are divided by sizes that start here.
    return std::max(to_px(v, e, s.font_size), least_font_size);
}

// As a share of the font's size.
float line_height_of(view& v, const element& e, const style& s, float font_size) {
    if (!s.line_height.is_defined() || s.line_height.is_auto()) return normal_line_height;
    // 150 percent gives 1.5, and so does a height of 30 pixels with a font of 20. A height of 0
    // becomes the least share instead, since the library would read 0 as not set.
    const float share =
        s.line_height.is_percent() ? float(s.line_height.number() / 100) : to_px(v, e, s.line_height) / font_size;
    return std::max(least_line_height, share);
}

// Of the lines that the library draws where no thickness is given.
float natural_line_thickness(const style& s, float font_size) {
    const SkFontMetrics& font = text_fonts::of_thread().find(s, font_size).metrics;
    SkScalar thickness = 0;
    // The font's strikeout thickness counts only if the text is struck through and has no other
    // line as well. Otherwise the underline's is taken, and a font that has none gets a fourteenth
    // of its size: 1 pixel at 14.
    if (s.text_decoration_line.code() == text_decoration::line_through && font.hasStrikeoutThickness(&thickness) &&
        thickness > 0)
        return thickness;
    return font.hasUnderlineThickness(&thickness) && thickness > 0 ? thickness : font_size / 14;
}

// Whose lines run along the text: all that lies in an underlined element has one line, whatever its fonts.
element& find_decorated(const element& block, element& e, const style& s) {
    element* found = &e;
    // Climbs as long as the parent has the same lines and stops at the block or at an element with
    // a box of its own. The element it starts from may have a box, as its surroundings still
    // count.
    while (found != &block && (found == &e || !found->has_box())) {
        element* around = found->style_parent();
        if (!around || !(around->used_style().text_decoration_line == s.text_decoration_line)) break;
        found = around;
    }
    return *found;
}

void set_decoration(view& v, const element& block, element& e, const style& s, float font_size, text_inks& inks,
                    int ink, TextStyle& out) {
    // The order is that of the style codes, which serve as an index below. Codes out of range are
    // clamped to the nearest entry.
    constexpr TextDecorationStyle styles[] = {TextDecorationStyle::kSolid, TextDecorationStyle::kDouble,
                                              TextDecorationStyle::kDotted, TextDecorationStyle::kDashed,
                                              TextDecorationStyle::kWavy};
    constexpr float least_thickness = 0.01f;
    const TextDecorationStyle look = styles[std::clamp(s.text_decoration_style.or_default(), 0, 4)];
    // The three lowest bits are underline, overline and line-through in the library's own
    // numbering.
    out.setDecoration(TextDecoration(s.text_decoration_line & 7));
    out.setDecorationMode(TextDecorationMode::kThrough);
    out.setDecorationStyle(look);
    out.setDecorationColor(text_painter::as_color(ink));

    element& decorated = find_decorated(block, e, s);
    const bool is_within = &decorated != &e, has_thickness = !s.text_decoration_thickness.is_undefined_or_auto();
    if (is_within || has_thickness) {
        const style& around = decorated.used_style();
        const float thickness = has_thickness ? to_px(v, e, s.text_decoration_thickness)
                                              : natural_line_thickness(around, font_size_of(v, decorated, around));
        // The library multiplies the thickness natural to this text's font, so the wanted one is
        // divided by it. If the decorated element's font asks for 2 pixels and this one's for 1,
        // the factor is 2, and the line keeps its thickness across both fonts.
        const float share = thickness / natural_line_thickness(s, font_size);
        out.setDecorationThicknessMultiplier(std::max(share, least_thickness));
    }
    // The shift of the decorated element counts only if that is an inline element within the
    // block. For the block itself, or one with its own box, the line starts from 0.
    const bool is_in_line = &decorated != &block && !decorated.has_box();
    // Lowered text isn't crossed by the line.
    const float own_shift = out.getBaselineShift(),
                shift = std::max(is_in_line ? layout::get_seen_shift(v, block, decorated) : 0, own_shift);
    // From here on the height of the line is decided. An underline offset of 3 with a shift of 2
    // gives a measure of 5, and the text's own shift is passed along separately. If neither an
    // offset nor a shift nor a surrounding element calls for it, the ink gets no measure.
    const bool is_solid = look == TextDecorationStyle::kSolid;
    const size_v& gap = s.rare_text->underline_offset;
    if (!gap.is_undefined_or_auto())
        inks.set_measure(ink, to_px(v, e, gap) + shift, own_shift);
    else if (own_shift || (is_within && is_solid))  // the others are where their own text has them
        inks.set_measure(ink, shift + (is_solid ? 1 : 0), own_shift);
}

bool has_letter_spacing(const style& s) { return s.letter_spacing.is_defined() && !s.letter_spacing.is_zero(); }

// Those that change the glyphs of the font, by their names of four letters.
template <class Add>
void each_feature(const style& s, Add&& add) {
    const rare_text_style& rare = *s.rare_text;
    // Letters that stand apart don't grow together.
    if (has_letter_spacing(s)) add("liga", 0), add("clig", 0);
    // Each bit switches on the name at the same index, so a value of 5 gives "lnum" and "pnum".
    if (int on = rare.font_variant_numeric.or_default()) {
        constexpr const char* names[] = {"lnum", "onum", "pnum", "tnum", "frac", "afrc", "ordn", "zero"};
        for (size_t bit = 0; bit < std::size(names); ++bit) {
            if (on >> bit & 1) add(names[bit], 1);
        }
    }
    // Written as "liga=0,smcp=1".
    constexpr size_t name_length = 4;
    const tool::string features = tool::utf8::from_wchars(rare.font_features);
    // For "liga=0,smcp=1" the first round adds liga with 0 and drops seven characters, the second
    // adds smcp with 1 and leaves nothing. The number ends at the comma by itself. Text of another
    // form, such as "normal", has no '=' as its fifth character and ends the loop at once.
    for (std::string_view rest = features.view(); rest.size() > name_length && rest[name_length] == '=';) {
        add(rest.substr(0, name_length), std::atoi(rest.data() + name_length + 1));
        rest.remove_prefix(std::min(rest.find(','), rest.size() - 1) + 1);
    }

    // The code is the index, and code 2 gives both "smcp" and "c2sc". Unused places are null and
    // skipped.
    constexpr const char* caps[][2] = {{}, {"smcp"}, {"smcp", "c2sc"}, {"pcap"}, {"pcap", "c2pc"}, {"unic"}, {"titl"}};
    for (const char* feature : caps[std::clamp(s.font_variant_caps.or_default(), 0, 6)]) {
        if (feature) add(feature, 1);
    }
    if (int off = s.font_variant_ligatures.or_default()) {
        // The bits say what is switched off. If any is set, all five features are given: with 1,
        // liga and clig become 0 and the other three 1. Without bits, the font's defaults are left
        // alone.
        for (auto [feature, bit] : {std::pair("liga", 1), {"clig", 1}, {"dlig", 2}, {"hlig", 4}, {"calt", 8}})
            add(feature, !(off & bit));
    }
}

bool has_word_spacing(const style& s) { return s.word_spacing.is_defined() && !s.word_spacing.is_zero(); }

bool has_features(const style& s) {
    // Letter spacing counts as well, since it turns ligatures off.
    if (s.font_variant_caps.or_default() || s.font_variant_ligatures.or_default() || has_letter_spacing(s)) return true;
    if (!s.rare_text.is_set()) return false;
    const rare_text_style& rare = *s.rare_text;
    return rare.font_variant_numeric.or_default() ||
           (!rare.font_features.is_empty() && !(rare.font_features == u"normal"));
}

}  // namespace

SkFontStyle font_style_of(const style& s) {
    constexpr SkFontStyle::Slant slants[] = {SkFontStyle::kUpright_Slant, SkFontStyle::kItalic_Slant,
                                             SkFontStyle::kOblique_Slant};
    return {s.font_weight.or_default(SkFontStyle::kNormal_Weight), SkFontStyle::kNormal_Width,
            slants[std::clamp(s.font_style.or_default(), 0, 2)]};
}

font_features font_features_of(const style& s) {
    font_features all;
    // Plain text leaves here with an empty list, before any strings are converted.
    if (!has_features(s)) return all;
    each_feature(s,
                 [&](std::string_view n, int value) { all.push({SkSetFourByteTag(n[0], n[1], n[2], n[3]), value}); });
    return all;
}

static std::vector<SkString> font_families_of(const style& s) {
    std::vector<SkString> families;
    for (const tool::string& family : xskia::font_family_list(s.font_family)) families.emplace_back(family.c_str());
    // The list is never empty: without a family in the style, the font of the user interface is
    // used.
    if (families.empty()) families.emplace_back(xskia::default_ui_family().c_str());
    return families;
}

bool has_subpixel_text(const style& s) {
    constexpr int snaps_to_pixels = 1;
    return s.font_rendering_mode != snaps_to_pixels;
}

bool has_fixed_line_height(const style& s) {
    static const size_v normal(length_unit::percent, 120'000);  // as style sheets are read
    // The line height called normal here counts as not fixed, just like auto or none at all.
    return !s.line_height.is_undefined_or_auto() && !(s.line_height == normal);
}

text_measures measure_text_style(view& v, const element& block, element& e, const style& s, text_fonts& fonts) {
    text_measures out;
    // The shift moves the text up or down against the baseline of the block. Positive values go
    // down, as in Skia's metrics.
    const float size = font_size_of(v, e, s), shift = layout::get_baseline_shift(v, block, e);
    const text_font& font = fonts.find(s, size);
    out.font = font.known_as;
    if (s.letter_spacing.is_defined()) out.spacing = to_px(v, e, s.letter_spacing);
    if (has_word_spacing(s)) out.word_spacing = to_px(v, e, s.word_spacing);
    out.wraps = s.text_wraps();
    out.breaks_spaces = s.white_space == white_space::break_spaces;
    out.breaks_anywhere = s.word_break == word_break::break_all || s.rare_text->line_break == line_break::anywhere;
    out.keeps_words = s.word_break == word_break::keep_all;

    const SkFontMetrics& m = font.metrics;
    // The ascent is negative in Skia, so above is too, and half of the leading goes to each side.
    float above = float(m.fAscent - m.fLeading * 0.5), below = float(m.fDescent + m.fLeading * 0.5);
    // Half of what the line height has beyond the font's own, negative if it is less. With an
    // ascent of -15, a descent of 5, size 16 and line height 1.5, it is (24 - 20) / 2 = 2, so the
    // line reaches from -17 to 7 and is 24 high.
    const float extra = (line_height_of(v, e, s, size) * size - (below - above)) / 2;
    // Only elements within the block can ask to stand at an edge of the line. The block's own text
    // sits on the baseline.
    if (&e != &block) out.edge = layout::get_line_edge(e);
    above += shift - extra;
    below += shift + extra;
    out.height = line_height{above, below, 0, m.fAscent + shift, m.fDescent + shift}.on_pixels();
    return out;
}

int get_own_line_height(view& v, element& e) {
    // The element is passed as its own block, so no line edge is looked up for it.
    return int(measure_text_style(v, e, e, e.used_style(), text_fonts::of_thread()).height.height());
}

float hyphen_width_of(view& v, element& e) {
    const style& s = e.used_style();
    // The length is wanted in bytes, not in UTF-16 units, hence the factor.
    return text_fonts::of_thread()
        .find(s, font_size_of(v, e, s))
        .font.measureText(hyphen.data(), hyphen.size() * sizeof(char16_t), SkTextEncoding::kUTF16);
}

SkFontMetrics font_metrics_of(view& v, element& e) {
    const style& s = e.used_style();
    return text_fonts::of_thread().find(s, font_size_of(v, e, s)).metrics;
}

// Frames are painted with the background of their element, which elements within it have taken from it.
static bool is_in_frame(const element& e, const element& block) {
    const color_v& background = e.used_style().background_color;
    // Goes up through inline elements only. If one with a frame is reached while the background
    // stays the same, the frame has painted it already. A different background on the way belongs
    // to an element inside the frame and has to be painted with the text.
    for (const element* at = &e; at && at != &block && at->used_style().display == display::inline_;
         at = at->style_parent()) {
        if (!(at->used_style().background_color == background)) return false;
        if (has_frame(at->used_style())) return true;
    }
    return false;
}

TextStyle make_text_style(view& v, const element& block, const text_look& look, text_inks& inks) {
    element& e = *look.of;
    // The handle keeps the style alive while it is read here, and every ink is given the same one.
    const tool::handle<const style> built = look.style_in(v);
    const style& s = *built;
    auto ink = [&](text_inks::role what, int index = 0) { return inks.add(e, look.marks, built, what, index); };
    const float font_size = font_size_of(v, e, s);

    TextStyle out;
    const int letters = ink(text_inks::role::text);
    out.setForegroundPaintID(letters);
    // The width is stored with the ink of the letters, while the stroke gets an ink of its own for
    // its colour. An SVG stroke is looked at only if there is no text stroke, and it is 1 unit
    // wide if no width is given.
    if (s.rare_text.is_set() && s.rare_text->text_stroke_width.is_defined()) {
        inks.set_measure(letters, to_px(v, e, s.rare_text->text_stroke_width));
        ink(text_inks::role::stroke);
    } else if (s.svg.is_set() && s.svg->stroke.is_defined() && e.is_inside_svg()) {
        const size_v& width = s.svg->stroke_width;
        inks.set_measure(letters, v.dips_to_pixels_f(width.is_defined() ? svg::to_units(v, e, width) : 1, 0).x);
        ink(text_inks::role::stroke);
    }
    // The block paints its own background, but not that of marks. Without a box, there is none.
    const bool has_box = &e != &block && e.used_style().display != display::contents;
    // A background that differs from the one in the element's used style comes from a mark, so it
    // is painted even in the block's own text and within frames.
    const bool paints_background =
        (has_box && !is_in_frame(e, block)) || !(s.background_color == e.used_style().background_color);
    if (paints_background && s.background_color.is_defined()) {
        const int background = ink(text_inks::role::background);
        const SkFontMetrics& font = text_fonts::of_thread().find(s, font_size).metrics;
        // The height of the band is rounded in two parts: an ascent of 14.6 and a descent of 4.4
        // give 15 + 4 = 19.
        inks.set_measure(background, std::round(-font.fAscent) + std::round(font.fDescent));
        out.setBackgroundPaintID(background);
    }
    out.setFontSize(font_size);
    out.setFontStyle(font_style_of(s));
    out.setFontFamilies(font_families_of(s));
    out.setFontEdging(SkFont::Edging::kSubpixelAntiAlias);
    out.setSubpixel(has_subpixel_text(s));

    // The library heeds the height only with the override set. Half leading spreads the rest
    // evenly above and below, which is what measure_text_style reckons with.
    out.setHeight(line_height_of(v, e, s, font_size));
    out.setHeightOverride(true);
    out.setHalfLeading(true);
    // Must be set before the decoration, because set_decoration reads the shift back from the text
    // style.
    out.setBaselineShift(layout::get_seen_shift(v, block, e));
    if (s.letter_spacing.is_defined()) out.setLetterSpacing(to_px(v, e, s.letter_spacing));
    if (has_word_spacing(s)) out.setWordSpacing(to_px(v, e, s.word_spacing));
    out.setLocale(SkString(tool::utf8::from_wchars(e.lang()).c_str()));
    each_feature(s, [&](std::string_view name, int value) { out.addFontFeature(SkString(name), value); });

    if (s.text_decoration_line.or_default()) {
        // The ink is added before the call, as the function needs its number both for the colour
        // and for the measure.
        set_decoration(v, block, e, s, font_size, inks, ink(text_inks::role::decoration), out);
    }
    int index = 0;
    // The list ends at null or at an entry that says none. The index tells the inks of several
    // shadows apart, counted from 0 in the order of the style.
    for (const shadow_def* shadow = s.text_shadow.get(); shadow && !shadow->is_none(); shadow = shadow->next.get()) {
        float radius = std::max(0.0f, to_px(v, e, shadow->blur));
        SkPoint offset{to_px(v, e, shadow->x), to_px(v, e, shadow->y)};
        if (offset.isZero() && radius <= 0) offset.fX = 0.001f;  // Skia leaves out those right under the text
        out.addShadow(
            {text_painter::as_color(ink(text_inks::role::shadow, index++)), offset, xskia::shadow_sigma(radius)});
    }
    return out;
}

// True if small capitals have to be made from scaled letters, because the font doesn't bring any.
// Other kinds of capitals are left to the font features.
bool makes_small_capitals(view& v, const element& e, const style& s) {
    if (s.font_variant_caps.or_default() != font_variant_caps::small) return false;
    const sk_sp<SkTypeface> face = text_fonts::of_thread().find(s, font_size_of(v, e, s)).font.refTypeface();
    const sk_sp<SkData> features = face ? face->copyTableData(SkSetFourByteTag('G', 'S', 'U', 'B')) : nullptr;
    // Without a table of substitutions the text to search is empty, so the feature counts as
    // missing. Otherwise its tag is looked for in the raw bytes of the table.
    const std::string_view all =
        features ? std::string_view(static_cast<const char*>(features->data()), features->size()) : std::string_view();
    return all.find("smcp") == all.npos;
}

tool::handle<const style> boxed_letter_style(view& v, element& block) {
    tool::handle<style> s = new style;
    // The block's style is inherited first and the rules for the first letter are laid over it.
    // The display comes last, because it depends on whether those rules make the letter float and
    // must override what they say.
    s->inherit_from(v, block, block.used_style());
    apply_first_text_rules(v, block, mark_set(mark_registry::first_letter()), *s);
    s->display = s->get_float() ? display::block : display::inline_block;
    s->flow = flow_code::text;
    return s;
}

float text_indent_of(view& v, element& block, int width) {
    const size_v& indent = block.used_style().text_indent;
    // The first line of a list item may have to make room for its marker.
    element* item = &block;
    // The text may lie in boxes made by the layout inside the list item. It climbs through them
    // only as long as each is the first in its parent, since the marker stands beside the first
    // line alone.
    while (item->is_synthetic() && item->layout_parent() && item->layout_parent()->layout().items.at(0) == item)
        item = item->layout_parent();
    // Marker room and indent add up: 20 pixels of room and an indent of 10 percent in a width of
    // 300 give 50.
    return float(get_inside_marker_room(v, *item)) + (indent.is_defined() ? pixels(v, block, indent, width).x() : 0);
}

line_rules make_line_rules(view& v, element& block) {
    const style& s = block.used_style();
    line_rules rules;
    rules.wraps = s.text_wraps();
    // On paper nobody can scroll to what sticks out, so long words are split there in any case.
    rules.splits_words = s.word_wrap.or_default() != overflow_wrap::normal || s.word_break == word_break::break_word ||
                         v.is_print_view();
    rules.from_right = begins_at_right(block);
    rules.is_written_in = block.tag == tag::textarea || block.tag == tag::plaintext;
    const TextAlign start = rules.from_right ? TextAlign::kRight : TextAlign::kLeft;
    // Start and end depend on the direction of the text, left and right don't. Codes not listed
    // are treated as start.
    auto align_of = [&](int code) {
        switch (code) {
            case text_align::center: return TextAlign::kCenter;
            case text_align::justify: return TextAlign::kJustify;
            case text_align::left: return TextAlign::kLeft;
            case text_align::right: return TextAlign::kRight;
            case text_align::end: return rules.from_right ? TextAlign::kLeft : TextAlign::kRight;
            default: return start;
        }
    };
    rules.align = align_of(s.text_align.or_default(text_align::start));
    // The last line of justified text isn't stretched but goes to the start. An alignment set for
    // last lines goes before this, and may well be justify.
    rules.last_align = rules.align == TextAlign::kJustify ? start : rules.align;
    if (const int last = s.rare_text->text_align_last.or_default()) rules.last_align = align_of(last);
    // Only one of the three limits applies: a given number of lines first, then a single line for
    // the horizontal ellipsis, then as many as fit the greatest height.
    if (s.line_clamp.is_set()) {
        rules.ellipsis = true;
        rules.max_lines = s.line_clamp;
    } else if (s.has_horizontal_ellipsis()) {
        rules.ellipsis = true;
        rules.max_lines = 1;
    } else if (s.has_vertical_ellipsis()) {
        float font_size = font_size_of(v, block, s);
        // At least 1 pixel, so that a tiny line height doesn't make the number of lines explode.
        float line = std::max(1.0f, line_height_of(v, block, s, font_size) * font_size);
        rules.ellipsis = true;
        // Only whole lines count: a greatest height of 100 with lines of 24 leaves 4. One line
        // stays even if not a single one fits.
        rules.max_lines = std::max(1, int(to_px(v, block, s.max_height) / line));
    }
    return rules;
}

}  // namespace html
