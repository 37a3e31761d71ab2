#include "controls/lists/checkmark_tree.h"

#include "controls/lists/options.h"
#include "foundation/scope.h"
#include "view/input/key_codes.h"
#include "view/view.h"

#include <optional>

namespace html::behavior {

namespace {

bool is_node(const element& e) { return e.has_state(element_state::node); }

// Disabled ones keep their marks, and don't count.
template <class Visit>
void each_enabled_child(const element& holder, Visit&& visit) {
    for (tool::handle<element> e = holder.first_element(); e; e = e->next_element()) {
        if (is_option(*e) && !e->is_disabled_itself()) visit(*e);
    }
}

}  // namespace

// ---- The marks

tree_checkmarks_ctl::mark tree_checkmarks_ctl::mark_of(const element& option) {
    const element_state now = option.stored_state();
    return now.has(element_state::mixed)     ? mark::mixed
           : now.has(element_state::checked) ? mark::checked
                                             : mark::unchecked;
}

void tree_checkmarks_ctl::set_mark(view& v, element& option, mark m) {
    constexpr uint64_t both = element_state::checked | element_state::mixed;
    const uint64_t wanted = m == mark::mixed     ? element_state::mixed
                            : m == mark::checked ? element_state::checked
                                                 : element_state::none;
    update_item_bits(v, option, wanted, both & ~wanted);
}

void tree_checkmarks_ctl::check_all_in(view& v, element& node, mark m) {
    set_mark(v, node, m);
    each_enabled_child(node, [&](element& option) { check_all_in(v, option, m); });
}

tree_checkmarks_ctl::mark tree_checkmarks_ctl::sum_up(view& v, element& holder, bool deep) {
    std::optional<mark> all;
    each_enabled_child(holder, [&](element& option) {
        const mark own = deep && is_node(option) ? sum_up(v, option, true) : mark_of(option);
        if (deep) set_mark(v, option, own);
        all = !all || *all == own ? own : mark::mixed;
    });
    return all.value_or(mark::unchecked);
}

bool tree_checkmarks_ctl::toggle_mark(view& v, element& list, element* target) {
    while (target && target != &list && target->tag != tag::option) target = target->parent();
    const tool::handle<element> option = target == &list ? nullptr : target;
    if (!option) return false;
    const mark fresh = mark_of(*option) == mark::checked ? mark::unchecked : mark::checked;
    {
        tool::auto_state quiet(setting_value_, true);
        check_all_in(v, *option, fresh);
        for (element* above = option->parent(); above && above != &list; above = above->parent()) {
            if (is_node(*above)) set_mark(v, *above, sum_up(v, *above, false));
        }
    }
    event_behavior changing(option, &list, behavior_code::changing, fresh == mark::checked);
    v.send_event(changing);
    v.post_event(event_behavior(option, option, behavior_code::change, fresh == mark::checked));
    return true;
}

// ---- The value

void tree_checkmarks_ctl::select_declared(view& v, element& list) {
    check_declared(v, list);
    tool::auto_state quiet(setting_value_, true);
    sum_up(v, list, true);
}

bool tree_checkmarks_ctl::get_value(view&, element& list, tool::value& value) {
    value = checked_values(list);
    return true;
}

bool tree_checkmarks_ctl::set_value(view& v, element& list, const tool::value& value) {
    check_values(v, list, value);
    tool::auto_state quiet(setting_value_, true);
    sum_up(v, list, true);
    return true;
}

// ---- What the user does

bool tree_checkmarks_ctl::set_current_item(view& v, element& list, element& item, unsigned modifiers, bool) {
    return tree_view_ctl::set_current_item(v, list, item, modifiers, false);
}

bool tree_checkmarks_ctl::handle_key(view& v, element& list, event_key& k) {
    const tool::handle<element> now = current_item();
    if (k.code_word == event_key::down && k.key_code == key::space && now) return toggle_mark(v, list, now.get());
    return tree_view_ctl::handle_key(v, list, k);
}

// A node's own icon opens it; its mark is the icon of its caption.
bool tree_checkmarks_ctl::on_item_mouse(view& v, element& list, event_mouse& m, element& item) {
    if (m.code_word != mouse_code::down) return tree_view_ctl::on_item_mouse(v, list, m, item);
    if (m.icon_element && m.icon_element == (is_node(item) ? item.first_element() : &item))
        return toggle_mark(v, list, &item);
    set_current_item(v, list, item, m.key_modifiers, false);
    tell_touched(v, item);
    return true;
}

// An option may hold a control of its own, whose click means the option.
bool tree_checkmarks_ctl::handle_behavior_event(view& v, element& list, event_behavior& what) {
    if (what.code_word == behavior_code::click) return toggle_mark(v, list, what.target.get());
    const bool is_handled = tree_view_ctl::handle_behavior_event(v, list, what);
    if (what.code() == behavior_code::content_change && !what.is_sinking()) {
        tool::auto_state quiet(setting_value_, true);
        sum_up(v, list, true);
    }
    return is_handled;
}

}  // namespace html::behavior
