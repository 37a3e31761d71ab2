// What the scripts of a page draw again with each frame: colours and fonts by their text, and laid-out texts.
#pragma once

#include "layout/text/text_layout.h"
#include "script/graphics/recent_items.h"
#include "style/color_value.h"
#include "style/computed_style.h"

namespace qjs {

class drawing_memory {
public:
    // As style sheets write it; undefined for what is none, and for what depends on an element.
    const html::color_v& color(tool::wchars text);

    // How texts look on the element in that font: the value of a "font" property, which leaves nothing of the element's
    // own but what it doesn't speak of. Without one, in the element's. Null for what is no font.
    tool::handle<const html::style> text_style(html::view&, html::element&, tool::wchars font = {});

    struct laid_out_text {
        tool::handle<gool::text_layout> layout;
        gool::size size;
        int baseline = 0;  // below its top
        tool::handle<const gool::font> font;
        tool::handle<tool::resource> letters;  // as they were drawn last; script/graphics/text_drawing.cpp
    };
    // In pixels of the view.
    laid_out_text& text(html::view&, html::document&, const tool::handle<const html::style>&, tool::wchars text);

private:
    static laid_out_text lay_out(html::document&, const tool::handle<const html::style>&, const gool::font&,
                                 tool::wchars text);

    // A text, and for fonts and layouts the style that it is seen with.
    struct key {
        tool::ustring text;
        tool::handle<const html::style> style;
    };
    struct wanted {
        tool::wchars text;
        const html::style* style = nullptr;
    };
    struct hash {
        using is_transparent = void;
        size_t operator()(const wanted& w) const {
            return std::hash<std::u16string_view>()(w.text) ^ reinterpret_cast<uintptr_t>(w.style);
        }
        size_t operator()(const key& k) const { return operator()(wanted{k.text, k.style.get()}); }
    };
    friend bool operator==(const key& a, const wanted& b) { return a.style == b.style && a.text == b.text; }
    friend bool operator==(const key& a, const key& b) { return a == wanted{b.text, b.style.get()}; }

    recent_items<key, html::color_v, hash, 512> colors_;
    recent_items<key, tool::handle<const html::style>, hash, 256> styles_;
    recent_items<key, laid_out_text, hash, 2048> texts_;
    recent_items<key, laid_out_text, hash, 16> long_texts_;
};

}  // namespace qjs
