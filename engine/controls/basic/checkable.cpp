/*
 * Gives check boxes, toggles and radio buttons their state, their value and their answer to a
 * click. The state lives in the bits of the element. A click changes it first and then goes
 * through tell_choice, which sends the click event and, unless that is refused, a change event; a
 * refusal runs a callback that puts the former state back. Radio buttons go through
 * check_in_group, which clears the others of the group, and named ones are noted per document, so
 * that attaching needs no search.
 */
#include "controls/basic/checkable.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/radio_group.h"
#include "dom/writers.h"
#include "foundation/typed_text.h"
#include "style/restyle_scope.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/view.h"

#include <functional>
#include <unordered_map>

namespace html::behavior {

namespace {

bool is_tristate(const element& e) {
    static const int mixed = attr::id_of_name("mixed");
    return e.has_attribute(mixed);
}

bool is_nothing(const tool::value& v) { return v.is_undefined() || v.is(tool::value::kind::null); }

// Values are the same when their texts are.
bool is_value_of(const tool::value& given, const tool::value& own) {
    return !is_nothing(given) && tool::exact_text(given) == tool::exact_text(own);
}

tool::value declared_value(element& e) {
    tool::value declared;
    e.get_value(nullptr, declared, true);
    return declared;
}

}  // namespace

void set_checked(view& v, element& e, bool on) {
    if (on)
        e.set_state(&v, element_state::checked);
    else
        e.clear_state(&v, element_state::checked | element_state::mixed);
}

namespace {

// The page may refuse the click: then all is as before, and nobody hears of a change.
void tell_choice(view& v, element& e, int reason, std::function<void()> take_back) {
    const gool::point at = reason == by_mouse ? v.mouse().position() : gool::point();
    // The handle keeps the element alive until a posted call has run; the callbacks hold it by
    // plain reference and rely on that.
    auto tell_page = [&v, e = tool::handle<element>(&e), reason, at, take_back = std::move(take_back)] {
        event_behavior click(e, e, behavior_code::click, reason);
        click.in_view = at;
        if (e->view() == &v) v.send_event(click);
        // Handlers of the click may have taken the element out of this view. Then no change is
        // told, and nothing is taken back.
        if (e->view() != &v) return;
        if (click.is_default_prevented()) return take_back();
        event_behavior change(e, e, behavior_code::change, reason);
        v.send_event(change);
    };
    // A script gets both events before its call returns. After a user's click the state has
    // changed already, but the events wait for the posted call.
    reason == by_code ? tell_page() : v.post(tell_page);
}

}  // namespace

// ---- Check boxes

// Whether it is checked has been read already; texts for the third state count as "checked" there.
bool checkbox::attached(view& v, element& e) {
    if (!is_tristate(e)) return true;
    const tool::ustring& state = e.get_attribute(attr::checked);
    if (state == u"mixed" || state == u"null" || state == u"undefined") e.set_state(&v, element_state::mixed);
    return true;
}

// With the third state, clicks lead from unchecked to mixed, on to checked, and back to unchecked.
// Without it they just alternate.
void checkbox::do_click(view& v, element& e, int reason) {
    const element_state now = e.stored_state();
    if (is_tristate(e) && !now.has(element_state::checked | element_state::mixed))
        e.set_state(&v, element_state::mixed);
    else
        set_checked(v, e, !now.has(element_state::checked));
    tell_choice(v, e, reason, [&v, &e, now] {
        if (now.has(element_state::mixed))
            e.set_state(&v, element_state::mixed);
        else
            set_checked(v, e, now.has(element_state::checked));
    });
}

// With a "value" of "red" the answer is "red" while checked and an empty value otherwise; without
// that attribute it is true or false. The third state is tested first and gives null in both
// cases.
bool checkbox::get_value(view&, element& e, tool::value& value) {
    const element_state now = e.effective_state();
    if (is_tristate(e) && now.has(element_state::mixed))
        value = tool::value::make_null();
    else if (!e.has_attribute(attr::value))
        value = now.has(element_state::checked);
    else
        value = now.has(element_state::checked) ? declared_value(e) : tool::value();
    return true;
}

// With a "value" of "red", setting "red" checks the box, and other values, true among them,
// uncheck it. Null and undefined choose the third state where there is one, and else uncheck such
// a box.
bool checkbox::set_value(view& v, element& e, const tool::value& value) {
    if (is_tristate(e) && is_nothing(value))
        e.set_state(&v, element_state::mixed);
    else
        set_checked(v, e, e.has_attribute(attr::value) ? is_value_of(value, declared_value(e)) : value.get_bool());
    return true;
}

// ---- Toggles

namespace {

// Of the unchecked and of the checked state; both are null when it has fewer.
struct option_pair {
    // The first two options count, further ones are ignored. Both handles are set together, so
    // testing one of them is enough.
    explicit option_pair(element& e) {
        const tool::array<tool::handle<element>> all = e.select_all(u"option");
        if (all.size() > 1) off = all[0], on = all[1];
    }
    tool::handle<element> off, on;
};

bool has_value(view& v, element& option, const tool::value& wanted) {
    tool::value own;
    return option.get_value(&v, own) && is_value_of(wanted, own);
}

}  // namespace

bool toggle::attached(view& v, element& e) {
    if (!e.has_state(element_state::checked) && e.has_attribute(attr::value))
        set_value(v, e, e.get_attribute(attr::value));
    return true;
}

bool toggle::get_value(view& v, element& e, tool::value& value) {
    const option_pair options(e);
    if (!options.on) return checkbox::get_value(v, e, value);
    return (e.has_state(element_state::checked) ? options.on : options.off)->get_value(&v, value);
}

bool toggle::set_value(view& v, element& e, const tool::value& value) {
    const option_pair options(e);
    if (!options.on) return checkbox::set_value(v, e, value);
    // The unchecked option is asked first, so it wins when both have the same value. A value of
    // neither is treated as for a check box.
    if (has_value(v, *options.off, value))
        set_checked(v, e, false);
    else if (has_value(v, *options.on, value))
        set_checked(v, e, true);
    else
        return checkbox::set_value(v, e, value);
    return true;
}

// ---- Radio buttons

namespace {

// The checked ones of a page, by their groups. As pages come, each would else look for the others of its group among
// thousands.
class checked_buttons final : public tool::resource_x<checked_buttons> {
public:
    static checked_buttons& of(document& page) {
        tool::array<tool::handle<tool::resource>>& kept = page.extras().resources;
        for (const tool::handle<tool::resource>& one : kept) {
            if (auto* found = tool::as<checked_buttons>(one.get())) return *found;
        }
        const tool::handle<checked_buttons> made = new checked_buttons;
        kept.push(made);
        return *made;
    }
    tool::weak_handle<element>& last_of(const radio_group& group) {
        // The number of the container takes the upper half of the key, the hash of the name the
        // lower. Different names may share a hash, so an entry is a hint that attached() confirms
        // with group.has(). A missing entry is created empty.
        return all_[uint64_t(group.around->uid()) << 32 | group.name.hash()];
    }

private:
    std::unordered_map<uint64_t, tool::weak_handle<element>> all_;
};

void note_checked(element& e, const radio_group& group) {
    if (document* page = group.name.is_empty() ? nullptr : e.get_document())
        checked_buttons::of(*page).last_of(group) = tool::weak_handle<element>(&e);
}

// Answers which one was checked before.
tool::handle<element> check_in_group(view& v, element& e) {
    tool::handle<element> before;
    const radio_group group(e);
    // All others that are checked get cleared, but the first one found is what a refused click
    // brings back.
    for (const tool::handle<element>& other : group.members()) {
        if (other == &e || !other->has_state(element_state::checked)) continue;
        if (!before) before = other;
        other->clear_state(&v, element_state::checked);
    }
    note_checked(e, group);
    e.apply_state(&v, element_state::checked);
    // Until now, all of them were ":indeterminate", and ":invalid" where one is required.
    if (!before) {
        for (const tool::handle<element>& other : group.members())
            restyle_scope::states_changed(v, *other, element_state::mixed | element_state::invalid);
    }
    return before;
}

}  // namespace

// Of several that the markup has checked, the last one counts.
bool radio::attached(view& v, element& e) {
    if (e.has_state(element_state::checked)) {
        const radio_group group(e);
        document* page = group.name.is_empty() ? nullptr : e.get_document();
        if (!page) {
            check_in_group(v, e);
        } else {
            // Read before note_checked replaces the entry. If A and then B of one group are
            // checked in the markup, A finds no entry and is noted; B finds A, takes its place
            // there and clears it.
            const tool::handle<element> before = checked_buttons::of(*page).last_of(group).lock();
            const bool is_other = before && before != &e && group.has(*before);
            // A text of somebody doesn't take back what the page has checked.
            const bool keeps_other = is_other && !reaches(e, attr::name, before.get());
            if (!keeps_other) note_checked(e, group);
            if (is_other) (keeps_other ? e : *before).clear_state(&v, element_state::checked);
        }
    }
    return abutton::attached(v, e);
}

element* radio::tab_group(element& e, tool::ustring& name) {
    const radio_group group(e);
    name = group.name;
    return group.around;
}

// To the next one that can be chosen, which is chosen by that; from the last to the first.
bool radio::press_arrow(view& v, element& e, int key) {
    tool::array<tool::handle<element>> all = radio_group(e).members();
    // The button itself stays in the list even if it can't be chosen, as its place is where the
    // step starts.
    all.remove_if([&](const tool::handle<element>& one) { return one != &e && !one->is_focusable(v); });
    const bool is_forth = key == key::right || key == key::down;
    const int count = all.size(), at = all.index_of(&e);
    if (at < 0) return false;  // the page itself belongs to no group
    // Adding count - 1 steps back without going below zero: with three buttons, back from 0 gives
    // (0 + 2) % 3 = 2, and forth from 2 gives 3 % 3 = 0.
    const tool::handle<element> next = all[(at + (is_forth ? 1 : count - 1)) % count];
    if (next == &e) return false;
    v.set_focus(next.get(), is_forth ? focus_cause::next_key : focus_cause::previous_key, true);
    // The focus may have ended up elsewhere; then the button is not chosen, though the key still
    // counts as handled.
    if (v.focus_element() == next) do_click(v, *next, by_keyboard);
    return true;
}

void radio::do_click(view& v, element& e, int reason) {
    if (e.has_state(element_state::checked)) return tell(v, e, behavior_code::click, reason);
    const tool::handle<element> before = check_in_group(v, e);
    // If none was checked before, a refusal leaves the group with none again. A former one that
    // has left the view since is not checked again.
    tell_choice(v, e, reason, [&v, &e, before] {
        e.clear_state(&v, element_state::checked);
        if (before && before->view() == &v) before->set_state(&v, element_state::checked);
    });
}

// Takes over when the checked bit alone changes on this element itself: check_in_group has then
// set it and cleared the others before true is returned.
bool radio::on_state_changing(view& v, element& e, element& changing, uint64_t bits) {
    if (&e != &changing || bits != element_state::checked) return false;
    check_in_group(v, e);
    return true;
}

bool radio::get_value(view&, element& e, tool::value& value) {
    if (!e.has_state(element_state::checked))
        value = {};
    else
        value = e.has_attribute(attr::value) ? declared_value(e) : tool::value(true);
    return true;
}

// Unlike with a check box, this chooses nothing: it replaces the attribute that get_value reports
// while the button is checked.
bool radio::set_value(view&, element& e, const tool::value& value) {
    e.set_attribute(attr::value, value.to_string());
    return true;
}

}  // namespace html::behavior
