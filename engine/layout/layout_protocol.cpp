// How the rest of the engine has an element laid out: by its containers during a pass, and alone.
#include "dom/element_extras.h"
#include "dom/event_demand.h"
#include "foundation/scope.h"
#include "layout/box_fitting.h"
#include "layout/changed_items.h"
#include "layout/flow_factory.h"
#include "layout/item_stretches.h"
#include "layout/layout_flow.h"
#include "layout/paint/painted_boxes.h"
#include "layout/positioned_elements.h"
#include "layout/used_sizes.h"
#include "layout/width_pass.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html {

using gool::is_set;
using gool::or_zero;

static const layout_record* const no_record = layout_record::none().get();

bool element::has_box() const { return layout_ != no_record; }

// ---- What is known, and what must be found again

int element::ensure_layout(html::view& v) {
    if (has_flag(layout_under_construction)) return flow_code::block;
    used_style(v);
    if (!has_layout() || (has_box() && !layout_->live)) {
        if (has_box() && painted_boxes::hold(*this)) return flow_->code();
        if (!changed_items::of(*this) || !layout_builder(v, *this).build_changed()) {
            drop_layout(&v);
            layout_builder(v, *this).build();
        }
        set_flag(layout_attached, true);
    }
    return flow_->code();
}

void element::drop_layout(html::view*) {
    if (has_box()) {
        if (painted_boxes::hold(*this)) return;
        layout::note_item_change(*this, layout::item_change::all);
        layout_builder::release_items(*this);
        layout_->reset();
    }
    set_flag(layout_attached, false);
}

void element::outdate_layout() {
    if (changed_items::of(*this)) return drop_layout();
    drop_intrinsic_sizes();
    set_flag(layout_attached, false);
}

void element::drop_intrinsic_sizes() {
    if (!has_box()) return;
    layout_->drop_intrinsic_sizes();
    layout::note_item_change(*this, layout::item_change::all);
}

void element::invalidate_layout(bool deep) {
    drop_intrinsic_sizes();
    if (has_box()) layout_->layer_cache = nullptr;
    if (deep && layout_->floats) layout_->floats->clear();
}

// Without a box there is nothing to lay out.
bool element::is_layout_valid() const { return has_box() ? layout_->is_valid() : has_layout(); }

void element::ensure_geometry(html::view& v) { v.flush_updates(); }

// ---- The passes

namespace {

// A size that a behavior or a popup forces on the element.
gool::size forced_size(const element& e) {
    const element_extras* extras = e.extras_if_any();
    return extras ? gool::size{extras->forced_width, extras->forced_height}
                  : gool::size{gool::unset_int, gool::unset_int};
}

// Where content begins that is smaller, or larger, than its box: the offset is taken from the items' places.
int align_content(int start, int end, int insets_before, int insets_after, int size, int alignment) {
    end = std::max(start, end);
    switch (alignment) {
        case 1: return start - insets_before;
        case 2: return start - insets_before + layout::half_of(end - start + insets_before + insets_after - size);
        case 3: return end + insets_after - size;
        default: return 0;
    }
}

// Flexible boxes and grids have shared out all their room. Cells stand in their table's columns, and rows fill their
// group.
bool places_all(const element& e) {
    const int code = e.flow().code();
    return code == flow_code::w3grid || code == flow_code::table_row || code == flow_code::table_body ||
           layout::is_in_flex_mode(e);
}

// A box that only cuts off its content may have been scrolled by a script.
bool is_scrolled(const layout_record& l) { return l.scroll && l.scroll->position != gool::point(); }

// Where content scrolls, the offset is that of the scroll position.
void align_across(element& e) {
    const style& s = e.used_style();
    layout_record& l = e.layout();
    if (s.is_scrollable_x() || is_scrolled(l)) return;
    const int declared = s.get_content_halign(), code = declared && places_all(e) ? 0 : declared;
    int place = code == text_align::left ? 1 : code == text_align::center ? 2 : code == text_align::right ? 3 : 0;
    gool::insets inner = l.inner_insets();
    l.content_offset.x =
        align_content(l.content_extent.left, l.content_extent.right, inner.left, inner.right, l.width, place);
}

void align_down(element& e) {
    const style& s = e.used_style();
    layout_record& l = e.layout();
    if (s.is_scrollable_y() || is_scrolled(l)) return;
    gool::insets inner = l.inner_insets();
    const int declared = s.get_content_valign(), code = declared && places_all(e) ? 0 : declared;
    l.content_offset.y =
        align_content(l.content_extent.top, l.content_extent.bottom, inner.top, inner.bottom, l.height, code);
}

// A list that is much longer than its box may become needs its bar, whatever has changed in it.
bool is_long_list(view& v, element& e) {
    const item_stretches* known = item_stretches::ensure(e);
    const int bar = e.layout().scrollbar_room().horizontal();
    if (!known || e.layout().items.size() < item_stretches::long_list || !bar) return false;
    // In a popup, lists ask for the height of their content in turn.
    static thread_local const element* asked = nullptr;
    if (asked == &e) return false;
    const tool::auto_state asking(asked, static_cast<const element*>(&e));
    const size_v& limit = e.used_style().max_height;
    const int most = limit.is_definite_length() ? layout::to_pixels(v, e, limit, layout::axis::vertical, 0)
                                                : layout::get_behavior_size(v, e, layout::axis::vertical);
    int64_t height = 0;
    for (const item_stretch& s : known->list) height += s.has_places ? s.height : 0;
    const int64_t room = known->room.width;
    return is_set(most) && height * room > 2 * int64_t(most) * (room + bar);
}

// After a change, or in another width, the content may fit without the bars, which would make its container higher.
void forget_bars(view& v, element& e, int width) {
    const style& s = e.used_style();
    layout_record& l = e.layout();
    if (is_set(l.min_content_height) && width == l.width) return;
    if (l.scroll->keeps_bars()) return;
    const bool follows_content = s.has_content_height() && !e.is_view_root();
    if (!s.shows_scrollbar() || (follows_content && !is_long_list(v, e)))
        l.scroll->room_for_bars = {};
    else
        l.scroll->content_changed = true;
}

// The element, and those around it up to the one that cuts it off.
void mark_all_around(element& e, bool layout_record::* mark) {
    e.layout().*mark = true;
    for (element* at = &e; !at->used_style().clips_overflow(); at->layout().*mark = true) {
        at = at->layout_parent();
        if (!at || !at->has_box() || at->layout().*mark) break;
    }
}

// Few boxes hold what is higher or wider than they are, or positioned. Those around them that scroll look for it once
// everything stands, and nowhere else.
void note_hanging(element& e) {
    layout_record& l = e.layout();
    const gool::rect& content = l.content_extent;
    const bool is_within =
        content.left >= 0 && content.right <= l.width && content.top >= 0 && content.bottom <= l.height;
    const bool holds_some = l.holds_hanging || l.out_of_flow || !(is_within || e.used_style().clips_overflow());
    const gool::insets& m = l.margins;
    const bool is_drawn_out = std::min({m.left, m.top, m.right, m.bottom}) < 0;
    if (holds_some) mark_all_around(e, &layout_record::holds_hanging);
    if (holds_some || is_drawn_out || l.may_reach_out) mark_all_around(e, &layout_record::may_reach_out);
}

}  // namespace

int element::set_width(html::view& v, int width) {
    ensure_layout(v);
    if (!has_box()) return 0;
    layout::note_raised(v, *this);
    gool::size forced = forced_size(*this);
    if (is_set(forced.width)) width = forced.width;
    if (width != layout_->width) {
        if (has_flag(wants_size_changing)) v.note_size_before(*this);
        if (behaviors()) v.on_element_layout(*this, true, width);
    }
    const layout::pass_scope pass;
    if (has_flag(size_pass_deferred)) {
        layout_->width = width;
        return is_set(forced.height) ? forced.height : layout_->height;
    }
    if (layout_->scroll) forget_bars(v, *this, width);
    // A bar that stands there whatever the content has its room first: the height beside it counts.
    const bool has_bar =
        used_style().overflow_y == overflow::scroll || layout::is_much_longer_than_its_box(v, *this, width);
    if (has_bar && !is_view_root()) layout::expect_scrollbar(v, *this);
    int height = layout::lay_out_at_width(v, *this, width);
    align_across(*this);
    return is_set(forced.height) ? forced.height : height;
}

int element::set_height(html::view& v, int height) {
    ensure_layout(v);
    if (!has_box()) return 0;
    gool::size forced = forced_size(*this);
    if (is_set(forced.height)) height = forced.height;
    if (height != layout_->height) {
        if (has_flag(wants_size_changing)) v.note_size_before(*this);
        if (behaviors()) v.on_element_layout(*this, false, height);
    }
    if (has_flag(size_pass_deferred)) {
        layout_->height = height;
        return layout_->width;
    }
    const layout::pass_scope pass;
    const int last_height = layout_->height, last_pass = layout_->laid_out_height;  // below 0 after a width pass
    int width = flow_->layout_height(v, *this, height);
    align_down(*this);
    const bool is_as_it_was = last_pass >= 0 && last_pass == layout_->laid_out_height && last_height == height;
    if (!is_as_it_was || layout_->out_of_flow) {
        layout_->forget_paint_box(), layout_->layer_cache = nullptr;
        layout::note_item_change(*this, layout::item_change::places);
    }
    if (layout_->out_of_flow) layout::lay_out_positioned(v, *this);
    note_hanging(*this);
    layout::update_scrollbars(v, *this);
    layout_->confirmed_width = layout_->laid_out_width;
    layout_->confirmed_height = layout_->laid_out_height;
    if (behaviors() || has_flag(wants_size_change)) v.post_size_notification(*this);
    return width;
}

void element::relayout(html::view& v) {
    if (is_view_root() && !is_svg_root()) return layout_to_size(v, v.client_size().width, v.client_size().height);
    set_width(v, layout_->width);
    set_height(v, layout_->height);
}

void element::layout_to_size(html::view& v, int width, int height) {
    ensure_layout(v);
    if (is_view_root() && !is_svg_root()) return layout::fit_page(v, *this, {width, height});
    layout::compute_horizontal_insets(v, *this, {width, height});
    layout::compute_vertical_insets(v, *this, {width, height});
    set_width(v, width);
    set_height(v, height);
}

// Whoever had placed it before can't count on that any more.
void element::set_layout_position(int x, int y) {
    if (!has_box()) return;
    layout_->x = x, layout_->y = y;
    layout_->placed = {};
    layout::note_item_change(*this, layout::item_change::places);
}

void element::set_content_size(html::view&, int width, int height) {
    if (has_box()) layout_->width = width, layout_->height = height;
}

namespace layout {

bool is_layout_boundary(const element& e) {
    if (!e.has_style() || !e.has_box()) return false;
    const style& s = e.used_style();
    bool clips = s.overflow_x.or_default() > overflow::visible && s.overflow_y.or_default() > overflow::visible;
    return e.is_shown_as_popup() || (clips && s.width.is_definite_length() && s.height.is_definite_length());
}

gool::rect get_client_box(view&, element& e) {
    const layout_record& l = e.layout();
    const gool::insets bars = l.scrollbar_room();
    return {0, 0, l.width - bars.horizontal(), l.height - bars.vertical()};
}

}  // namespace layout
}  // namespace html
