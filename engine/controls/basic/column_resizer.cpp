#include "controls/basic/column_resizer.h"

#include "css/property_registry.h"
#include "graphics/cursor.h"
#include "layout/layout_record.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "style/declared_properties.h"
#include "style/style_codes.h"
#include "view/input/mouse_buttons.h"
#include "view/view.h"

#include <climits>

namespace html::behavior {

namespace {

// Of the cell, where the next column begins as the text runs.
int edge_of(view& v, element& cell) {
    const gool::rect box = cell.get_border_box(v, origin::view);
    return cell.used_style(v).direction == direction::rtl ? box.left : box.right;
}

struct limits {
    int least, most;
};
limits limits_of(view& v, element& cell) {
    const style& s = cell.used_style(v);
    const int least = layout::to_pixels(v, cell, s.min_width, layout::axis::horizontal, 0);
    const int most =
        s.max_width.is_defined() ? layout::to_pixels(v, cell, s.max_width, layout::axis::horizontal, 0) : INT_MAX;
    return {std::max(0, least), std::max(least, most)};
}

// A column up to this one shares what the table has left: then the next one has to give the room.
bool shares_the_rest(view& v, element& cell) {
    for (element* e = &cell; e; e = e->prev_element()) {
        if (e->used_style(v).width.is_flex()) return true;
    }
    return false;
}

// Such a table shares its width among all columns, by the widths that they name.
bool has_own_width(view& v, element& cell) {
    element* table = cell.closest(u"table");
    return table && !table->used_style(v).width.is_undefined_or_auto();
}

bool can_be_dragged(view& v, element& cell) {
    const limits l = limits_of(v, cell);
    return l.least < l.most && (cell.next_element() || !(shares_the_rest(v, cell) || has_own_width(v, cell)));
}

void set_width(view& v, element& cell, int width) {
    cell.edit_runtime_style(&v, [&](style_prop_map& own) {
        return own.add_declaration(int(css_property_id::width), size_v::ppx(width).to_value());
    });
}

// The mouse may stand on either side of the edge, also in the gap between two cells.
element* find_dragged_cell(view& v, element& table, const event_mouse& m) {
    element* row = m.target ? m.target->closest(u"thead>tr", table.parent()) : nullptr;
    constexpr int reach = 3;
    for (element* e = row ? row->first_element() : nullptr; e; e = e->next_element()) {
        if (e->has_box() && std::abs(edge_of(v, *e) - m.in_view.x) <= reach) return can_be_dragged(v, *e) ? e : nullptr;
    }
    return nullptr;
}

void show_cursor(event_mouse& m) {
    constexpr int west_east = 7;
    m.cursor = gool::cursor::stock(west_east);
}

}  // namespace

void column_resizer::drag_to(view& v, element& table, int x) {
    const int sign = cell_->used_style(v).direction == direction::rtl ? -1 : 1;
    element* next = cell_->next_element();
    const int width = cell_->layout().width;
    const limits own = limits_of(v, *cell_);
    // From the start: while a table grows, its edges may stay where they are.
    int wider = std::clamp(width_ + sign * (x - pressed_at_), own.least, own.most) - width;
    const bool shares = next && shares_the_rest(v, *cell_), has_to_fit = next && !shares && has_own_width(v, *cell_);
    if (shares || has_to_fit) {  // what this one gets, the next one gives
        const limits its = limits_of(v, *next);
        const int room = next->layout().width;
        wider = room - std::clamp(room - wider, its.least, its.most);
    }
    if (!wider) return;
    if (has_to_fit) {
        // All name what they have: then there is nothing left to share.
        for (element* e = cell_->parent()->first_element(); e; e = e->next_element())
            set_width(v, *e, e->layout().width);
    }
    if (!shares) set_width(v, *cell_, width + wider);
    if (shares || has_to_fit) set_width(v, *next, next->layout().width - wider);
    v.request_full_relayout(table);
    v.post_event(event_behavior(cell_, cell_, behavior_code::state_change), true);
}

bool column_resizer::handle_mouse(view& v, element& table, event_mouse& m) {
    const int code = m.code();
    if (cell_) {
        show_cursor(m);
        if (code == mouse_code::up || v.capture_element() != cell_.get())
            cell_ = nullptr;
        else if (code == mouse_code::move || code == mouse_code::drag_request)
            drag_to(v, table, m.in_view.x);
        return true;
    }
    const bool clicks = code == mouse_code::double_click || code == mouse_code::triple_click;
    const bool presses = code == mouse_code::down && m.is_sinking() && m.buttons & main_button;
    if (!clicks && !presses && code != mouse_code::move && code != mouse_code::refresh) return false;
    const tool::handle<element> cell = find_dragged_cell(v, table, m);
    if (!cell) return false;
    show_cursor(m);
    if (clicks) {
        event_behavior told(cell, cell, behavior_code::named);
        told.custom_name = code == mouse_code::double_click ? u"doubleclick-gap" : u"tripleclick-gap";
        return !m.is_sinking() && v.send_event(told);
    }
    if (presses) {
        cell_ = cell;
        pressed_at_ = m.in_view.x;
        width_ = cell->layout().width;
        v.set_capture(cell.get(), true);
    }
    return true;
}

}  // namespace html::behavior
