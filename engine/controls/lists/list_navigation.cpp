// Where keys lead in a list.
#include "controls/basic/buttons.h"
#include "controls/lists/options.h"
#include "controls/lists/select_list.h"
#include "controls/shared/keys.h"
#include "layout/layout_flow.h"
#include "layout/used_sizes.h"
#include "view/input/key_codes.h"
#include "view/view.h"

#include <optional>

namespace html::behavior {

namespace {

// Where this holds, left and right go from item to item, and up and down across the lines; for all
// other flows, handle_key() has it the other way round.
bool lies_in_rows(const element& list) {
    const int flow = list.flow().code();
    return flow == flow_code::horizontal || flow == flow_code::horizontal_wrap || flow == flow_code::text ||
           flow == flow_code::w3grid;
}

// Seen whole; or, of an item that is higher than the list, as much as the list can show.
bool is_seen(const gool::rect& item, const gool::rect& room) {
    if (item.height() > room.height()) return item.top <= room.top && item.bottom >= room.bottom;
    return item.top >= room.top && item.bottom <= room.bottom;
}

}  // namespace

// Null means that there is nowhere to go. Without a current item, next begins at the first item
// and previous at the last, just as the steps first and last do.
element* select_ctl::find_step(view& v, element& list, step s) const {
    element* now = current_item();
    switch (s) {
        case step::start:
            for (element* e = nullptr; (e = step_to_item(v, list, e, true));) {
                if (e->has_attribute(attr::selected)) return e;
            }
            return step_to_item(v, list, nullptr, true);
        case step::next: return step_to_item(v, list, now, true);
        case step::previous: return step_to_item(v, list, now, false);
        case step::first: return step_to_item(v, list, nullptr, true);
        case step::last: return step_to_item(v, list, nullptr, false);
        case step::page_down:
        case step::page_up: return find_page(v, list, s == step::page_down);
        default: return find_cell(v, list, s);
    }
}

// The last item that is seen whole; from there on, a page further.
element* select_ctl::find_page(view& v, element& list, bool down) const {
    element* now = current_item();
    if (!now) return step_to_item(v, list, nullptr, down);
    element *passed = nullptr, *next = step_to_item(v, list, now, down);
    if (!list.is_visible_up_to(v)) {  // a closed drop-down has no places
        // Up to eight items further: from the third item to the eleventh, or to the last one if
        // fewer follow.
        for (int lines = 8; lines-- > 0 && next; next = step_to_item(v, list, next, down)) passed = next;
        return passed;
    }
    const gool::rect room = layout::get_client_box(v, list).translated(list.position_in_view(v));
    auto box_of = [&](element* e) { return e->get_border_box(v, origin::view); };
    for (; next && is_seen(box_of(next), room); next = step_to_item(v, list, next, down)) passed = next;
    if (passed) return passed;
    const gool::rect from = box_of(now);
    // Already at the edge, so it goes one room further, measured from the current item. In a room
    // 200 high, with the current item from 180 to 200, the end is 380: the first item that reaches
    // down to 380 is taken, and the current one still fits above it. If none reaches it, the last
    // item passed is taken.
    const int end = down ? from.top + room.height() : from.bottom - room.height();
    for (; next; next = step_to_item(v, list, next, down)) {
        passed = next;
        const gool::rect box = box_of(next);
        if (down ? box.bottom >= end : box.top <= end) break;
    }
    return passed;
}

// Items that stand in lines, as words do, have no columns: in the next line, the one whose middle is nearest.
element* select_ctl::find_in_next_line(view& v, element& list, bool down) const {
    auto box_of = [&](element* e) { return e->get_border_box(v, origin::view); };
    element *found = nullptr, *next = current_item();
    const gool::rect from = box_of(next);
    std::optional<gool::rect> line;
    int nearest = INT_MAX;
    while ((next = step_to_item(v, list, next, down))) {
        const gool::rect box = box_of(next);
        // Passes the rest of the current item's own line, which still overlaps it in height.
        if (down ? box.top < from.bottom : box.bottom > from.top) continue;
        if (!line) line = box;
        if (down ? box.top >= line->bottom : box.bottom <= line->top) break;
        // Left plus right is twice the middle, so nothing needs halving. From 100 to 140 that is
        // 240; 60 to 100 is 80 away and 110 to 150 only 20, so the latter wins. At equal distance
        // the one met first stays.
        const int distance = std::abs(box.left + box.right - from.left - from.right);
        if (distance < nearest) nearest = distance, found = next;
    }
    return found;
}

// Across the lines of a list; where it has only one, to its end.
element* select_ctl::find_cell(view& v, element& list, step s) const {
    const layout_flow& flow = list.flow();
    const bool forth = s == step::right || s == step::down, across = s == step::right || s == step::left;
    element* now = current_item();
    element* cell = nullptr;
    if (now && flow.code() == flow_code::w3grid) return find_in_next_line(v, list, forth);
    if (now && now->layout_parent() == &list && (across ? flow.get_column_count(list) : flow.get_row_count(list)) > 1) {
        const gool::rect box = now->layout().border_box();
        // The middle of the item decides its cell. From row 1, column 2, down asks for row 2,
        // column 2, and left for row 1, column 1.
        const int row = flow.row_at(v, list, (box.top + box.bottom) / 2),
                  column = flow.column_at(v, list, (box.left + box.right) / 2), by = forth ? 1 : -1;
        if (!across && column < 0) return find_in_next_line(v, list, forth);
        if (row >= 0 && column >= 0) cell = flow.get_cell(list, across ? row : row + by, across ? column + by : column);
    }
    // A neighbour that is no item stops the step instead of being skipped.
    if (cell) return is_item(v, list, *cell) ? cell : nullptr;
    // Without a cell, right and down lead to the last item, left and up to the first.
    return step_to_item(v, list, nullptr, !forth);
}

bool select_ctl::navigate(view& v, element& list, step s, unsigned modifiers, int reason) {
    const bool begins = s == step::next || s == step::previous || s == step::down || s == step::up;
    // An item that step::start made current without choosing it is offered for one step. If A is
    // offered and unchecked, the next arrow key chooses A itself, and the one after that goes on
    // to B. Whatever the step is, the offer is used up.
    tool::handle<element> to = std::exchange(offered_item_, {}).lock();
    const bool is_taken = begins && to && to == current_item() && !to->stored_state().has(element_state::checked);
    if (!is_taken || keys_move_current_only()) to = find_step(v, list, s);
    if (!to) return false;
    // A drop-down that opens has its choice already, or none.
    const bool is_declared = to->has_attribute(attr::selected) && !is_popup_list(list);
    const bool chooses = !keys_move_current_only() && (s != step::start || is_declared);
    set_current_item(v, list, *to, modifiers, chooses);
    if (s == step::start && !chooses) offered_item_ = to;
    // The start is told to nobody, and where keys only move the current item, the change is told
    // when the space bar chooses it.
    if (chooses && s != step::start) notify_change(v, list, *to, reason);
    return true;
}

// The next one behind the current item, if that begins so, too; else the first one.
element* select_ctl::find_beginning(view& v, const element& list, const tool::ustring& letters) const {
    element *first = nullptr, *now = current_item();
    bool is_behind = false;
    for (element* e = nullptr; (e = step_to_item(v, list, e, true));) {
        if (e->has_state(element_state::node) || !begins_with(*e, letters)) continue;
        if (is_behind) return e;
        if (!first) first = e;
        // Set only for an item that matches, so the search wraps: with Bar, Baz and Box and the
        // letter b, Bar leads to Baz, and Box leads back to Bar.
        is_behind = e == now;
    }
    return first;
}

bool select_ctl::go_to_typed(view& v, element& list, const event_key& k) {
    constexpr unsigned commands = key_modifier::ctrl | key_modifier::left_alt | key_modifier::meta;
    const bool has_marks = selection_mode() == mode::checkmarks, space_chooses = has_marks || keys_move_current_only();
    // Shortcuts and a space that chooses end the letters collected so far; anywhere else a space
    // belongs to what is typed.
    if (k.key_modifiers & commands || (space_chooses && k.key_code == key::space)) return typed_.end(), false;
    const tool::handle<element> now = current_item();
    const tool::handle<element> found = typed_.add(
        typed_character(k), now.get(), [&](const tool::ustring& letters) { return find_beginning(v, list, letters); });
    if (!found) return false;
    if (found == now && now->stored_state().has(element_state::checked)) return true;
    set_current_item(v, list, *found, 0, true);
    // With check marks, set_current_item() has only moved the cursor, so nothing has changed.
    if (!has_marks) notify_change(v, list, *found, by_keyboard);
    return true;
}

bool select_ctl::handle_key(view& v, element& list, event_key& k) {
    if (k.code_word == event_key::character) return go_to_typed(v, list, k);
    if (k.code_word != event_key::down) return false;
    const bool rows = lies_in_rows(list);
    std::optional<step> to;
    switch (k.key_code) {
        case key::space: {
            const tool::handle<element> now = current_item_.lock();
            // Where keys choose at once, the space is left to go_to_typed(), which gets it as a
            // character.
            if (!keys_move_current_only() || !now) return false;
            if (now == checked_item()) return true;
            set_current_item(v, list, *now, 0, true);
            notify_change(v, list, *now, by_keyboard);
            return true;
        }
        case key::right: to = rows ? step::next : step::right; break;
        case key::left: to = rows ? step::previous : step::left; break;
        case key::down: to = rows ? step::down : step::next; break;
        case key::up: to = rows ? step::up : step::previous; break;
        case key::page_down: to = step::page_down; break;
        case key::page_up: to = step::page_up; break;
        case key::home: to = step::first; break;
        case key::end: to = step::last; break;
        default: return false;
    }
    return navigate(v, list, *to, k.key_modifiers, by_keyboard);
}

}  // namespace html::behavior
