#include "controls/basic/checkable.h"

#include "dom/element_walker.h"
#include "view/input/mouse.h"
#include "view/view.h"

#include <functional>

namespace html::behavior {

namespace {

bool is_tristate(const element& e) {
    static const int mixed = attr::id_of_name("mixed");
    return e.has_attribute(mixed);
}

bool is_nothing(const tool::value& v) { return v.is_undefined() || v.is(tool::value::kind::null); }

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
    auto tell_page = [&v, e = tool::handle<element>(&e), reason, at, take_back = std::move(take_back)] {
        event_behavior click(e, e, behavior_code::click, reason);
        click.in_view = at;
        if (e->view() == &v) v.send_event(click);
        if (e->view() != &v) return;
        if (click.is_default_prevented()) return take_back();
        event_behavior change(e, e, behavior_code::change, reason);
        v.send_event(change);
    };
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

bool checkbox::set_value(view& v, element& e, const tool::value& value) {
    if (is_tristate(e) && is_nothing(value))
        e.set_state(&v, element_state::mixed);
    else
        set_checked(v, e, e.has_attribute(attr::value) ? value == declared_value(e) : value.get_bool());
    return true;
}

// ---- Toggles

namespace {

// Of the unchecked and of the checked state; both are null when it has fewer.
struct option_pair {
    explicit option_pair(element& e) {
        const tool::array<tool::handle<element>> all = e.select_all(u"option");
        if (all.size() > 1) off = all[0], on = all[1];
    }
    tool::handle<element> off, on;
};

bool has_value(view& v, element& option, const tool::value& wanted) {
    tool::value own;
    return option.get_value(&v, own) && own == wanted;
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

bool bounds_group(const element& e) {
    return e.tag == tag::form || e.tag == tag::fieldset || e.tag == tag::body || e.is_document() ||
           e.stored_state().has(element_state::popup);
}

// Answers which one was checked before.
tool::handle<element> check_in_group(view& v, element& e) {
    static const int name = attr::id_of_name("name");
    const tool::ustring group = e.get_attribute(name);
    element* around = e.parent();
    while (!group.is_empty() && around && !bounds_group(*around) && around->parent()) around = around->parent();
    tool::array<tool::handle<element>> others;
    element_walker walk(around ? *around : e);
    while (element* one = walk.next()) {
        if (one == &e || !one->has_state(element_state::checked) || !one->find_behavior("radio")) continue;
        if (group.is_empty() ? one->tag == e.tag : one->get_attribute(name) == group) others.push(one);
    }
    for (const tool::handle<element>& other : others) other->clear_state(&v, element_state::checked);
    e.apply_state(&v, element_state::checked);
    return others.is_empty() ? nullptr : others.front();
}

}  // namespace

// Of several that the markup has checked, the last one counts.
bool radio::attached(view& v, element& e) {
    if (e.has_state(element_state::checked)) check_in_group(v, e);
    return abutton::attached(v, e);
}

void radio::do_click(view& v, element& e, int reason) {
    if (e.has_state(element_state::checked)) return tell(v, e, behavior_code::click, reason);
    const tool::handle<element> before = check_in_group(v, e);
    tell_choice(v, e, reason, [&v, &e, before] {
        e.clear_state(&v, element_state::checked);
        if (before && before->view() == &v) before->set_state(&v, element_state::checked);
    });
}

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

bool radio::set_value(view&, element& e, const tool::value& value) {
    e.set_attribute(attr::value, value.to_string());
    return true;
}

}  // namespace html::behavior
