#include "controls/forms/form_values.h"

#include "controls/basic/checkable.h"
#include "dom/edited_text.h"
#include "dom/element_walker.h"
#include "dom/given_values.h"
#include "dom/writers.h"
#include "foundation/patience.h"
#include "foundation/typed_text.h"
#include "view/accessibility/roles.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// What controls call themselves.
enum : int { button_role = 5, box_role = 6, radio_role = 7, link_role = 26, frame_role = 31 };

using controls = tool::array<tool::handle<element>>;

// Links look for a frame by its name, and nobody fills it in: a record would say what it shows. Any element may have
// these behaviors.
bool is_field(const element& e) {
    constexpr int others[] = {tag::a, tag::area, tag::iframe, tag::frame, tag::object, tag::video};
    const auto leads_on = [](const ctl& c) { return c.control_type() == link_role || c.control_type() == frame_role; };
    return std::ranges::count(others, e.tag) == 0 && !e.has_attribute(attr::href) &&
           !any_behavior(e.behaviors(), leads_on);
}

// Where the program has a field, boxes and lists of that name in a text would only find out what stands there: their
// styles ask a server for a picture of what is chosen.
void leave_out_guesses(controls& group, int text) {
    const auto is_own = [text](const tool::handle<element>& e) {
        return text_of(*e) == text && e->role() != button_role;
    };
    const auto own = std::ranges::find_if(group, is_own);
    if (own == group.end()) return;
    const int kind = (*own)->role();
    group.remove_if([&](const tool::handle<element>& e) { return text_of(*e) != text && e->role() != kind; });
}

// By their names, in the order of the page. What lies in a named element belongs to that one.
tool::dictionary<tool::ustring, controls> find_named(view& v, const element& root) {
    static const int name = attr::id_of_name("name");
    tool::dictionary<tool::ustring, controls> all;
    element_walker walk(root);
    while (element* e = tool::patience::is_over() ? nullptr : walk.next()) {
        const tool::ustring& own = e->get_attribute(name);
        // That of a text has its own fields: these get nothing that the program fills in, and kept for itself. One that
        // somebody's words begin around the program's, in the same text, gets nothing of that.
        if (e->tag == tag::form && is_quoted(*e)) {
            walk.skip_content();
            continue;
        }
        if (e->is_document() || !own.is_empty() || is_editor(*e)) walk.skip_content();
        if (e->is_document() || own.is_empty()) continue;
        // The form of a text has the fields of that. What the program has put among them, people fill in for the
        // program.
        if (!is_open_to(e, root)) continue;
        e->used_style(v);  // brings the behaviors
        if (is_field(*e)) all[own].push(e);
    }
    for (const auto& [name, group] : all) {
        if (group.size() > 1) leave_out_guesses(all[name], text_of(root));
    }
    return all;
}

// Buttons and radio buttons share one value; all others have one each.
bool has_own_value(const tool::handle<element>& e) { return e->role() != button_role && e->role() != radio_role; }
bool are_many(const controls& group) { return std::count_if(group.begin(), group.end(), has_own_value) > 1; }

// ---- Collecting

// The submitter is null when nobody submits.
tool::value collect(view&, const element& root, const shown_record&, const element* submitter);

// What people have begun, and no control can make a value of yet.
tool::value half_typed(view& v, element& e) {
    tool::ustring text;
    if (!e.is_empty()) any_behavior(e.behaviors(), [&](ctl& c) { return c.get_value_text(v, e, text); });
    const tool::wchars typed = text.to_slice().trim();
    return typed.is_empty() ? tool::value() : tool::value(typed);
}

tool::value value_of(view& v, element& e, const shown_record& shown, const element* submitter) {
    if (e.role() == button_role) return submitter == &e ? tool::value(true) : tool::value();
    tool::value own;
    if (any_behavior(e.behaviors(), [&](ctl& c) { return c.get_value(v, e, own); }))
        return own.is_defined() ? own : half_typed(v, e);
    return e.tag == tag::input ? tool::value(e.get_attribute(attr::value)) : collect(v, e, shown, submitter);
}

// As the record has them, so that it is the same text when it is written again.
tool::value in_order_of(const tool::value& record, const tool::value& all) {
    if (!record.is_map() || !all.is_map()) return all;
    tool::value sorted = tool::value::make_map();
    const auto& found = all.get_function()->params;
    record.for_each([&](const tool::value& name, const tool::value&) {
        if (const tool::value* one = found.find(name)) sorted.set_item(name, *one);
        return true;
    });
    for (const auto& [name, one] : found) sorted.set_item(name, one);
    return sorted;
}

bool has_choice(const element& e) {
    return e.role() == radio_role || (e.role() == box_role && e.has_attribute(attr::value));
}

tool::value collect(view& v, const element& root, const shown_record& record, const element* submitter) {
    tool::value all;
    for (const auto& [name, group] : find_named(v, root)) {
        const shown_record shown = record.item(name);
        tool::value found;
        const bool is_list = are_many(group);
        bool is_usable = false;
        if (is_list) found = tool::value::make_array();
        for (const tool::handle<element>& e : group) {
            if (submitter ? e->is_disabled() : e->role() == button_role) continue;
            is_usable = true;
            const tool::value one = value_of(v, *e, shown, submitter);
            // Rows have fields of one name: what is empty there keeps its place.
            const bool has_place = one.is_defined() || (e->role() != button_role && !has_choice(*e));
            if (is_list && has_place)
                found.append(one);
            else if (found.is_undefined())
                found = one;
        }
        // Only people choose files: a record may be anybody's.
        // A group has what its own fields have.
        const bool is_told_there = group[0]->role() == accessibility::control_kind::file || shown.given.is_map();
        if (is_usable && !is_told_there && shown.given.is_defined() && found == shown.told) found = shown.given;
        if (!is_usable || (submitter && found.is_undefined())) continue;
        if (all.is_undefined()) all = tool::value::make_map();
        all.set_item(name, found);
    }
    return in_order_of(record.given, all);
}

// ---- Assigning

bool is_choice(const element& e, const tool::value& value) {
    return value.is_defined() && !value.is(tool::value::kind::null) &&
           e.get_attribute(attr::value) == tool::exact_text(value);
}

void assign_map(view&, const element& root, const tool::value& by_name);

void assign(view& v, element& e, const tool::value& value) {
    if (e.role() == button_role) return;
    const bool may_be_mixed = e.role() == box_role && value.is(tool::value::kind::null);
    if (has_choice(e) && !may_be_mixed) return set_checked(v, e, is_choice(e, value));
    if (e.set_value(&v, value, true)) return;
    if (is_map(value)) return assign_map(v, e, value);
    if (!is_nothing(value)) return;
    for (const auto& [name, group] : find_named(v, e)) {
        for (const tool::handle<element>& field : group) assign(v, *field, {});
    }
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

void assign_map(view& v, const element& root, const tool::value& by_name) {
    const auto named = find_named(v, root);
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

}  // namespace

bool is_map(const tool::value& value) { return value.is_map() || value.is_script(tool::value::script_map); }

tool::value collect_values(view& v, element& form, const shown_record& shown) {
    return collect(v, form, shown, nullptr);
}

tool::value collect_submitted_values(view& v, element& form, const shown_record& shown, const element& submitter) {
    return collect(v, form, shown, &submitter);
}

void forget_half_typed(view& v, const element& form) {
    for (const auto& [name, group] : find_named(v, form)) {
        for (const tool::handle<element>& e : group) {
            tool::value whole;
            const bool is_control = any_behavior(e->behaviors(), [&](ctl& c) { return c.get_value(v, *e, whole); });
            if (!is_control)
                forget_half_typed(v, *e);
            else if (whole.is_undefined() && half_typed(v, *e).is_defined())
                any_behavior(e->behaviors(), [&](ctl& c) { return c.set_value(v, *e, {}); });
        }
    }
}

shown_record assign_values(view& v, element& form, const tool::value& by_name) {
    assign_map(v, form, by_name);
    return {by_name, collect_values(v, form, {})};
}

}  // namespace html::behavior
