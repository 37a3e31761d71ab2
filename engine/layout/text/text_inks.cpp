/*
 * Records which element, marks and role each ink number stands for, and turns the numbers into
 * colours when they are asked for. add() remembers the style of the moment; colors() goes through
 * the inks in order, lets style_of() bring each style up to date, picks the colour for the role
 * and makes it as transparent as the inline elements around the text.
 */
#include "layout/text/text_inks.h"

#include "dom/element.h"
#include "style/effects/shadow.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

namespace html {

namespace {

gool::color color_of(const element* owner, const style& s, text_inks::role what, int index) {
    if (s.visibility.or_default() != visibility::visible) return {};
    const color_v text = s.color.is_defined() ? s.color : color_v(gool::color(0, 0, 0));
    color_v color = text;
    switch (what) {
        case text_inks::role::text:
            // The text of a drawing is filled like its shapes.
            if (s.svg->fill.is_defined() && owner && owner->is_inside_svg())
                color = s.svg->fill;
            else if (s.rare_text.is_set())
                color = s.rare_text->text_fill_color.or_default(text);
            break;
        case text_inks::role::background: return s.background_color.to_color();
        case text_inks::role::decoration: color = s.text_decoration_color.or_default(text); break;
        case text_inks::role::stroke:
            color = s.rare_text->text_stroke_color.or_default(text);
            if (s.svg->stroke.is_defined() && owner && owner->is_inside_svg()) color = s.svg->stroke;
            break;
        case text_inks::role::shadow: {
            // Index 2 follows the chain twice. If the present style has fewer shadows than that,
            // the colour stays that of the text.
            const shadow_def* shadow = s.text_shadow.get();
            while (shadow && index--) shadow = shadow->next.get();
            if (shadow) color = shadow->color.or_default(text);
            break;
        }
    }
    const gool::color shown = (color.is_current() ? text : color).to_color();
    if (!s.svg.is_set() || !owner || !owner->is_inside_svg()) return shown;
    return what == text_inks::role::text     ? shown.with_opacity(s.svg->fill_opacity.or_opaque())
           : what == text_inks::role::stroke ? shown.with_opacity(s.svg->stroke_opacity.or_opaque())
                                             : shown;
}

}  // namespace

// Multiplies in whole numbers up the tree and stops at the first element with a box or another
// display: two nested elements of 128 give 128 * 128 / 255 = 64. Without an element it stays 255.
int opacity_in_line(const element* e) {
    int opacity = 255;
    // What floats, is absolute or stands in a row has a box, whatever its "display" says.
    for (; e && !e->has_box() && e->used_style().display == display::inline_; e = e->parent())
        opacity = opacity * e->used_style().opacity.or_opaque() / 255;
    return opacity;
}

int text_inks::add(element& owner, mark_set marks, tool::handle<const style> built, role what, int index) {
    return inks_.push({&owner, marks, owner.used_style_handle(), std::move(built), what, index});
}

// The element may have another colour by now, which its marks leave as it is.
const style& text_inks::style_of(const ink& i, element* owner) {
    // An element that is gone or has no view can't be asked any more, so its text keeps the last
    // style built for it.
    if (!owner || !owner->view()) return *i.built;
    if (i.marks.is_empty()) return owner->used_style();
    // Marks are applied again only after the element's own style has changed; the result is kept
    // in the ink, which is why these fields are mutable.
    if (!(i.of_owner == owner->used_style_handle())) {
        i.of_owner = owner->used_style_handle();
        i.built = owner->mark_style(*owner->view(), i.marks);
    }
    return *i.built;
}

// Ink numbers are positions in this array, so each ink has to add exactly one entry, even where it
// is not to be seen.
tool::array<uint32_t> text_inks::colors(uint32_t of_letters) const {
    tool::array<uint32_t> colors;
    colors.reserve(inks_.size());
    for (const ink& i : inks_) {
        if (of_letters && (i.what == role::text || i.what == role::decoration)) {
            colors.push(of_letters);
            continue;
        }
        if (of_letters && i.what == role::background) {
            colors.push(0);  // whoever gives the letters a colour has painted what is behind them
            continue;
        }
        element* owner = i.owner.get();
        const gool::color color = color_of(owner, style_of(i, owner), i.what, i.index);
        colors.push(uint32_t(color.with_opacity(opacity_in_line(owner)).to_argb()));
    }
    return colors;
}

}  // namespace html
