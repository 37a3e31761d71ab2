/*
 * Puts together what is said of an element's condition. states_of starts from the stored state
 * bits and corrects them in a fixed order: by the kind of control, the parts of a date, the
 * disclosure, the aria attributes, the behaviors, and last the rules for options. A later step may
 * overrule an earlier one, so moving one changes the result. live_setting_of and is_read_whole
 * stand apart: they go by attributes alone, and tell how the changes of a region are read.
 */
#include "view/accessibility/states.h"

#include "dom/element_values.h"
#include "view/accessibility/names.h"
#include "view/accessibility/roles.h"
#include "view/events/behavior.h"
#include "view/view.h"

namespace html::accessibility {

namespace {

// In a list whose options have marks of their own, checked and selected are two things.
bool has_checkable_options(const element& option) {
    // Without a list around it the answer is no. Otherwise one behavior of the list whose name
    // ends in "-checkmarks" is enough.
    const element* const list = list_around(option);
    return list && any_behavior(list->behaviors(), [](ctl& c) { return c.name().to_slice().ends_with("-checkmarks"); });
}

// What a page says of the controls that it makes itself.
void take_attributes(const element& e, element_state& s) {
    static const int checked = attr::id_of_name("aria-checked"), selected = attr::id_of_name("aria-selected"),
                     expanded = attr::id_of_name("aria-expanded"), invalid = attr::id_of_name("aria-invalid");
    // An empty value leaves the stored bits alone. "mixed" clears checked and sets mixed, "false"
    // clears both.
    if (const tool::ustring& is = e.get_attribute(checked); !is.is_empty()) {
        s.set(element_state::checked, is == u"true");
        s.set(element_state::mixed, is == u"mixed");
    }
    if (const tool::ustring& is = e.get_attribute(selected); !is.is_empty())
        s.set(element_state::selected, is == u"true");
    if (const tool::ustring& is = e.get_attribute(expanded); !is.is_empty()) {
        // Two separate tests, so a value that is neither "true" nor "false" clears both bits.
        s.set(element_state::expanded, is == u"true");
        s.set(element_state::collapsed, is == u"false");
    }
    // Whatever is not "false" counts as invalid, "spelling" as much as "true".
    if (const tool::ustring& is = e.get_attribute(invalid); !is.is_empty())
        s.set(element_state::invalid, is != u"false");
}

bool must_be_filled_in(const element& e) {
    static const int required = attr::id_of_name("required"), aria_required = attr::id_of_name("aria-required");
    return e.attributes().get_bool(required) || e.get_attribute(aria_required) == u"true";
}

// People are still about to write one that lacks a part.
bool is_wrong_date(view& v, const element& caption) {
    // One empty part is enough to call the date not wrong yet, whatever the field itself says.
    for (element* part = caption.first_element(); part; part = part->next_element()) {
        if (unit_of(*part) && value_of(v, *part).is_empty()) return false;
    }
    return caption.parent()->has_state(element_state::invalid);
}

bool has_submenu(const element& item) {
    // Looks at direct children only; a menu deeper down does not count.
    const element* child = item.first_element();
    while (child && child->tag != tag::menu) child = child->next_element();
    return child;
}

bool is_summary(const element& e) {
    return e.tag == tag::summary || e.get_attribute(attr::role) == u"summary" || e.has_class(u"summary");
}

}  // namespace

// A written aria-live outranks the role: an alert with "off", or with an unknown word, is off. An
// empty result means that the element says nothing itself.
std::optional<live> live_setting_of(const element& e) {
    static const int aria_live = attr::id_of_name("aria-live");
    const tool::ustring &setting = e.get_attribute(aria_live), &role = e.get_attribute(attr::role);
    if (setting == u"assertive") return live::assertive;
    if (setting == u"polite") return live::polite;
    if (!setting.is_empty()) return live::off;
    if (role == u"alert") return live::assertive;
    if (role == u"log" || role == u"status") return live::polite;
    return {};
}

// A log is live too, but is left out here, so that its old entries are not read again.
bool is_read_whole(const element& region) {
    const tool::ustring& role = region.get_attribute(attr::role);
    return role == u"alert" || role == u"status";
}

state_set states_of(view& v, element& e) {
    e.used_style(v);  // brings the behaviors
    const int kind = e.role();
    const role is = role_of(v, e);
    state_set s{.own = e.stored_state(),
                .is_shown = e.is_exposed(v),
                .is_enabled = !e.is_disabled(),
                .is_focusable = e.is_focusable(v),
                .opens_popup = kind == control_kind::drop_down || kind == control_kind::popup_menu ||
                               (is == role::menu_item && has_submenu(e)),
                .can_be_checked = is == role::check_box || is == role::radio_button || is == role::toggle};
    // Makes the two bits opposites, so a drop-down is reported as exactly one of them at this
    // point.
    if (kind == control_kind::drop_down) s.own.set(element_state::collapsed, !s.own.has(element_state::expanded));
    // A single part takes over the verdict on the whole date, in place of its own bit.
    if (unit_of(e)) s.own.set(element_state::invalid, is_wrong_date(v, *e.parent()));
    s.is_required = must_be_filled_in(e);
    s.is_in_list = list_around(e);
    // The disclosure loses both bits here, and its summary gets one of them below, taken from the
    // stored state of the disclosure.
    if (summary_of(e)) s.own.set(element_state::expanded | element_state::collapsed, false);
    if (const element* above = e.parent(); above && summary_of(*above) == &e)
        s.own.set(
            above->stored_state().has(element_state::expanded) ? element_state::expanded : element_state::collapsed,
            true);
    take_attributes(e, s.own);
    // A behavior that answers true has the last word: the rules for marked items and options below
    // are skipped.
    if (any_behavior(e.behaviors(), [&](ctl& c) { return c.a11y_states(v, e, s.own); })) return s;
    // The date of a calendar, the item of a menu.
    if (!is_option(e)) {
        const bool is_marked = s.own.has(element_state::current) && (e.tag == tag::td || e.tag == tag::li);
        if (is_marked) s.own.set(element_state::selected, true);
        return s;
    }
    s.can_be_checked = has_checkable_options(e);
    if (!s.own.has(element_state::checked)) return s;
    // In a plain list a checked option ends as selected only; in one with checkmarks it keeps
    // checked and is selected as well.
    if (!s.can_be_checked) s.own.set(element_state::checked | element_state::mixed, false);
    s.own.set(element_state::selected, true);
    return s;
}

element* summary_of(const element& disclosure) {
    element* child = disclosure.find_behavior("details") ? disclosure.first_element() : nullptr;
    while (child && !is_summary(*child)) child = child->next_element();
    return child;
}

}  // namespace html::accessibility
