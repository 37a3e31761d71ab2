/*
 * Keeps several options of a list checked at once, set by values, by markup, by mouse and by keys.
 * Values are compared as texts: check_values() clears a choice that differs and hands over to
 * check_late_options(), which checks what is there and leaves the rest in missing_ for a later
 * call. In a list with ranges, set_current_item() both moves and checks, going by anchor_, and its
 * callers tell of the change afterwards. With check marks, it only moves, and turn() does the
 * checking and the telling.
 */
#include "controls/lists/multiple_selection.h"

#include "controls/basic/buttons.h"
#include "controls/lists/options.h"
#include "foundation/scope.h"
#include "foundation/typed_text.h"
#include "view/input/key_codes.h"
#include "view/scrolling/scroll_commands.h"
#include "view/view.h"

namespace html::behavior {

namespace {

constexpr uint64_t current = element_state::current, checked = element_state::checked, anchor = element_state::anchor;

// Those without options of their own.
template <class Visit>
void each_option(const element& list, Visit&& visit) {
    for (tool::handle<element> e = nullptr; (e = step_below(list, e.get(), true));) {
        if (is_option(*e) && !e->has_state(element_state::node)) visit(*e);
    }
}

// By their texts, and whether they are there.
class wanted_options {
public:
    explicit wanted_options(const tool::value& values) {
        values.each_item([&](const tool::value& one) { found_[tool::exact_text(one)] = false; });
    }
    bool* find(element& option) { return found_.find(tool::exact_text(option_value(option, u"auto"))); }
    const bool* find(element& option) const { return const_cast<wanted_options*>(this)->find(option); }
    // Needs the values that the constructor got, since each is looked up without a test for null.
    // Of a, b and c with only b found, a and c are left.
    tool::value not_found(const tool::value& values) const {
        tool::value rest = tool::value::make_array();
        values.each_item([&](const tool::value& one) {
            if (!*found_.find(tool::exact_text(one))) rest.append(one);
        });
        return rest;
    }

private:
    tool::dictionary<tool::ustring, bool> found_;
};

}  // namespace

// ---- The value

tool::value select_ctl::checked_values(const element& list) {
    tool::value all = tool::value::make_array();
    each_option(list, [&](element& option) {
        if (option.has_state(checked)) all.append(option_value(option, u"auto"));
    });
    return all;
}

// Values are the same when their texts are. Where all that is wanted is chosen, the keys go on from where they are.
void select_ctl::check_values(view& v, element& list, const tool::value& value) {
    tool::auto_state quiet(setting_value_, true);
    missing_ = tool::value::make_array();
    value.each_item([&](const tool::value& one) {
        // Null stands for no choice, so it leaves an empty array and nothing is waited for.
        if (!one.is(tool::value::kind::null)) missing_->append(one);
    });
    const wanted_options wanted(*missing_);
    bool is_chosen = true;
    // Must see each option, also those that are checked but not wanted. With a and b wanted, a and
    // b checked stay as they are; with c checked too, all is cleared and a and b are checked anew.
    each_option(list, [&](element& option) { is_chosen &= option.has_state(checked) == bool(wanted.find(option)); });
    if (!is_chosen) clear_selection(v, false);
    check_late_options(v, list);
}

void select_ctl::check_late_options(view& v, element& list) {
    if (!missing_ || !missing_->size()) return;
    tool::auto_state quiet(setting_value_, true);
    wanted_options wanted(*missing_);
    each_option(list, [&](element& option) {
        if (bool* const found = wanted.find(option)) *found = true, update_item_bits(v, option, checked, 0);
    });
    missing_ = wanted.not_found(*missing_);
}

void select_ctl::check_declared(view& v, element& list) {
    tool::auto_state quiet(setting_value_, true);
    element* first = nullptr;
    // If is_chosen_from() says that there is a choice already, take_choice() decides for each
    // option, and the selected attribute isn't asked.
    const bool has_choice = is_chosen_from(list);
    each_option(list, [&](element& option) {
        const bool is_declared = option.has_attribute(attr::selected) && !option.is_disabled_itself();
        if (!(has_choice ? take_choice(option) : is_declared)) return;
        if (!first) first = &option;
        update_item_bits(v, option, checked, element_state::mixed);
    });
    // Only the first one checked becomes the current option, where the keys begin.
    if (first) update_item_bits(v, *first, current, 0);
}

bool select_multiple_ctl::get_value(view&, element& list, tool::value& value) {
    value = checked_values(list);
    return true;
}

bool select_multiple_ctl::set_value(view& v, element& list, const tool::value& value) {
    check_values(v, list, value);
    return true;
}

bool select_multiple_ctl::set_current_option(view& v, element& list, element* option) {
    tool::auto_state quiet(setting_value_, true);
    if (!option) return clear_selection(v, true);
    return list.contains(option) && set_current_item(v, list, *option, 0, true);
}

// ---- Ranges

// A filter may have hidden the end where it began.
void select_multiple_ctl::check_range(view& v, element& list, element& from, element& to) {
    // The ends may come in either order: the one met first opens the range, the other closes it.
    // From the fourth option to the second, 2, 3 and 4 are checked. An end counts even if it is no
    // item now, but isn't checked then.
    bool is_inside = false;
    for (tool::handle<element> e = nullptr; (e = step_below(list, e.get(), true));) {
        const bool is_end = e == &from || e == &to;
        if ((is_inside || is_end) && is_item(v, list, *e)) update_item_bits(v, *e, checked, 0);
        if (is_end && (is_inside || &from == &to)) return;
        is_inside |= is_end;
    }
}

bool select_multiple_ctl::set_current_item(view& v, element& list, element& item, unsigned modifiers, bool also_check) {
    const tool::handle<element> keep(&item);
    tool::handle<element> from = anchor_.get() ? anchor_.lock() : current_item_.lock();
    if (from && !list.contains(from.get())) from = nullptr;
    // With both keys held, ctrl wins and no range is made.
    const bool adds = modifiers & key_modifier::ctrl, extends = !adds && modifiers & key_modifier::shift;
    if (!also_check) {
        update_item_bits(v, item, current, 0);
    } else if (extends) {
        if (!from) from = &item;
        // Each range is made anew from the same start: with the anchor at 2, shift at 5 checks 2
        // to 5, and shift at 3 then leaves 2 and 3.
        clear_selection(v, false);
        anchor_ = from;
        check_range(v, list, *from, item);
        update_item_bits(v, item, current, 0);
    } else {
        const bool was_checked = adds && item.stored_state().has(checked);
        // A plain choice replaces all others and also forgets the values still waited for, or an
        // option that comes later would be checked beside it.
        if (!adds) clear_selection(v, true), missing_ = tool::value::make_array();
        if (from) update_item_bits(v, *from, 0, anchor);
        anchor_ = &item;
        // Ctrl turns the item, so one that was checked loses the mark but still becomes current
        // and the start of the next range.
        update_item_bits(v, item, anchor | current | (was_checked ? 0 : checked), was_checked ? checked : 0);
    }
    show_in_container(v, list, item);
    return true;
}

bool select_multiple_ctl::on_item_mouse(view& v, element& list, event_mouse& m, element& item) {
    const bool moves = m.code_word == mouse_code::move;
    if (!moves && m.code_word != mouse_code::down) return false;
    // Without this, moving within one option with ctrl held would turn it again and again.
    if (moves && current_item() == &item) return true;
    set_current_item(v, list, item, m.key_modifiers, true);
    notify_change(v, list, item, by_mouse);
    return true;
}

// The space bar turns the current one, so that keys can choose options that aren't neighbours.
bool select_multiple_ctl::handle_key(view& v, element& list, event_key& k) {
    const bool is_command = k.code_word == event_key::down && k.key_modifiers & key_modifier::ctrl;
    if (is_command && k.key_code == key::a) return check_all(v, list), true;
    const tool::handle<element> now = is_command && k.key_code == key::space ? current_item() : nullptr;
    if (!now) return select_ctl::handle_key(v, list, k);
    // Ctrl goes along in the modifiers, which is what makes set_current_item() turn this option
    // and keep the others.
    set_current_item(v, list, *now, k.key_modifiers, true);
    notify_change(v, list, *now, by_keyboard);
    return true;
}

void select_multiple_ctl::check_all(view& v, element& list) {
    const auto next = [&](element* e) { return tool::handle<element>(step_to_item(v, list, e, true)); };
    const tool::handle<element> first = next(nullptr);
    // Looks for an item that is still unchecked. With check marks, the same key unchecks all once
    // there is none; other lists stay checked.
    tool::handle<element> open = first;
    while (open && open->stored_state().has(checked)) open = next(open.get());
    const bool unchecks = !open && selection_mode() == mode::checkmarks;
    for (tool::handle<element> e = first; e; e = next(e.get()))
        update_item_bits(v, *e, unchecks ? 0 : checked, unchecks ? checked : 0);
    if (first) notify_change(v, list, *first, by_keyboard);
}

// ---- Check marks

void select_ctl::tell_touched(view& v, element& item) {
    event_behavior touched(&item, &item, behavior_code::state_change, by_mouse);
    v.send_event(touched);
}

void select_checkmarks_ctl::turn(view& v, element& list, element& item, int reason) {
    const bool was_checked = item.stored_state().has(checked);
    update_item_bits(v, item, was_checked ? 0 : checked, was_checked ? checked : 0);
    notify_change(v, list, item, reason);
}

// The cursor checks nothing.
bool select_checkmarks_ctl::set_current_item(view& v, element& list, element& item, unsigned modifiers, bool) {
    return select_ctl::set_current_item(v, list, item, modifiers, false);
}

bool select_checkmarks_ctl::on_item_mouse(view& v, element& list, event_mouse& m, element& item) {
    if (m.code_word != mouse_code::down) return select_ctl::on_item_mouse(v, list, m, item);
    set_current_item(v, list, item, m.key_modifiers, false);
    // In the list of a drop-down field there is nothing else to do with an option.
    if (m.icon_element == &item || list.is_shown_as_popup()) turn(v, list, item, by_mouse);
    // Sent for a press beside the mark as well, when nothing was turned.
    tell_touched(v, item);
    return true;
}

void select_checkmarks_ctl::press_item(view& v, element& list, element& item) {
    set_current_item(v, list, item, 0, false);
    turn(v, list, item, by_code);
}

bool select_checkmarks_ctl::handle_key(view& v, element& list, event_key& k) {
    const tool::handle<element> now = current_item();
    // Taken here first, as set_current_item() checks nothing in this class, and the ctrl and space
    // of select_multiple_ctl would tell of a change that never was.
    if (k.code_word == event_key::down && k.key_code == key::space && now)
        return turn(v, list, *now, by_keyboard), true;
    return select_multiple_ctl::handle_key(v, list, k);
}

}  // namespace html::behavior
