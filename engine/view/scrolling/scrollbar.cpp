/*
 * Keeps the place of a scroll bar, divides its box into buttons, track and slider, and draws them
 * in the styles of a style set. set_range and set_position settle a distance from one end of the
 * content; lay_out turns that distance and the range into pixels, which part_box, part_at and the
 * drawing read afterwards. So a new range or position moves the slider only with the next lay_out.
 * The styles are fetched again when something that they follow from has changed, which
 * update_styles finds out before measuring and drawing.
 */
#include "view/scrolling/scrollbar.h"

#include "dom/document.h"
#include "graphics/drawing_interface.h"
#include "graphics/image_filter.h"
#include "layout/used_sizes.h"
#include "style/style_bag.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

using layout::axis;

namespace {

// In the order of the enum part, since update_styles takes a name by the number of its part: a
// part that is added or moved there has to be here too.
constexpr std::u16string_view part_names[] = {u"base",      u"next",      u"prev",   u"slider",
                                              u"prev-page", u"next-page", u"corner", u"back"};

// Rounded to the nearest; what is divided by nothing is 0.
int share(int64_t whole, int64_t part, int64_t of) { return of > 0 ? int((whole * part + of / 2) / of) : 0; }

}  // namespace

scrollbar::scrollbar(bool vertical, bool counts_from_end, kind k)
    : vertical_(vertical), counts_from_end_(counts_from_end), kind_(k) {}

// ---- The range

void scrollbar::set_range(int min, int max, int page) {
    min_ = min, max_ = max, page_ = page;
    // position() already reckons with the new range here, but with the old distance; set_position
    // then brings it back within the ends. With a page of 10 and a max that grows from 100 to 150,
    // a bar at its end goes from 90 to 140 if it counts from the end, and stays at 90 if not.
    set_position(position());
}

int scrollbar::position() const {
    // The distance has 64 bits, and last() can lie below the least int, so the result is cut to
    // what an int holds.
    return int(std::clamp<int64_t>(counts_from_end_ ? last() - distance_ : min_ + distance_, INT_MIN, INT_MAX));
}

void scrollbar::set_position(int64_t position, bool may_exceed) {
    // The minimum is applied last and wins: where the page is larger than the content, last() lies
    // before min_, and the position is min_. std::clamp mustn't be given ends in that order.
    if (!may_exceed) position = std::max<int64_t>(min_, std::min(position, last()));
    distance_ = counts_from_end_ ? last() - position : position - min_;
}

// ---- The parts

int scrollbar::length_of(view& v, element& e, part p, const size_v& along, int otherwise) const {
    // A part without a style, or with no length in it, gets what the caller proposes; a hidden one
    // gives up its room.
    const tool::handle<const style>& s = styles_[p];
    if (!s) return otherwise;
    if (s->is_hidden()) return 0;
    if (along.is_undefined_or_auto()) return otherwise;
    return layout::to_pixels(v, e, along, vertical_ ? axis::vertical : axis::horizontal, 0);
}

int scrollbar::thickness(view& v, element& e) {
    update_styles(v, e);
    // The back is asked before the base, and the first with a definite length or a keyword
    // decides. If neither has one, the bar is as thick as the system's own.
    for (part p : {back, base}) {
        if (!styles_[p]) continue;
        const size_v& across = vertical_ ? styles_[p]->width : styles_[p]->height;
        if (across.is_definite_length() || across.unit() == length_unit::keyword)
            return layout::to_pixels(v, e, across, vertical_ ? axis::horizontal : axis::vertical, 0);
    }
    return v.system_metric(
        int(vertical_ ? length_keyword::system_scrollbar_width : length_keyword::system_scrollbar_height));
}

void scrollbar::lay_out(view& v, element& e, const gool::rect& box) {
    update_styles(v, e);
    box_ = box;
    int length = vertical_ ? box.height() : box.width(), across = vertical_ ? box.width() : box.height();
    auto length_along = [&](part p, int otherwise) {
        const style* s = styles_[p].get();
        return length_of(v, e, p, !s ? size_v() : vertical_ ? s->height : s->width, otherwise);
    };
    // Buttons are square unless their styles say otherwise, as the thickness is proposed for their
    // length.
    prev_length_ = is_overlay() ? 0 : length_along(prev, across);
    next_length_ = is_overlay() ? 0 : length_along(next, across);
    slider_length_ = slider_start_ = 0;
    // A box too short for both buttons is halved between them, with no track left: 25 pixels give
    // 12 and 13. The slider's length is 0 by then, which tells part_at and the drawing that there
    // is none.
    if (length < prev_length_ + next_length_) {
        prev_length_ = length / 2;
        next_length_ = length - prev_length_;
        return;
    }
    int track = length - prev_length_ - next_length_;
    if (!can_scroll()) return;
    constexpr int least_slider = 4;
    const style* s = styles_[slider].get();
    int least = length_of(v, e, slider, !s ? size_v() : vertical_ ? s->min_height : s->min_width, least_slider);
    // A box of 17 by 200 with square buttons leaves a track of 166. For a page of 100 in a whole
    // of 1000 the share is 17, which is more than the least length of 4 and than half the
    // thickness, 8.
    int wanted = std::max({share(track, page_, whole()), least, across / 2});
    // A slider that fills the track couldn't move, so it is left out.
    if (wanted >= track) return;
    slider_length_ = wanted;
    // What comes before the range counts as scrolled past. The clamp holds the slider in its track
    // while the content is drawn beyond its ends. In the same example, position 450 of 900 puts
    // the slider at 17 + 75 = 92.
    const int64_t rest = whole() - page_, place = std::clamp<int64_t>(int64_t(position()) - min_ + before_, 0, rest);
    slider_start_ = prev_length_ + share(track - wanted, place, rest);
}

gool::rect scrollbar::stretch(int from, int to) const {
    return vertical_ ? gool::rect{box_.left, box_.top + from, box_.right, box_.top + to}
                     : gool::rect{box_.left + from, box_.top, box_.left + to, box_.bottom};
}

gool::rect scrollbar::part_box(part p) const {
    int length = vertical_ ? box_.height() : box_.width(), slider_end = slider_start_ + slider_length_;
    switch (p) {
        case prev: return stretch(0, prev_length_);
        case next: return stretch(length - next_length_, length);
        case slider: return stretch(slider_start_, slider_end);
        // Without a slider both its ends are 0, and the two page parts mean nothing: base is the
        // track then.
        case prev_page: return stretch(prev_length_, slider_start_);
        case next_page: return stretch(slider_end, length - next_length_);
        case base: return stretch(prev_length_, length - next_length_);
        case back: return box_;
        default: return {};
    }
}

// Looks only along the bar: whether the point is in the box at all, the caller has to know. A part
// has its first pixel but not its end, so neighbours don't share one.
scrollbar::part scrollbar::part_at(gool::point p) const {
    int at = vertical_ ? p.y - box_.top : p.x - box_.left, length = vertical_ ? box_.height() : box_.width();
    if (at < prev_length_) return prev;
    if (at >= length - next_length_) return next;
    if (!slider_length_) return base;
    if (at < slider_start_) return prev_page;
    return at < slider_start_ + slider_length_ ? slider : next_page;
}

// ---- How they look

uint64_t scrollbar::state_of(part p) const {
    if (p == corner) return 0;
    if (!can_scroll()) return element_state::disabled;
    // Only the part under the mouse lights up. The bare track doesn't, as base also stands for "no
    // part is hot".
    if (p != hot_part_ || p == base) return 0;
    return pressed_ ? element_state::hover | element_state::active : element_state::hover;
}

void scrollbar::update_styles(view& v, element& e) {
    document* page = e.get_document();
    const style& s = e.used_style(v);
    tool::string set = vertical_ ? s.vertical_scrollbar : s.horizontal_scrollbar;
    if (set.is_empty()) set = vertical_ ? "std-v-scrollbar" : "std-h-scrollbar";
    style_bag* bag = page ? page->find_style_set(set) : nullptr;
    // The old look is forgotten with the styles. Otherwise the same set, once it is back, would
    // seem unchanged and the styles would stay empty.
    if (!bag) {
        look_ = {};
        styles_ = {};
        return;
    }
    const look now{bag,      &s,       bag->rules().size(), page->media_vars_generation_total(), can_scroll(),
                   pressed_, hot_part_};
    // Stores the new look and compares it with the old one in one go.
    if (std::exchange(look_, now) == now) return;
    for (int p = 0; p < part_count; ++p)
        styles_[size_t(p)] = bag->style_for_class(part_names[p], state_of(part(p)), v, e);
}

void scrollbar::draw_part(view& v, element& e, gool::graphics& g, part p, const gool::rect& where) {
    if (!styles_[p] || where.is_empty()) return;
    if (!painted_part_) {
        painted_part_ = element::create_synthetic(tag::div);
        painted_part_->set_owner(&e);
    }
    element& painted = *painted_part_;
    // Style, layout and insets in this order, as each needs the one before. The content gets what
    // the insets leave of the place, so the part with its borders just fills it.
    painted.fix_style(styles_[p]);
    painted.ensure_layout(v);
    layout::compute_horizontal_insets(v, painted, where.size());
    layout::compute_vertical_insets(v, painted, where.size());
    gool::rect content = where.deflated(painted.layout().outer_insets());
    painted.set_content_size(v, content.width(), content.height());
    painted.draw(v, g, content.origin());
}

// Over the outer edge of the content, while the mouse is there; with a set of the element's own, always.
void scrollbar::draw_indicator(view& v, element& e, gool::graphics& g, gool::point origin) {
    const style& s = e.used_style(v);
    const bool has_own_set = !(vertical_ ? s.vertical_scrollbar : s.horizontal_scrollbar).is_empty();
    if (!slider_length_ || !(has_own_set || unfolded || e.has_state(element_state::hover))) return;
    gool::rect where = part_box(slider);
    const int across = vertical_ ? where.width() : where.height();
    // A third of the thickness, unless the base has a definite least size across the bar.
    int thin = across / 3;
    if (const style* track = styles_[base].get()) {
        const size_v& least = vertical_ ? track->min_width : track->min_height;
        if (least.is_definite_length())
            thin = layout::to_pixels(v, e, least, vertical_ ? axis::horizontal : axis::vertical, 0);
    }
    // Grows from the thin mark to the bar while unfolded goes from 0 to 9. With 15 pixels across,
    // thin is 5: it becomes 6 at 0, and 5 + 1 + 10 * 9 / 10 = 15 at 9.
    thin = std::min(across, thin + 1 + (across - thin) * unfolded / (full_width + 1));
    // The mark keeps to the bottom or to the side where lines end, which is the left for text that
    // runs from right to left.
    if (!vertical_)
        where.top = where.bottom - thin;
    else if (s.direction == direction::rtl)
        where.right = where.left + thin;
    else
        where.left = where.right - thin;
    if (styles_[slider]) return draw_part(v, e, g, slider, where.translated(origin));

    // It is seen on whatever lies behind.
    const element* behind = &e;
    while (behind && !behind->used_style().background_color.to_color().alpha()) behind = behind->layout_parent();
    constexpr int middle = 128;
    // If nothing behind has a background that can be seen, the ground counts as light and the mark
    // is dark.
    const bool on_dark = behind && gool::luminance(behind->used_style().background_color.to_color()) < middle;
    const gool::color shade = on_dark ? gool::color(255, 255, 255, 128) : gool::color(0, 0, 0, 64);
    g.fill_rect(shade.to_argb(), where.translated(origin));
}

void scrollbar::draw(view& v, element& e, gool::graphics& g, gool::point origin) {
    update_styles(v, e);  // another theme changes colours, and no sizes
    if (is_overlay()) return draw_indicator(v, e, g, origin);
    auto draw_parts = [&](std::initializer_list<part> parts) {
        for (part p : parts) draw_part(v, e, g, p, part_box(p).translated(origin));
    };
    // The back lies below all other parts, so it goes first. With a slider the track is drawn as
    // the two page parts beside it, without one as base in a single piece.
    draw_parts({back, prev});
    if (slider_length_)
        draw_parts({prev_page, slider, next_page});
    else
        draw_parts({base});
    draw_parts({next});
}

}  // namespace html
