/*
 * Sets the font and alignment of a drawing context, and draws and measures texts with them. The
 * surface holds the text style; from that style drawing_memory lays out the text, and drawing and
 * measuring share the result. Layouts count device pixels while scripts give page units, so
 * offset_of works in pixels and pixels_to_dips converts. A plain colour replays recorded letters
 * directly; a brush or another blend mode goes through a layer. A laid out text is valid until the
 * next call for one, so it has to be used up first.
 */
#include "script/graphics/text_drawing.h"

#include "css/keyword_tables.h"
#include "foundation/text_format.h"
#include "graphics/skia/skia_access.h"
#include "graphics/skia/skia_brushes.h"
#include "graphics/skia/skia_drawing.h"
#include "script/context_parts.h"
#include "script/graphics/graphics_members.h"
#include "script/graphics/text_class.h"
#include "style/style_codes.h"
#include "view/own_fonts.h"
#include "view/view.h"

#include "include/core/SkCanvas.h"
#include "include/core/SkPicture.h"
#include "include/core/SkPictureRecorder.h"

namespace qjs {

namespace {

using gool::argb, gool::pointf, gool::rectf;
using style_handle = tool::handle<const html::style>;

drawing_memory& memory_of(const xcontext& c) { return context::of(c).parts().drawn; }

// ---- The font. The surface keeps its style, with its states.

// A canvas that stands in no page yet writes as the page does.
style_handle style_of_font(const xcontext& c, const drawing_context& on, tool::wchars font = {}) {
    const tool::handle<html::view> v = on.view();
    tool::handle<html::element> e = on.element();
    // An element without a document borrows the root of the view, so that fonts resolve against
    // the page's styles. Null comes back when view or element is missing.
    if (v && e && !e->get_document()) e = v->root();
    return v && e ? memory_of(c).text_style(*v, *e, font) : nullptr;
}

style_handle text_style(const xcontext& c, drawing_context& on) {
    gool::graphics& g = *on.surface();
    // The style is made at its first use and then stays on the surface. It can still be null
    // afterwards, when no style could be made, and callers check for that. They also check the
    // surface before coming here, as it is dereferenced at once.
    if (!g.text_style()) g.set_text_style(style_of_font(c, on));
    return g.text_style();
}

// What is no font changes nothing.
void set_font(const xcontext& c, drawing_context& on, tool::wchars font) {
    // An empty name is refused here, because style_of_font takes an empty font as its default
    // argument, the one text_style uses for the initial style. A name that yields no style leaves
    // the old one in place.
    const style_handle named = on.surface() && !font.is_empty() ? style_of_font(c, on, font) : nullptr;
    if (named) on.surface()->set_text_style(named);
}

tool::ustring font(const xcontext& c, drawing_context& on) {
    const style_handle s = on.surface() ? text_style(c, on) : nullptr;
    tool::ustring text;
    if (!s) return text;
    // Parts are joined by single spaces and empty ones are skipped. Weight 700 with the default
    // style, no size and the family Arial reads "700 Arial"; weight 400 is left out.
    auto add = [&](const tool::ustring& part) {
        if (!part.is_empty()) text += text.is_empty() ? part : u" " + part;
    };
    constexpr int normal_weight = 400;
    const int weight = s->font_weight.or_default(normal_weight);
    if (weight != normal_weight) add(tool::wformat("%d", weight));
    if (int(s->font_style.or_default())) add(html::css_keywords::font_style.name_of(int(s->font_style.or_default())));
    if (s->font_size.is_defined()) add(s->font_size.to_string());
    add(html::without_own_fonts(s->font_family));
    return text;
}

}  // namespace

drawing_memory::laid_out_text* lay_out_text(const xcontext& c, drawing_context& on, tool::wchars text) {
    const tool::handle<html::view> v = on.view();
    const tool::handle<html::document> page = c.document();
    // The surface is tested before text_style, which needs it. A result that isn't null thus tells
    // callers that surface, view and style exist.
    const style_handle style = on.surface() && v && page ? text_style(c, on) : nullptr;
    return style ? &memory_of(c).text(*v, *page, style, text) : nullptr;
}

namespace {

// ---- Its place

using alignment = keyword_in<html::css_keywords::text_align>;
using html::vertical_align;

alignment text_align(drawing_context& on) { return {on.text_align}; }
// An unknown word resets the alignment to code 0; it doesn't keep the former one.
void set_text_align(drawing_context& on, alignment word) { on.text_align = word.is_unknown() ? 0 : word.code; }

// The words of the web that style sheets don't have.
constexpr tool::keyword web_words[] = {{vertical_align::baseline, u"alphabetic"},
                                       {vertical_align::top, u"hanging"},
                                       {vertical_align::bottom, u"ideographic"}};
constexpr tool::keyword_table web_baselines{u"text-baseline", web_words};

keyword_in<html::css_keywords::vertical_align> text_baseline(drawing_context& on) { return {on.text_baseline}; }
void set_text_baseline(drawing_context& on, tool::wchars word) {
    // The words of style sheets are looked up first, then those of the web. Only the code is
    // stored, so "hanging" reads back as the style sheets' word for top. An unknown word gives
    // code 0.
    const tool::keyword* known = html::css_keywords::vertical_align.find(word);
    if (!known) known = web_baselines.find(word);
    on.text_baseline = known ? known->code : 0;
}

// Of the text's box, from the point that it is drawn at.
pointf offset_of(const drawing_context& on, const drawing_memory::laid_out_text& text, bool is_rtl) {
    // In pixels of the layout. A text 80 wide and 20 high, set to center and middle, gets (-40,
    // -10). Values without a case of their own, such as left and top, leave the corner at the
    // drawing point. With start and end the side depends on the direction: start is -80 in a text
    // from right to left, and 0 otherwise.
    const float width = float(text.size.width), height = float(text.size.height);
    pointf offset;
    switch (on.text_align) {
        case html::text_align::center: offset.x = -width / 2; break;
        case html::text_align::right: offset.x = -width; break;
        case html::text_align::start: offset.x = is_rtl ? -width : 0; break;
        case html::text_align::end: offset.x = is_rtl ? 0 : -width; break;
    }
    switch (on.text_baseline) {
        case vertical_align::middle:
        case vertical_align::text_middle: offset.y = -height / 2; break;
        case vertical_align::bottom:
        case vertical_align::text_bottom: offset.y = -height; break;
        case vertical_align::baseline: offset.y = -float(text.baseline); break;
    }
    return offset;
}

// ---- Drawing

// What the layout draws in one colour. Layouts keep the glyphs of few texts; with these, a frame with thousands is
// drawn as quickly as it was the first time.
class colored_letters final : public tool::resource_x<colored_letters> {
public:
    // The letters are recorded at the origin, so one picture serves every place. The recorded area
    // reaches one text height beyond the box on each side: 80 by 20 becomes 120 by 60.
    colored_letters(gool::text_layout& text, argb color) : color(color) {
        const gool::size size = text.get_size();
        const gool::rect ink = gool::rect::at({}, size).inflated(size.height);  // letters may reach out of their box
        SkPictureRecorder recorder;
        const auto g = tool::make_handle<xskia::graphics>(*recorder.beginRecording(xskia::to_sk(ink)), true);
        g->clip_box = ink;
        g->draw_text(text, 0, 0, color);
        picture = recorder.finishRecordingAsPicture();
    }
    const argb color;
    sk_sp<SkPicture> picture;
};

void draw_letters(gool::graphics& g, drawing_memory::laid_out_text& text, pointf at, argb color) {
    auto* letters = static_cast<colored_letters*>(text.letters.get());
    // One picture is kept per laid out text, with its colour baked in. Another colour replaces it,
    // so a text drawn in two colours by turns is recorded anew each time.
    if (!letters || letters->color != color) text.letters = letters = new colored_letters(*text.layout, color);
    const SkMatrix matrix = SkMatrix::Translate(at.x, at.y);
    xskia::canvas_of(g)->drawPicture(letters->picture, &matrix, nullptr);
}

// A composite of no_int means that none has been set, which counts as plain.
bool blends_plainly(const drawing_context& on) {
    const auto how = gool::composite(on.now.composite);
    return on.now.composite == no_int || how == gool::composite::normal || how == gool::composite::source_over;
}

// Drawn on a layer of its own, the text is a stencil for the brush, and blended as a whole.
template <class Draw>
void draw_blended(const drawing_context& on, gool::graphics& g, const rectf& box, Draw&& draw_in) {
    // The margin matches the one in colored_letters, here in page units, so that letters reaching
    // out of their box get the brush too.
    const rectf ink = box.inflated(box.height());
    SkCanvas& canvas = *xskia::canvas_of(g);
    const SkRect bounds = xskia::to_sk(ink);
    SkPaint blend;
    if (!blends_plainly(on)) blend.setBlendMode(xskia::blend_mode(gool::composite(on.now.composite)));
    // Some modes change pixels where the text has none. Bounds would cut their effect off at the
    // text, so in a picture of its own such a mode gets a layer without them.
    const bool is_local = !static_cast<xskia::graphics&>(g).is_own_picture ||
                          !xskia::blends_surroundings(gool::composite(on.now.composite));
    const int outside = canvas.saveLayer(is_local ? &bounds : nullptr, &blend);
    // The colour is of no account, since source_in takes only the coverage of the letters. It has
    // to be opaque, or the brush would come out fainter.
    draw_in(argb::black);
    {
        // The guard ends before the layer is put down, so source_in holds for this rectangle
        // alone. It keeps the brush where the letters are and clears the rest of the layer.
        gool::state_guard state(g);
        g.set_composite(gool::composite::source_in);
        g.rectangle(ink, gool::paint_mode::fill);
    }
    // This lays the finished layer on the canvas with the blend mode given to saveLayer.
    canvas.restoreToCount(outside);
}

same_object draw_text(const xcontext& c, drawing_context& on, tool::wchars text, float x, float y,
                      std::optional<float> /*most_width*/) {
    gool::graphics* g = on.surface();
    // Coordinates that are NaN or infinite draw nothing. Past the return below, g isn't null and
    // has a text style, because lay_out_text yields null without them.
    auto* laid_out = std::isfinite(x) && std::isfinite(y) ? lay_out_text(c, on, text) : nullptr;
    if (!laid_out) return {};
    const pointf offset = offset_of(on, *laid_out, g->text_style()->direction.or_default() == html::direction::rtl);
    const pointf unit = on.view()->pixels_to_dips(1, 1);
    auto draw_in = [&](argb color) {
        const gool::affine_t before = g->transform();
        // Letters are scaled from pixels to page units, then moved to x and y. At 144 pixels per
        // inch the unit is 2/3, so an offset of -30 pixels moves them by -20. The transform is put
        // back right after, since draw_blended fills its rectangle in the coordinates of the page.
        g->multiply_transform({unit.x, 0, 0, unit.y, x, y});
        draw_letters(*g, *laid_out, offset, color);
        g->set_transform(before);
    };

    const gool::color color(g->fill_color());
    if (color.alpha() && blends_plainly(on)) {
        // Opacity has to go into the colour, as the recorded picture is replayed without a paint:
        // alpha 200 at opacity 0.5 becomes 100. A new opacity therefore means a new recording.
        draw_in(color.with_alpha(uint8_t(std::lround(float(color.alpha()) * on.now.opacity))).to_argb());
    } else if (color.alpha() || g->fill_brush()) {
        // The box of the text in page units, which draw_blended needs for its layer. With a colour
        // of alpha 0 and no brush, nothing is drawn.
        const pointf at{x + offset.x * unit.x, y + offset.y * unit.y};
        const gool::sizef extent{float(laid_out->size.width) * unit.x, float(laid_out->size.height) * unit.y};
        draw_blended(on, *g, rectf::at(at, extent), draw_in);
    }
    return {};
}

// Null without a page.
std::optional<text_metrics> measure_text(const xcontext& c, drawing_context& on, tool::wchars text) {
    const tool::handle<html::view> v = on.view();
    const tool::handle<html::document> page = c.document();
    const style_handle style = on.surface() && v && page ? text_style(c, on) : nullptr;
    if (!style) return {};
    const auto& laid_out = memory_of(c).text(*v, *page, style, text);
    const pointf offset = offset_of(on, laid_out, style->direction.or_default() == html::direction::rtl);
    const pointf unit = v->pixels_to_dips(1, 1);
    const gool::font::metrics& font = laid_out.font->get_metrics();
    // The edges use the same offset as drawing, so the box is relative to the given point: offset
    // -40, width 80 and unit 0.5 give -20 to 20. The width is the layout's natural one, and 0 for
    // an empty text.
    return text_metrics{.box = {offset.x * unit.x, offset.y * unit.y, (offset.x + float(laid_out.size.width)) * unit.x,
                                (offset.y + float(laid_out.size.height)) * unit.y},
                        .width = text.is_empty() ? 0 : laid_out.layout->natural_width() * unit.x,
                        .font_ascent = font.ascent * unit.y,
                        .font_descent = font.descent * unit.y};
}

constinit const auto members_of_texts = members<of_context>(
    accessor<font, set_font>("font", listed), accessor<text_align, set_text_align>("textAlign", listed),
    accessor<text_baseline, set_text_baseline>("textBaseline", listed), method<draw_text>("fillText", 4),
    method<draw_text>("strokeText", 4), method<measure_text>("measureText", 1));

}  // namespace

const member_rows text_drawing_members = members_of_texts;

}  // namespace qjs
