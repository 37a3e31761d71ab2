/*
 * Collects a text as words, tabs and stretches of equal line height, three lists that share the
 * position length_. Text, tabs and objects are appended in order, and each moves length_ on. The
 * widths of tabs stay provisional until fit_tabs walks over the words, since they depend on all
 * that stands before them on the line. Lookups search by halves, so the lists have to stay sorted
 * by position. An edit builds a second text_words that begins at the edited place, and replace
 * puts it in and moves what follows.
 */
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

// The font's ascent and descent are rounded first, then the rest of the height is split with the
// odd part below. With a font from −11.6 to 3.2 in a height of 20, they become 12 and 3; of the
// remaining 5, 2 go above, so the result reaches from −14 to 6.
line_height line_height::on_pixels() const {
    // An empty height holds ±FLT_MAX, whose difference overflows.
    if (is_none()) return *this;
    const float font = std::round(-font_above), font_depth = std::round(font_below), all = below - above;
    line_height whole = *this;
    whole.above = -font - std::floor((all - font - font_depth) / 2);
    whole.below = all + whole.above;
    return whole;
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
    // An object has no leading, and its font extent is its whole extent, so that add() makes room
    // for it in both.
    return {above, below, 0, above, below};
}

// The object takes one position and a word of width 0; its real width stays in the inline_object,
// where fit_tabs reads it. The text is indexed by absolute position, so it has to be the whole one
// even if these words begin further on.
void text_words::add_object(int index, const inline_object& o, std::u16string_view text) {
    const size_t at = size_t(length_);
    if (o.edge_of != inline_object::edge::none) {
        // No line ends between an element and the room that belongs to it.
        const bool may_break = o.edge_of == inline_object::edge::start && is_open_ && words_.back().spaces < length_;
        if (is_open_) end_word(may_break ? word_end::may_break : word_end::joined);
        ++length_;
        // The line may end behind the room, as it could behind what stands before it.
        const bool follows_object = o.edge_of == inline_object::edge::end && !words_.is_empty() &&
                                    words_.back().object >= 0 && words_.back().after == word_end::may_break;
        // The chance to break moves from the object to the word of the room behind it; left in
        // both places, a line could begin with that room.
        if (follows_object) words_.back().after = word_end::joined;
        words_.push(
            {int(at), length_, 0, 0, index, false, false, follows_object ? word_end::may_break : word_end::joined});
        return;
    }
    auto is_ideographic = [&](size_t n) { return xskia::unicode_service()->isIdeographic(text[n]); };
    if (is_open_) {
        const bool may_break = o.wraps && (!o.floats || words_.back().spaces < length_ || is_ideographic(at - 1));
        // A float only allows a break where the text would have one without it: after spaces or an
        // ideograph. In "ab", float, "cd", all three are joined.
        end_word(may_break ? word_end::may_break : word_end::joined);
    }
    // This reads how the word before was ended just above, so it has to come after end_word.
    const bool is_free_behind = !o.floats || at + 1 >= text.size() || is_ideographic(at + 1) || words_.is_empty() ||
                                words_.back().after != word_end::joined;
    ++length_;
    words_.push({int(at), length_, 0, 0, index, false, false,
                 is_free_behind && o.wraps ? word_end::may_break : word_end::joined});
}

void text_words::add_tab(float column_width, float spacing, bool is_space) {
    // What the word measures so far has to be read before add(), which turns earlier spaces into
    // part of the width as soon as text follows them.
    tabs_.push({length_, column_width, is_open_ ? words_.back().width + words_.back().space_width : 0, 0});
    add(length_ + 1, spacing, is_space);
}

// Can be repeated with other widths or another indent: each tab remembers the width it was given,
// and only the difference is added to its word.
void text_words::fit_tabs(const tool::array<inline_object>& objects, float inline_object::* width, float x) {
    tab* next = tabs_.begin();
    for (int n = 0; n < words_.size() && next != tabs_.end(); ++n) {
        text_word& w = words_[n];
        const inline_object* object = w.object >= 0 ? &objects[w.object] : nullptr;
        if (object && !object->floats) x += object->*width;
        float tabs_before = 0;
        for (; next != tabs_.end() && next->position < end_of(n); ++next) {
            const float at = x + next->before + tabs_before, column = next->column;
            // With columns of 64, a tab at 70 gets 58 and reaches 128. At 62 it would get 2, which
            // is less than 64 / 16, so it gets 66. Exactly at 64 it gets a whole column. A column
            // width of 0 gives 0.
            float fitting = column > 0 ? (std::floor(at / column) + 1) * column - at : 0;
            // Never so narrow that words seem to touch.
            if (fitting < column / 16) fitting += column;
            (next->position < w.spaces ? w.width : w.space_width) += fitting - next->width;
            tabs_before += next->width = fitting;
        }
        // Behind a forced break or a block, columns count from 0 again; the indent only counts for
        // the first line.
        x = w.after == word_end::must_break || (object && object->is_block) ? 0 : x + w.width + w.space_width;
    }
}

float text_words::tab_width_at(int position) const {
    const tab* found = std::lower_bound(tabs_.begin(), tabs_.end(), position,
                                        [](const tab& t, int position) { return t.position < position; });
    return found != tabs_.end() && found->position == position ? found->width : 0;
}

void text_words::begin_part(line_height height, layout::line_edge edge) {
    if (parts_.is_empty() || parts_.back().height != height || parts_.back().edge != edge)
        parts_.push({length_, height, edge});
    has_line_edges_ |= edge != layout::line_edge::none;
}

template <class Visit>
void text_words::each_part(int start, int end, Visit&& visit) const {
    // The part that holds the start is the last one that begins at or before it, hence the step
    // back from the first that begins later.
    const part* p = std::upper_bound(parts_.begin(), parts_.end(), start,
                                     [](int position, const part& p) { return position < p.start; });
    if (p != parts_.begin()) --p;
    for (; p != parts_.end() && p->start < end; ++p) visit(*p);
}

line_height text_words::height_of(int start, int end) const {
    line_height all;
    each_part(start, end, [&](const part& p) {
        if (p.edge == layout::line_edge::none) all.add(p.height);
    });
    return all;
}

float text_words::height_at(layout::line_edge edge, int start, int end) const {
    float height = 0;
    each_part(start, end, [&](const part& p) {
        if (p.edge == edge) height = std::max(height, p.height.below - p.height.above);
    });
    return height;
}

// Only the sizes are restored, not the widths inside a word. So the state must come from a moment
// when no word was open.
void text_words::go_back(const state& s) {
    length_ = s.length;
    words_.resize(s.words);
    parts_.resize(s.parts);
    tabs_.resize(s.tabs);
    is_open_ = false;
}

// Gives the number of words if none begins there or later.
int text_words::word_at(int position) const {
    return int(std::partition_point(words_.begin(), words_.end(),
                                    [position](const text_word& w) { return w.start < position; }) -
               words_.begin());
}

namespace {

// Those whose place lies in the part, by others; the rest is moved by the function.
template <class T, class Move>
void exchange(tool::array<T>& all, int T::* place, int start, int end, const tool::array<T>& fresh, Move&& move) {
    // Needs the entries sorted by place. An entry exactly at the end counts as behind the part and
    // is kept.
    auto index_of = [&](int position) {
        return int(std::partition_point(all.begin(), all.end(), [&](const T& t) { return t.*place < position; }) -
                   all.begin());
    };
    const int from = index_of(start), to = index_of(end), same = std::min(to - from, fresh.size());
    std::copy_n(fresh.begin(), same, all.begin() + from);
    if (from + same < to) all.remove_range(from + same, to - from - same);
    if (same < fresh.size()) all.insert_range(from + same, fresh.to_slice().skip(size_t(same)));
    for (int i = from + fresh.size(); i < all.size(); ++i) move(all[i]);
}

}  // namespace

// The fresh words carry positions of the whole text and begin at the start, so their length is the
// new end. If 10 to 20 is replaced by words that end at 23, everything behind moves by 3.
void text_words::replace(int start, int end, const text_words& fresh) {
    const int by = fresh.length_ - end;
    // What comes behind goes on in its own height.
    const part* behind =
        std::partition_point(parts_.begin(), parts_.end(), [end](const auto& p) { return p.start <= end; });
    if (end < length_ && behind != parts_.begin()) {
        // A copy, as inserting may move the array's memory. It begins at the end of the replaced
        // range, so the exchange below keeps it while it removes the original, or leaves that in
        // front of the range.
        part again = behind[-1];
        again.start = end;
        if (behind[-1].start < end) parts_.insert(int(behind - parts_.begin()), again);
    }
    exchange(words_, &text_word::start, start, end, fresh.words_,
             [by](text_word& w) { w.start += by, w.spaces += by; });
    exchange(parts_, &part::start, start, end, fresh.parts_, [by](auto& p) { p.start += by; });
    exchange(tabs_, &tab::position, start, end, fresh.tabs_, [by](tab& t) { t.position += by; });
    length_ += by;
}

void text_words::clear() {
    // Positions begin at 0 again, also where the constructor was given another start.
    go_back({});
    is_divisible_ = has_line_edges_ = wraps_ = false;
}

}  // namespace html
