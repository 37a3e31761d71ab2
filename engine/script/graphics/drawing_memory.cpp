/*
 * Remembers parsed colours, font styles and laid-out texts, so that drawing them again is mostly a
 * lookup. text_style() turns a font text into a style, and that style is part of the key under
 * which text() keeps its layouts. Lookups borrow the text and the style's address; an entry that
 * is added owns both.
 */
#include "script/graphics/drawing_memory.h"

#include "css/css_parser.h"
#include "platform/application.h"
#include "script/graphics/text_class.h"
#include "style/declared_properties.h"
#include "style/evaluation_context.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace qjs {

const html::color_v& drawing_memory::color(tool::wchars text) {
    // Texts that are no colour are remembered, too, and aren't parsed again.
    if (const html::color_v* known = colors_.find(wanted{text})) return *known;
    return colors_.add({text, nullptr}, html::parse_color_text(text));
}

tool::handle<const html::style> drawing_memory::text_style(html::view& v, html::element& e, tool::wchars font) {
    const html::style& around = e.used_style(v);
    // Part of the key, as the same font text looks different on another style. The entry's handle
    // keeps the style alive, so its address can't come to mean another one.
    const tool::handle<const html::style> base = e.used_style_handle();
    if (const auto* known = styles_.find(wanted{font, base.get()})) return *known;
    // The element must be in a document; this isn't checked.
    html::document& page = *e.get_document();
    const tool::handle<html::style> fresh = new html::style;
    if (!font.is_empty()) {
        const auto said = tool::make_handle<html::style_prop_list>();
        html::parse_style_declarations(*said, &page, {}, tool::ustring(u"font:") + font);
        // Null is remembered as well. The lookup above returns it, since it tests whether there is
        // an entry, not what it holds.
        if (said->declarations.is_empty()) return styles_.add({font, base}, nullptr);
        html::element_context context(&v, &page, e, fresh.get());
        said->apply(context, *fresh, html::merge_parts::text, false);
        constexpr int normal_weight = 400;
        // Set before inheriting, so that "20px Arial" on a bold element gives a weight of 400, not
        // the element's.
        if (!fresh->font_weight.is_set()) fresh->font_weight = normal_weight;
        if (!fresh->font_style.is_set()) fresh->font_style = html::font_style::normal;
    }
    fresh->line_height = html::size_v::of(100, html::length_unit::percent);  // its top is that of the letters
    fresh->white_space = html::white_space::pre;
    fresh->display = html::display::block;
    fresh->zoom = 1;  // the picture grows as a whole
    fresh->inherit_from(v, e, around);
    v.application().request_fonts(fresh->font_family, v, page);
    return styles_.add({font, base}, page.styles().intern_style(*fresh));
}

drawing_memory::laid_out_text drawing_memory::lay_out(html::document& page,
                                                      const tool::handle<const html::style>& style,
                                                      const gool::font& font, tool::wchars text) {
    tool::ustring line(text);
    // Each becomes one blank and none is merged, so a return with a line feed leaves two.
    for (char16_t blank : {u'\t', u'\n', u'\f', u'\r'}) line.replace_char(blank, u' ');
    laid_out_text fresh{new gool::text_layout(line, &page), {}, 0, &font, nullptr};
    fresh.layout->use_style(style);
    fresh.size = fresh.layout->get_size();
    const auto lines = fresh.layout->get_lines();
    // Stays 0 when the layout has no lines.
    if (!lines.is_empty()) fresh.baseline = lines[0].top + lines[0].ascent;
    return fresh;
}

drawing_memory::laid_out_text& drawing_memory::text(html::view& v, html::document& page,
                                                    const tool::handle<const html::style>& style, tool::wchars text) {
    need_short_text(text);
    const gool::font& font = v.get_font(*style);  // another one when the view's resolution or its fonts have changed
    const auto find_or_add = [&](auto& texts) -> laid_out_text& {
        laid_out_text* known = texts.find(wanted{text, style.get()});
        // A text known in another font is laid out anew. The entry holds its font, so no later
        // font can have the same address and pass for it.
        return known && known->font == &font ? *known : texts.add({text, style}, lay_out(page, style, font, text));
    };
    // At 2000 letters a layout takes about 40,000 bytes, and 2048 of them would take some 80
    // million; longer ones therefore share a store of 16.
    constexpr size_t long_text = 2000;  // each letter takes twenty bytes
    return text.length() > long_text ? find_or_add(long_texts_) : find_or_add(texts_);
}

}  // namespace qjs
