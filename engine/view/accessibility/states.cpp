#include "view/accessibility/states.h"

#include "dom/element_values.h"
#include "view/accessibility/roles.h"
#include "view/events/behavior.h"
#include "view/view.h"

namespace html::accessibility {

namespace {

// In a list whose options have marks of their own, checked and selected are two things.
bool has_checkable_options(const element& option) {
    for (const element* e = option.parent(); e; e = e->parent()) {
        const int kind = e->role();
        if (kind == control_kind::list || kind == control_kind::multiple_list || kind == control_kind::tree)
            return any_behavior(e->behaviors(), [](ctl& c) { return c.name().to_slice().ends_with("-checkmarks"); });
    }
    return false;
}

}  // namespace

live live_setting_of(const element& e) {
    static const int aria_live = attr::id_of_name("aria-live");
    const tool::ustring& setting = e.get_attribute(aria_live);
    return setting == u"assertive" ? live::assertive : setting == u"polite" ? live::polite : live::off;
}

state_set states_of(view& v, element& e) {
    e.used_style(v);  // brings the behaviors
    const int kind = e.role();
    state_set s{.own = e.stored_state(),
                .is_shown = e.is_exposed(v),
                .is_enabled = !e.is_disabled(),
                .is_focusable = e.is_focusable(v),
                .opens_popup = kind == control_kind::drop_down || kind == control_kind::popup_menu,
                .can_be_checked = kind == control_kind::check_box || kind == control_kind::radio_button ||
                                  kind == control_kind::toggle};
    if (any_behavior(e.behaviors(), [&](ctl& c) { return c.a11y_states(v, e, s.own); })) return s;
    // The date of a calendar, the item of a menu.
    if (!is_option(e)) {
        const bool is_marked = s.own.has(element_state::current) && (e.tag == tag::td || e.tag == tag::li);
        s.own.set(element_state::selected, is_marked || s.own.has(element_state::selected));
        return s;
    }
    s.can_be_checked = has_checkable_options(e);
    if (!s.own.has(element_state::checked)) return s;
    if (!s.can_be_checked) s.own.set(element_state::checked | element_state::mixed, false);
    s.own.set(element_state::selected, true);
    return s;
}

}  // namespace html::accessibility
