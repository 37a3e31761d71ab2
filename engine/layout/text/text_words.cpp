#include "layout/text/text_words.h"

#include "graphics/skia/paragraph_fonts.h"

namespace html {

void line_height::add(const line_height& other) {
    above = std::min(above, other.above);
    below = std::max(below, other.below);
    leading = std::max(leading, other.leading);
    font_above = std::min(font_above, other.font_above);
    font_below = std::max(font_below, other.font_below);
}

line_height inline_object::extent() const {
    using skia::textlayout::PlaceholderAlignment;
    float above = 0, below = 0;
    switch (alignment) {
        case PlaceholderAlignment::kBaseline: above = -baseline, below = height - baseline; break;
        case PlaceholderAlignment::kAboveBaseline: above = -height; break;
        case PlaceholderAlignment::kBelowBaseline: below = height; break;
        case PlaceholderAlignment::kTop: above = font_above, below = height + font_above; break;
        case PlaceholderAlignment::kBottom: above = font_below - height, below = font_below; break;
        case PlaceholderAlignment::kMiddle: {
            const float middle = (font_above + font_below) / 2;
            above = middle - height / 2, below = middle + height / 2;
            break;
        }
    }
    return {above, below, 0, above, below};
}

void text_words::add_object(int index, const inline_object& o, std::u16string_view text) {
    const size_t at = size_t(length_);
    if (o.edge_of != inline_object::edge::none) {
        // No line ends between an element and the room that belongs to it.
        const bool may_break = o.edge_of == inline_object::edge::start && is_open_ && words_.back().spaces < length_;
        if (is_open_) end_word(may_break ? word_end::may_break : word_end::joined);
        ++length_;
        words_.push({int(at), length_, 0, 0, index, word_end::joined});
        return;
    }
    auto is_ideographic = [&](size_t n) { return xskia::unicode_service()->isIdeographic(text[n]); };
    if (is_open_) {
        const bool may_break = !o.floats || words_.back().spaces < length_ || is_ideographic(at - 1);
        end_word(may_break ? word_end::may_break : word_end::joined);
    }
    const bool is_free_behind = !o.floats || at + 1 >= text.size() || is_ideographic(at + 1) || words_.is_empty() ||
                                words_.back().after != word_end::joined;
    ++length_;
    words_.push({int(at), length_, 0, 0, index, is_free_behind ? word_end::may_break : word_end::joined});
}

void text_words::add_tab(float column_width, float spacing) {
    float width = column_width - std::fmod(line_width_, column_width);
    // Never so narrow that words seem to touch.
    if (width < column_width / 16) width += column_width;
    tabs_.push({length_, width});
    add(length_ + 1, width + spacing, true);
}

float text_words::tab_width_at(int position) const {
    const tab* found = std::lower_bound(tabs_.begin(), tabs_.end(), position,
                                        [](const tab& t, int position) { return t.position < position; });
    return found != tabs_.end() && found->position == position ? found->width : 0;
}

void text_words::begin_part(line_height height) {
    if (parts_.is_empty() || parts_.back().height != height) parts_.push({length_, height});
}

line_height text_words::height_of(int start, int end) const {
    line_height all;
    const part* p = std::upper_bound(parts_.begin(), parts_.end(), start,
                                     [](int position, const part& p) { return position < p.start; });
    if (p != parts_.begin()) --p;
    for (; p != parts_.end() && p->start < end; ++p) all.add(p->height);
    return all;
}

void text_words::go_back(const state& s) {
    length_ = s.length;
    words_.resize(s.words);
    parts_.resize(s.parts);
    tabs_.resize(s.tabs);
    line_width_ = 0;
    is_open_ = false;
}

void text_words::shrink() {
    words_ = tool::array<text_word>(words_.to_slice());
    parts_ = tool::array<part>(parts_.to_slice());
    tabs_ = tool::array<tab>(tabs_.to_slice());
}

}  // namespace html
