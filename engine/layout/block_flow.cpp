#include "layout/block_flow.h"

#include "dom/vocabulary.h"
#include "graphics/font.h"
#include "layout/box_fitting.h"
#include "layout/floats.h"
#include "layout/margin_collapsing.h"
#include "layout/positioned_elements.h"
#include "view/view.h"

namespace html {

using namespace layout;
using gool::is_set;
using gool::or_zero;
using gool::unset_int;

namespace {

bool takes_part(view& v, element& item) {
    item.ensure_layout(v);
    const style& s = item.used_style();
    return !s.is_hidden_or_collapsed() && !item.is_out_of_flow(v) && !item.is_shown_as_popup() && !item.float_side(v);
}

}  // namespace

// ---- What the content asks for

void block_flow::compute_intrinsic_widths(view& v, element& box) const {
    layout_record& l = box.layout();
    if (l.has_intrinsic_widths()) return;
    l.min_content_height = l.max_content_height = unset_int;
    int least = 0, most = 0;
    // Items may come or go while styles are resolved.
    for (int i = 0, count = l.items.size(); i < l.items.size(); ++i) {
        tool::handle<element> item = l.items[i];
        item->ensure_layout(v);
        if (item->has_box() && !item->is_out_of_flow(v)) {
            int extras = get_horizontal_outer_extras(v, *item);
            int preferred = get_preferred_width(v, *item, 0);
            least = std::max(least, get_min_used_width(v, *item, 0) + extras);
            most = std::max(most, (is_set(preferred) ? preferred : get_max_content_width(v, *item)) + extras);
        }
        if (l.items.size() != count) count = l.items.size(), i = -1, least = most = 0;
    }
    compute_horizontal_insets(v, box, {});
    int inner = l.inner_insets().horizontal();
    l.min_content_width = least + inner;
    l.max_content_width = std::max(least, most) + inner;
}

// ---- Down the column, at a width

namespace {

class column {
public:
    column(view& v, element& box, int width, int box_height)
        : view_(v), box_(box), l_(box.layout()), floats_(v, box), width_(width), height_(box_height) {
        y_ = l_.inner_insets().top;
        flex_ = get_inner_vertical_flex_weight(box);
    }

    void add(element& item) {
        const style& s = item.used_style(view_);
        if (!item.has_box()) return;
        if (item.float_side(view_)) return add_float(item);
        if (s.is_positioned()) {
            compute_horizontal_insets(view_, item, {width_, height_});
            compute_vertical_insets(view_, item, {width_, height_});
            gool::insets before = item.layout().outer_insets() + item.layout().margins;
            meet_positioned(view_, item, {l_.inner_insets().left + before.left, y_ + before.top});
            if (item.is_out_of_flow(view_)) return;
        }
        if (item.is_shown_as_popup()) return;
        if (s.visibility == visibility::collapse) {
            item.set_width(view_, get_min_used_width(view_, item, width_));
            item.set_height(view_, 0);
            return;
        }
        add_in_flow(item);
    }

    // Answers the height of everything.
    int finish() {
        int bottom = y_ + (last_ ? collapse_vertical_margins(view_, box_, last_.get(), nullptr).pixels : 0);
        bottom += l_.inner_insets().bottom;
        const floats_ctx* own = l_.floats.get();
        if (own && !own->is_empty())
            bottom = std::max(bottom, own->lowest_edge(clear::both) + l_.inner_insets().bottom);
        l_.min_content_height = bottom;
        l_.max_content_height = bottom + extra_;
        l_.content_extent.bottom = bottom;
        // Floats and lines beside them stand for good: boxes among them don't move any more.
        l_.needs_distribution = (flex_ || has_percentages_) && !floats_.has_floats();
        return bottom;
    }

private:
    void add_float(element& item) {
        int width = get_client_size(box_).width;
        compute_horizontal_insets(view_, item, {width, height_});
        compute_vertical_insets(view_, item, {width, height_});
        item.set_width(view_, get_shrink_to_fit_width(view_, item, width));
        item.set_height(view_, get_used_height(view_, item, {width, height_}));
        int margin = last_ ? last_->layout().margins.bottom : 0;
        floats_.place(item, y_ + std::max(0, margin));
        include(item, false);
    }

    void add_in_flow(element& item) {
        const style& s = item.used_style();
        layout_record& child = item.layout();
        flex_ += get_vertical_flex_weight(item);
        has_percentages_ = has_percentages_ || s.height.depends_on_context();
        compute_vertical_insets(view_, item, {});
        y_ += collapse_vertical_margins(view_, box_, last_.get(), &item).pixels;
        if (int sides = s.clear.or_default()) y_ = std::max(y_, floats_.clear(sides));
        child.y = y_ + child.border_widths.top + child.padding.top;

        place_across(item);
        int height = get_used_height(view_, item, {width_, height_});
        extra_ += std::max(0, tallest(item) - height);
        if (flex_ == 0)
            item.set_height(view_, height);
        else
            child.height = height;
        y_ = child.y + height + child.padding.bottom + child.border_widths.bottom;
        include(item, true);
        last_ = &item;
    }

    int tallest(element& item) {
        int content = or_zero(item.layout().max_content_height),
            limit = get_used_max_height(view_, item, {width_, height_});
        return is_set(limit) ? std::min(limit, content) : content;
    }

    void place_across(element& item) {
        layout_record& child = item.layout();
        const style& s = item.used_style();
        int left = l_.inner_insets().left, width = width_;
        // A box that keeps its own floats doesn't reach under those beside it.
        if (floats_.has_floats() && is_formatting_root(view_, item)) {
            int least = get_min_used_width(view_, item, width_) + get_horizontal_outer_extras(view_, item);
            int moved = floats_.find_room(y_, least);
            child.y += moved - y_, y_ = moved;
            float_space::band band = floats_.free_band(y_);
            left = std::max(left, band.left);
            width = std::min(width_, band.right - left);
        }
        if (is_in_flex_mode(box_)) {
            stretch_child_horizontally(view_, item, {left, width}, cross_alignment(item));
        } else {
            fit_child_horizontally(view_, item, {left, width}, s.get_halign());
        }
    }

    int cross_alignment(const element& item) const {
        const style &s = item.used_style(), &container = box_.used_style();
        int code = container.align_items.is_set() ? container.align_items.or_default()
                                                  : container.justify_items.or_default(text_align::stretch);
        if (s.vertical_align.is_set()) code = s.vertical_align.or_default();
        bool from_right = s.direction == direction::rtl;
        if (code == text_align::start) return from_right ? text_align::right : text_align::left;
        if (code == text_align::end) return from_right ? text_align::left : text_align::right;
        return code;
    }

    void include(const element& item, bool with_height) {
        const layout_record& c = item.layout();
        gool::rect area = gool::rect::at({c.x, c.y}, {c.width, c.height}).inflated(c.outer_insets() + c.margins);
        l_.content_extent.left = std::min(l_.content_extent.left, area.left);
        l_.content_extent.right = std::max(l_.content_extent.right, area.right);
        if (with_height) l_.content_extent.bottom = std::max(l_.content_extent.bottom, area.bottom);
    }

    view& view_;
    element& box_;
    layout_record& l_;
    float_space floats_;
    const int width_, height_;  // for the items
    int y_;
    int flex_;
    int extra_ = 0;  // how much higher the items could be
    bool has_percentages_ = false;
    tool::handle<element> last_;  // in the flow
};

// The height that percentages of the items refer to while the box is measured: only one that the style fixes.
int definite_height(view& v, const element& box) {
    const size_v& height = box.used_style().height;
    return height.is_definite_length() ? to_pixels(v, box, height, axis::vertical, 0) : 0;
}

int line_height(view& v, const element& e) {
    const gool::font::metrics& m = v.get_font(e.used_style()).get_metrics();
    return int(std::ceil(m.ascent + m.descent));
}

}  // namespace

int block_flow::layout_width(view& v, element& box, int) const {
    layout_record& l = box.layout();
    l.content_extent = {};
    l.needs_distribution = false;
    if (box.tag == tag::br) return l.min_content_height = l.max_content_height = line_height(v, box);
    if (!l.has_intrinsic_widths()) compute_intrinsic_widths(v, box);

    int width = get_client_box(v, box).width();
    if (box.used_style().is_scrollable_x()) width = std::max(width, or_zero(l.min_content_width));
    gool::insets inner = l.inner_insets();
    int height = definite_height(v, box);
    column items(v, box, width - inner.horizontal(), height ? std::max(0, height - inner.vertical()) : 0);
    for (int i = 0; i < l.items.size(); ++i) {
        tool::handle<element> item = l.items[i];
        items.add(*item);
    }
    return items.finish();
}

// ---- At a height

int block_flow::layout_height(view& v, element& box, int height) const {
    layout_record& l = box.layout();
    if (l.needs_distribution) return distribute_height(v, box, height);
    l.height = height;
    l.laid_out_height = get_client_box(v, box).height();
    return l.width;
}

int block_flow::distribute_height(view& v, element& box, int height) const {
    layout_record& l = box.layout();
    l.height = height;
    const gool::rect client = get_client_box(v, box);
    bool is_done = l.has_intrinsic_heights() && client.height() == l.laid_out_height;
    l.laid_out_height = client.height();
    if (l.items.is_empty() || is_done) return l.width;

    const style& own = box.used_style();
    auto add_inner = [&](flex_distributor& springs, int side) {
        auto add = [&](const size_v& length) {
            springs.add(to_pixels(v, box, length, axis::vertical, height), unset_int, length.flex_weight());
        };
        size_v border = own.sizing_includes_border(side) ? own.border_width_or_default(side) : size_v();
        size_v padding = own.sizing_includes_padding(side) ? own.padding[side] : size_v();
        add(side == 1 ? border : padding);
        add(side == 1 ? padding : border);
    };

    // A box as high as its content gives its items nothing to take a percentage of.
    bool is_definite = !own.has_content_height() || height != or_zero(l.min_content_height);
    gool::size room = {client.width(), is_definite ? get_client_size(box).height : 0};
    flex_distributor springs;
    springs.reserve(6 * l.items.size() + 5);
    add_inner(springs, 1);
    tool::handle<element> before;
    for (int i = 0; i < l.items.size(); ++i) {
        tool::handle<element> item = l.items[i];
        if (!takes_part(v, *item)) continue;
        compute_vertical_insets(v, *item, room);
        const style& s = item->used_style();
        const layout_record& c = item->layout();
        gap between = collapse_vertical_margins(v, box, before.get(), item.get());
        springs.add(between.pixels, unset_int, between.flex);
        springs.add(c.border_widths.top, unset_int, s.border_or_zero(1).flex_weight());
        springs.add(c.padding.top, unset_int, s.padding_or_zero(1).flex_weight());
        bool has_flex = is_in_flex_mode(box) && s.flex.is_number();
        int weight = has_flex ? int(std::max(0.0, s.flex.get_double()) * 1000) : s.height.flex_weight();
        springs.add(get_used_height(v, *item, room), get_used_max_height(v, *item, room), weight);
        springs.add(c.padding.bottom, unset_int, s.padding_or_zero(3).flex_weight());
        springs.add(c.border_widths.bottom, unset_int, s.border_or_zero(3).flex_weight());
        before = item;
    }
    if (!before) return l.width;
    gap last = collapse_vertical_margins(v, box, before.get(), nullptr);
    springs.add(last.pixels, unset_int, last.flex);
    add_inner(springs, 3);

    int used = std::max(springs.distribute(client.height(), true), or_zero(l.min_content_height));
    int free = std::min(springs.free(), height - used);
    bool may_stick_out = own.overflow_y == overflow::visible || own.overflow_y == overflow::hidden;
    if (!may_stick_out) free = std::max(free, 0);
    int alignment = own.get_content_valign();
    int offset = alignment == vertical_align::middle ? free / 2 : alignment == vertical_align::bottom ? free : 0;

    int k = 0;
    auto next = [&] { return springs.result(k++); };
    if (own.sizing_includes_border(1)) l.inner_border_widths.top = springs.result(0);
    if (own.sizing_includes_padding(1)) l.inner_padding.top = springs.result(1);
    k = 2;
    int y = springs.result(0) + springs.result(1) + offset;
    l.content_extent.top = l.content_extent.bottom = 0;
    for (int i = 0; i < l.items.size(); ++i) {
        tool::handle<element> item = l.items[i];
        if (!takes_part(v, *item) || k + 6 >= springs.size()) continue;
        layout_record& c = item->layout();
        c.margins.top = next(), c.border_widths.top = next(), c.padding.top = next();
        y += c.margins.top + c.border_widths.top + c.padding.top;
        c.y = y;
        item->set_height(v, next());
        c.padding.bottom = next(), c.border_widths.bottom = next();
        y += c.height + c.padding.bottom + c.border_widths.bottom;
        c.margins.bottom = springs.result(k);
        l.content_extent.top =
            std::min(l.content_extent.top, c.y - c.padding.top - c.border_widths.top - c.margins.top);
        l.content_extent.bottom = std::max(l.content_extent.bottom, y + c.margins.bottom);
    }
    if (own.sizing_includes_padding(3)) l.inner_padding.bottom = springs.result(k + 1);
    if (own.sizing_includes_border(3)) l.inner_border_widths.bottom = springs.result(k + 2);
    return l.width;
}

bool block_flow::get_first_baseline(view& v, element& box, int& baseline) const {
    for (const tool::handle<element>& item : box.layout().items) {
        if (!takes_part(v, *item) || !item->flow().get_first_baseline(v, *item, baseline)) continue;
        baseline += item->layout().y;
        return true;
    }
    return false;
}

const layout_flow& block_flow_object() {
    static constinit block_flow flow;
    return flow;
}

const layout_flow& vertical_flow_object() {
    static constinit vertical_flow flow;
    return flow;
}

}  // namespace html
