/*
 * Keeps the cursor and the choice of a list as state bits on its options, with weak handles to the
 * same elements beside them. Mouse, focus, access keys, scripts and set values lead to
 * update_item_bits, which changes the bits, restyles and posts events; set_current_item and
 * clear_selection use it for whole moves. While setting_value_ is on, the change happens but
 * nobody is told. When the content changes, items that have left are forgotten first; then a value
 * that found no option is tried again, or the markup is asked once more.
 */
#include "controls/lists/select_list.h"

#include "controls/basic/buttons.h"
#include "controls/lists/options.h"
#include "controls/shared/control_codes.h"
#include "foundation/scope.h"
#include "foundation/typed_text.h"
#include "layout/used_sizes.h"
#include "platform/application.h"
#include "style/length.h"
#include "style/restyle_scope.h"
#include "view/events/script_members.h"
#include "view/input/mouse_buttons.h"
#include "view/popups/popups.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html::behavior {

namespace {

constexpr int usual_lines = 8;
constexpr uint64_t marks = element_state::current | element_state::checked | element_state::anchor;

element* find_by_value(const element& list, const tool::value& wanted) {
    // Both sides are compared as text, after the option's value was typed by the owner's "as". Of
    // several options with the same value, the first one in the page is found.
    const tool::ustring &as = value_owner(list).get_attribute(attr::as), text = tool::exact_text(wanted);
    for (element* e = nullptr; (e = step_below(list, e, true));) {
        if (is_option(*e) && tool::exact_text(option_value(*e, as)) == text) return e;
    }
    return nullptr;
}

}  // namespace

bool is_popup_list(const element& list) {
    constexpr int drop_down = 10;
    return list.tag == tag::popup || (list.parent() && list.parent()->role() == drop_down);
}

const element& value_owner(const element& list) { return is_popup_list(list) && list.parent() ? *list.parent() : list; }

bool select_ctl::query_interface(std::string_view name, void** out) {
    if (name != script_answers::interface_name) return ctl::query_interface(name, out);
    if (out) *out = static_cast<script_answers*>(this);
    return true;
}

// ---- Which elements are items

// What is disabled around the list concerns its input, not what it holds.
bool select_ctl::is_item(view& v, const element& list, const element& e) const {
    if (!is_option(e) || !e.is_visible(v)) return false;
    for (const element* at = &e; at && at != &list; at = at->parent()) {
        if (at->is_disabled_itself()) return false;
    }
    return true;
}

element* select_ctl::item_of(view& v, const element& list, element* target) const {
    while (target && target != &list && !is_item(v, list, *target)) target = target->parent();
    return target == &list ? nullptr : target;
}

element* select_ctl::step_to_item(view& v, const element& list, element* from, bool forwards) const {
    // Whether it is one follows from its style, which may take it away.
    for (tool::handle<element> at = from; (at = step_below(list, at.get(), forwards));) {
        const bool is_one = is_item(v, list, *at);
        if (!list.contains(at.get())) return nullptr;
        if (is_one) return at.get();
    }
    return nullptr;
}

// ---- Coming and going

bool select_ctl::attached(view& v, element& list) {
    // What was chosen before it came here holds over its markup.
    is_chosen_from(list) ? select_declared(v, list) : follow_markup(v, list);
    return true;
}

void select_ctl::follow_markup(view& v, element& list) {
    tool::auto_state quiet(setting_value_, true);
    const element& owner = value_owner(list);
    if (const attribute_item* value = owner.attributes().find(attr::value)) {
        set_value(v, list, typed_value(*value, owner.get_attribute(attr::as)));
        return;
    }
    clear_selection(v, true);
    // An empty missing_ means that no value was asked for, so options that come later may still be
    // chosen by the markup.
    missing_.reset();
    select_declared(v, list);
}

// Other options have come in place of the chosen one. What the markup names holds for them, too, if one has that value.
void select_ctl::choose_again(view& v, element& list) {
    const element& owner = value_owner(list);
    const attribute_item* value = is_chosen_from(list) ? nullptr : owner.attributes().find(attr::value);
    const bool is_there = value && find_by_value(list, typed_value(*value, owner.get_attribute(attr::as)));
    is_there ? follow_markup(v, list) : select_declared(v, list);
}

void select_ctl::on_attribute_change(view& v, element& list, int attribute) {
    if (attribute == attr::value) follow_markup(v, list);
}

void select_ctl::select_declared(view& v, element& list) {
    tool::auto_state quiet(setting_value_, true);
    const bool has_choice = is_chosen_from(list);
    for (element* e = nullptr; (e = step_below(list, e, true));) {
        // One that can't be chosen again, too.
        if (!is_option(*e) || !(has_choice ? take_choice(*e) : e->has_attribute(attr::selected))) continue;
        update_item_bits(v, *e, element_state::current | element_state::checked, element_state::mixed);
        checked_item_ = e;
        return;
    }
    if (!is_popup_list(list)) return;
    // With nothing chosen, a popup makes its first item current without checking it, so get_value
    // still answers undefined.
    offered_item_ = step_to_item(v, list, nullptr, true);
    if (element* first = offered_item_.get()) update_item_bits(v, *first, element_state::current, 0);
}

// Whoever hears an offered item now would hear nothing when the first arrow takes it.
bool select_ctl::a11y_focus_item(view&, element& list, tool::handle<element>& item) {
    const element* const offered = offered_item_.get();
    const bool waits = offered && offered == current_item() && !offered->stored_state().has(element_state::checked);
    if (waits && !keys_move_current_only()) item = is_popup_list(list) ? list.parent() : &list;
    return bool(item);
}

// The bits on the options stay, and that is how a behavior attached next finds the choice with
// is_chosen_from.
void select_ctl::detached(view*, element&) {
    current_item_.reset();
    checked_item_.reset();
    marked_.clear();
}

// What has left the list takes no state along.
void select_ctl::forget_leavers(view& v, const element& list) {
    auto has_left = [&](const tool::weak_handle<element>& one) {
        const tool::handle<element> item = one.lock();
        if (item && list.contains(item.get())) return false;
        // Only clears, so update_item_bits adds nothing to marked_ while remove_if goes through
        // it.
        if (item) update_item_bits(v, *item, 0, marks | element_state::mixed);
        return true;
    };
    marked_.remove_if(has_left);
    for (tool::weak_handle<element>* one : {&current_item_, &checked_item_}) {
        // A copy is asked, because clearing the current bit resets current_item_ in the middle of
        // the call.
        if (has_left(tool::weak_handle<element>(*one))) one->reset();
    }
}

// ---- The states

void select_ctl::update_item_bits(view& v, element& item, uint64_t set, uint64_t clear) {
    const tool::handle<element> keep(&item);
    item.derived_state(element_state::none);  // its attributes have been read
    const uint64_t before = item.stored_state().all();
    // Only real changes are left: with current and checked to set on an item that is current
    // already, checked alone remains. With nothing left there is no restyling and no event.
    set &= ~before, clear &= before;
    if (!set && !clear) return;
    if (set & element_state::current) {
        // The item that was current loses its bit first. That inner call resets current_item_,
        // which then takes the new item; the other way round, no handle would lead to the old one
        // any more.
        if (const tool::handle<element> last = current_item_.lock())
            update_item_bits(v, *last, 0, element_state::current);
        current_item_ = &item;
    }
    if (clear & element_state::current && current_item() == &item) current_item_.reset();
    constexpr uint64_t lasting = element_state::checked | element_state::anchor;
    // Clearing a bit takes no entry out of marked_; clear_selection sorts that out. An item that
    // is checked and then becomes the anchor is not pushed again, as before has a lasting bit.
    if (selection_mode() != mode::single && set & lasting && !(before & lasting)) marked_.push(&item);

    item.set_stored_state(set, true);
    item.set_stored_state(clear, false);
    restyle_scope::states_changed(v, item, set | clear);
    if (setting_value_) return;
    if (set & element_state::current)
        v.post_event(event_behavior(&item, &item, behavior_code::current_state_change), true);
    if ((set | clear) & element_state::checked)
        v.post_event(
            event_behavior(&item, &item, control_code::selection_changing, bool(set & element_state::checked)));
}

// Answers whether an item had such bits. Without with_anchor, the anchor keeps its bit and its
// place in marked_, so that the next range can still begin there.
bool select_ctl::clear_selection(view& v, bool with_anchor) {
    const uint64_t bits = with_anchor ? marks : marks & ~uint64_t(element_state::anchor);
    bool any = false;
    tool::array<tool::weak_handle<element>> all = std::exchange(marked_, {});
    // In single mode update_item_bits puts nothing in marked_, so these two lead to what has to be
    // cleared.
    all.push(current_item_);
    all.push(checked_item_);
    for (const tool::weak_handle<element>& one : all) {
        const tool::handle<element> item = one.lock();
        if (!item || !item->stored_state().has(marks)) continue;
        any |= item->stored_state().has(bits);
        update_item_bits(v, *item, 0, bits);
        if (item->stored_state().has(marks)) marked_.push(item);
    }
    current_item_.reset();
    checked_item_.reset();
    return any;
}

// With the cursor on B and the choice on A, choosing C clears both bits of B, then those of A, and
// sets them on C. Without also_check only the cursor moves, and A stays chosen.
bool select_ctl::set_current_item(view& v, element& list, element& item, unsigned, bool also_check) {
    if (also_check) missing_.reset();
    const uint64_t bits = element_state::current | (also_check ? element_state::checked : element_state::none);
    // Held from before the change, as update_item_bits resets current_item_ when the old item
    // loses its bit.
    const tool::handle<element> keep(&item), before = current_item_.lock(), chosen = checked_item_.lock();
    if (before == &item && (item.stored_state().all() & bits) == bits) return true;
    if (before && before != &item) update_item_bits(v, *before, 0, bits);
    if (also_check && chosen && chosen != &item) update_item_bits(v, *chosen, 0, bits);
    update_item_bits(v, item, bits, 0);
    if (also_check) checked_item_ = &item;
    // A node holds its whole branch, so its first element, the caption, is what gets scrolled into
    // view.
    element* caption = item.has_state(element_state::node) ? item.first_element() : nullptr;
    show_in_container(v, list, caption ? *caption : item);
    return true;
}

bool select_ctl::set_current_option(view& v, element& list, element* option) {
    tool::auto_state quiet(setting_value_, true);
    if (option) return list.contains(option) && set_current_item(v, list, *option, 0, true);
    // Undefined, not empty: to choose nothing is a choice, too, and options that arrive later
    // don't undo it by the markup.
    missing_ = tool::value();
    return clear_selection(v, true);
}

namespace {

// The drop-down that speaks for the list shows what has become of it.
bool tell_owner(view& v, element& list, element& changing, uint64_t bits) {
    element* owner = is_popup_list(list) ? list.parent() : nullptr;
    if (owner) any_behavior(owner->behaviors(), [&](ctl& c) { return c.on_state_changing(v, *owner, changing, bits); });
    return true;
}

}  // namespace

bool select_ctl::on_state_changing(view& v, element& list, element& changing, uint64_t bits) {
    if (!list.contains(&changing) || !is_item(v, list, changing)) return false;
    tool::auto_state quiet(setting_value_, true);
    // With a single choice the old one has to give way, so this goes through set_current_item;
    // lists with several just add the bits.
    if (selection_mode() == mode::single)
        set_current_item(v, list, changing, 0, bits & element_state::checked);
    else
        update_item_bits(v, changing, bits, 0);
    return tell_owner(v, list, changing, bits);
}

bool select_ctl::on_state_clearing(view& v, element& list, element& changing, uint64_t bits) {
    if (!list.contains(&changing) || !is_item(v, list, changing)) return false;
    tool::auto_state quiet(setting_value_, true);
    // Setting checked in a single list has made the option current, too, so taking it away takes
    // both.
    if (bits & element_state::checked && selection_mode() == mode::single) bits |= element_state::current;
    update_item_bits(v, changing, 0, bits);
    if (bits & element_state::checked && checked_item() == &changing) checked_item_.reset();
    return tell_owner(v, list, changing, bits);
}

// ---- What it is worth

bool select_ctl::get_value(view&, element& list, tool::value& value) {
    // A value waiting in missing_ is not told here: without a checked item the answer is
    // undefined.
    element* chosen = checked_item();
    value = chosen ? option_value(*chosen, value_owner(list).get_attribute(attr::as)) : tool::value();
    return true;
}

bool select_ctl::set_value(view& v, element& list, const tool::value& value) {
    tool::auto_state quiet(setting_value_, true);
    element* wanted = value.is_defined() ? find_by_value(list, value) : nullptr;
    // The option with the value need not be the item: in a tree with captions as items, the
    // caption of a node is chosen for it.
    if (wanted) wanted = &item_of_option(*wanted);
    if (wanted && wanted == checked_item()) return true;
    const tool::handle<element> keep(wanted);
    clear_selection(v, true);
    // Without a match the selection stays cleared and the value waits in missing_. Set to "b" with
    // only "a" there, a single list takes "b" when a content change brings it.
    if (wanted)
        set_current_item(v, list, *wanted, 0, true);
    else
        missing_ = value;
    return true;
}

// ---- Sizes

// With room for the bar that it may need. Below a drop-down, it is at least as wide as that.
bool select_ctl::intrinsic_width(view& v, element& list, int& width) {
    const size_v bar(length_keyword::system_scrollbar_width);
    width = layout::get_max_content_width(v, list) + layout::to_pixels(v, list, bar, layout::axis::horizontal, 0);
    // With an owner 200 wide and 10 of its own extras, the list gets a width of at least 190.
    if (const element* owner = v.popups().owner_of(list))
        width = std::max(width, owner->layout().border_box().width() - layout::get_horizontal_outer_extras(v, list));
    return true;
}

// So many lines; of a popup no more than it has, and than the screen has room for.
bool select_ctl::intrinsic_height(view& v, element& list, int& height) {
    constexpr int most_lines = 10'000;
    int lines = 0;
    value_owner(list).get_attribute_or_style_int(attr::size, lines);
    lines = std::min(lines, most_lines);
    const element* owner = v.popups().owner_of(list);
    // Without a usable size there are 8 lines. For a popup, a size of 1 counts as none, so it gets
    // 8 as well.
    if (lines <= 0 || (owner && lines == 1)) lines = usual_lines;
    element* first = step_to_item(v, list, nullptr, true);
    if (first && first->has_state(element_state::node) && first->first_element()) first = first->first_element();
    constexpr float usual_line = 1.6f;  // of the font's size: an empty list is as high as one that is full
    const double line = first ? layout::get_max_content_height(v, *first) + layout::get_vertical_inner_extras(v, *first)
                              : std::round(usual_line * v.get_font(list.used_style(v)).description().size);
    height = gool::whole_pixels(line * lines);
    if (!owner) return true;
    const int screen = v.application().monitor_work_area(v).height();
    // Two fifths of what the screen has beside the owner. With 1040 for the screen and 40 for the
    // owner that is 400, so 30 lines of 20 are cut from 600 to 400, while a list with just 5 such
    // options takes 100.
    const int limit = (screen - owner->layout().border_box().height()) * 2 / 5;
    const int all = layout::get_max_content_height(v, list) - list.layout().inner_insets().vertical();
    height = std::min({height, limit, all});
    return true;
}

// ---- What the user does

void select_ctl::notify_change(view& v, element& list, element& item, int reason) {
    if (setting_value_) return;
    // A list in a popup posts chosen_in_popup in place of "change". Either one is posted after
    // selection_changing.
    const int code = is_popup_list(list) ? int(control_code::chosen_in_popup) : int(behavior_code::change);
    v.post_event(event_behavior(&item, &list, control_code::selection_changing, reason));
    v.post_event(event_behavior(&item, &list, code, reason), true);
}

bool select_ctl::handle_mouse(view& v, element& list, event_mouse& m) {
    if (!(m.buttons & main_button)) return false;
    offered_item_.reset();
    const bool is_pressed = list.stored_state().has(element_state::pressed);
    switch (m.code_word) {
        case mouse_code::down:
            v.set_capture(&list);
            v.set_focus(&list, focus_cause::mouse);
            break;
        case mouse_code::up:
            if (!is_pressed) return false;
            v.release_capture(list);
            break;
        case mouse_code::move:
            if (!is_pressed) return false;
            break;
        case mouse_code::double_click: break;
        default: return false;
    }
    const tool::handle<element> item = item_of(v, list, m.target.get()), chosen = checked_item_.lock();
    // A drag is told of at its end, with the item checked last, even if the button is let go
    // beside the items. The exchange makes the flag ready for the next drag.
    if (m.code_word == mouse_code::up && std::exchange(was_dragged_, false) && chosen)
        notify_change(v, list, *chosen, by_mouse);
    return item && on_item_mouse(v, list, m, *item);
}

// With the button held, the mouse goes on choosing; who listens hears of the last one.
bool select_ctl::on_item_mouse(view& v, element& list, event_mouse& m, element& item) {
    if (m.code_word == mouse_code::move) {
        if (current_item() == &item) return true;
        set_current_item(v, list, item, m.key_modifiers, true);
        // Pressed on an unchecked A and drawn over B to C, the list tells of a change to A at once
        // and to C on release, but of none to B.
        was_dragged_ = true;
        return true;
    }
    if (m.code_word != mouse_code::down) return false;
    if (checked_item() == &item) return true;
    set_current_item(v, list, item, m.key_modifiers, true);
    notify_change(v, list, item, m.icon_element ? by_mouse_on_icon : int(by_mouse));
    return true;
}

bool select_ctl::handle_focus(view& v, element& list, event_focus& f) {
    // A press brings the focus by mouse and then picks an item itself, so there is nothing to do
    // for it here.
    if (f.code_word != focus_code::in || f.cause == focus_cause::mouse) return false;
    // When the window gets the keys back, a list stays where people have scrolled it.
    const bool is_scrolled = f.cause == focus_cause::code && get_scroll_position(list).y > 0;
    if (const tool::handle<element> now = current_item_.lock())
        update_item_bits(v, *now, element_state::current, 0);
    else if (!is_scrolled)
        navigate(v, list, step::start, 0, by_mouse);
    return false;
}

bool select_ctl::handle_behavior_event(view& v, element& list, event_behavior& what) {
    const int code = what.code();
    if (code == behavior_code::content_change && !what.is_sinking()) {
        // Has to come first: a handle to an option that is alive but gone from the list would
        // otherwise count as a current or checked item below, and nothing would be chosen anew.
        forget_leavers(v, list);
        if (selection_mode() != mode::single) check_late_options(v, list);
        // set_value takes its argument by reference and empties missing_ on success, hence the
        // copy. If missing_ is empty and nothing is current or checked, the markup decides again.
        if (missing_ && missing_->is_defined() && selection_mode() == mode::single && find_by_value(list, *missing_))
            set_value(v, list, tool::value(*missing_));
        else if (!missing_ && !current_item() && !checked_item())
            choose_again(v, list);
        return false;
    }
    if (what.code_word == behavior_code::access_key) {
        const tool::handle<element> option = what.target;
        const bool is_own = option != &list && is_item(v, list, *option);
        if (is_own) press_item(v, list, *option);
        return is_own;
    }
    const element* option = what.source();
    return code == behavior_code::current_state_change && selection_mode() == mode::single && !what.is_sinking() &&
           option && option != &list && is_option(*option);
}

void select_ctl::press_item(view& v, element& list, element& item) {
    // set_current_item answers true for an item that was chosen already, so listeners hear of that
    // press, too.
    if (set_current_item(v, list, item, 0, true)) notify_change(v, list, item, by_code);
}

bool select_ctl::handle_command(view& v, element& list, event_command& c) {
    if (c.is_sinking() || c.is_handled() || c.command != u"set-current") return false;
    const tool::handle<element> item = item_of(v, list, c.target.get());
    // Goes quietly, as set_current_option posts no events. Without an item, or with another code,
    // nothing changes, but the answer is still true.
    if (item && c.code() == event_command::execute) set_current_option(v, list, item.get());
    return true;
}

// ---- Scripts

namespace {

constexpr script_member rows[] = {
    script_property<&select_ctl::get_options>("options"),
    script_property<&select_ctl::get_script_option, &select_ctl::set_script_option>("currentOption"),
    script_method<&select_ctl::option_by_value>("optionByValue", 1),
};
constinit const script_members list_members{"select", rows};

}  // namespace

const script_members* select_ctl::members() const { return &list_members; }

tool::value select_ctl::get_script_option(view&, element&) { return tool::value::make_resource(get_current_option()); }

void select_ctl::set_script_option(view& v, element& list, const tool::value& option) {
    set_current_option(v, list, tool::as<element>(option.get_resource()));
}

tool::value select_ctl::option_by_value(view&, element& list, tool::slice<tool::value> arguments) {
    // A call without arguments is answered like one without a match, by a null element.
    return tool::value::make_resource(arguments.is_empty() ? nullptr : find_by_value(list, arguments[0]));
}

}  // namespace html::behavior
