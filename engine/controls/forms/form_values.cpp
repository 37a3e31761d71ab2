#include "controls/forms/form_values.h"

#include "controls/basic/checkable.h"
#include "dom/element_walker.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// What controls call themselves.
enum : int { button_role = 5, box_role = 6, radio_role = 7 };

using controls = tool::array<tool::handle<element>>;

// By their names, in the order of the page. What lies in a named element belongs to that one.
tool::dictionary<tool::ustring, controls> find_named(view& v, const element& root) {
    static const int name = attr::id_of_name("name");
    tool::dictionary<tool::ustring, controls> all;
    element_walker walk(root);
    while (element* e = walk.next()) {
        const tool::ustring& own = e->get_attribute(name);
        if (e->is_document() || !own.is_empty()) walk.skip_content();
        if (e->is_document() || own.is_empty()) continue;
        e->used_style(v);  // brings the behaviors
        all[own].push(e);
    }
    return all;
}

// Buttons and radio buttons share one value; all others have one each.
bool has_own_value(const tool::handle<element>& e) { return e->role() != button_role && e->role() != radio_role; }
bool are_many(const controls& group) { return std::count_if(group.begin(), group.end(), has_own_value) > 1; }

// ---- Collecting

tool::value collect(view&, const element& root, const element* submitter);

tool::value value_of(view& v, element& e, const element* submitter) {
    if (e.role() == button_role) return submitter == &e ? tool::value(true) : tool::value();
    tool::value own;
    if (any_behavior(e.behaviors(), [&](ctl& c) { return c.get_value(v, e, own); })) return own;
    return e.tag == tag::input ? tool::value(e.get_attribute(attr::value)) : collect(v, e, submitter);
}

// The submitter is null when nobody submits.
tool::value collect(view& v, const element& root, const element* submitter) {
    tool::value all;
    for (const auto& [name, group] : find_named(v, root)) {
        tool::value found;
        const bool is_list = are_many(group);
        if (is_list) found = tool::value::make_array();
        for (const tool::handle<element>& e : group) {
            if (submitter && e->is_disabled()) continue;
            const tool::value one = value_of(v, *e, submitter);
            if (is_list && one.is_defined())
                found.append(one);
            else if (found.is_undefined())
                found = one;
        }
        if (submitter && found.is_undefined()) continue;
        if (all.is_undefined()) all = tool::value::make_map();
        all.set_item(name, found);
    }
    return all;
}

// ---- Assigning

bool has_choice(const element& e) {
    return e.role() == radio_role || (e.role() == box_role && e.has_attribute(attr::value));
}
bool is_choice(const element& e, const tool::value& value) {
    return value.is_defined() && e.get_attribute(attr::value) == value.to_string();
}

void assign(view& v, element& e, const tool::value& value) {
    if (e.role() == button_role) return;
    if (has_choice(e) && !value.is(tool::value::kind::null))
        set_checked(v, e, is_choice(e, value));
    else if (!e.set_value(&v, value, true) && is_map(value))
        assign_values(v, e, value);
}

// Boxes are ticked when the list has their value, in whatever order. The others take what is left, one by one.
void assign_list(view& v, const controls& group, const tool::value& value) {
    tool::array<tool::value> items;
    value.each_item([&](const tool::value& item) { items.push(item); });
    for (const tool::handle<element>& e : group) {
        if (!has_choice(*e)) continue;
        const auto* found =
            std::find_if(items.begin(), items.end(), [&](const auto& one) { return is_choice(*e, one); });
        set_checked(v, *e, found != items.end());
        if (found != items.end()) items.remove(int(found - items.begin()));
    }
    int next = 0;
    for (const tool::handle<element>& e : group) {
        if (!has_choice(*e)) assign(v, *e, items.at(next++));
    }
}

}  // namespace

bool is_map(const tool::value& value) {
    return value.is_map() || (value.is(tool::value::kind::script_object) && value.units() == 1);
}

tool::value collect_values(view& v, element& form) { return collect(v, form, nullptr); }

tool::value collect_submitted_values(view& v, element& form, const element& submitter) {
    return collect(v, form, &submitter);
}

void assign_values(view& v, element& form, const tool::value& by_name) {
    const auto named = find_named(v, form);
    by_name.for_each([&](const tool::value& key, const tool::value& value) {
        const controls* group = named.find(key.to_string());
        if (group && are_many(*group)) {
            assign_list(v, *group, value);
        } else if (group) {
            for (const tool::handle<element>& e : *group) assign(v, *e, value);
        }
        return true;
    });
}

}  // namespace html::behavior
