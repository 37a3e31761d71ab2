/*
 * Turns behavior events, changed attributes and changed state bits into notices for the current
 * listener. The three functions keep nothing between calls: they map what they get to a kind of
 * notice and hand it to tell, which does nothing without a listener or a view. What has no mapping
 * is dropped. One call may send two notices, as for an option and the list around it.
 */
#include "view/accessibility/notices.h"

#include "dom/element_values.h"
#include "view/accessibility/roles.h"
#include "view/events/event_records.h"
#include "view/view.h"

#include <algorithm>

namespace html::accessibility {

namespace {

constexpr int item_highlighted = 10;  // in menus

// For the three kinds below, the change is one of state; for others it is a new value. Where an
// option caused it, as in a list, that option has a new state too.
void tell_of_change(view& v, element& target, element* source) {
    const int kind = target.role();
    const bool is_state =
        kind == control_kind::button || kind == control_kind::check_box || kind == control_kind::radio_button;
    tell(&v, target, is_state ? notice::state : notice::value);
    if (!is_state && source && is_option(*source)) tell(&v, *source, notice::state);
}

}  // namespace

void tell_of_event(view& v, const event& e) {
    // The group must be tested before the cast below, which is right only for behavior events.
    // Sinking events are left out, so that one which sinks and then bubbles is told once.
    if (e.group() != event_group::behavior || !e.target || e.is_sinking()) return;
    const auto& what = static_cast<const event_behavior&>(e);
    element& target = *e.target;
    using code = behavior_code;
    switch (what.code()) {
        case code::change: return tell_of_change(v, target, what.source());
        case code::state_change:
        case node_event::collapse:
        case node_event::expand: return tell(&v, target, notice::state);
        case code::selection_change: return tell(&v, target, notice::text_selection);
        case code::popup_ready:
        case code::popup_dismissed: return tell(&v, target, notice::shown);
        // The item is the source here, not the target, and without it there is nothing to point
        // at.
        case item_highlighted:
            if (what.source()) tell(&v, *what.source(), notice::focus);
            return;
        case code::current_state_change: return tell(&v, target, notice::focus);
        default: return;
    }
}

void tell_of_attribute(view& v, element& e, int attribute) {
    // Static, so that the names are looked up no more than once.
    static const std::pair<int, notice> rows[] = {{attr::aria_label, notice::name},
                                                  {attr::aria_labelledby, notice::name},
                                                  {attr::aria_describedby, notice::description},
                                                  {attr::aria_description, notice::description},
                                                  {attr::aria_hidden, notice::shown},
                                                  {attr::id_of_name("aria-valuenow"), notice::value},
                                                  {attr::id_of_name("aria-checked"), notice::state},
                                                  {attr::id_of_name("aria-selected"), notice::state},
                                                  {attr::id_of_name("aria-expanded"), notice::state},
                                                  {attr::id_of_name("aria-invalid"), notice::state},
                                                  {attr::id_of_name("aria-required"), notice::state},
                                                  {attr::id_of_name("required"), notice::state}};
    const auto row = std::ranges::find(rows, attribute, &std::pair<int, notice>::first);
    if (row != std::end(rows)) tell(&v, e, row->second);
}

void tell_of_states(view& v, element& e, uint64_t changed) {
    using s = element_state;
    constexpr uint64_t told = s::checked | s::mixed | s::selected | s::current | s::expanded | s::collapsed |
                              s::disabled | s::read_only | s::invalid | s::busy | s::visited;
    // One notice for the whole mask: if selected and current change together, the listener hears
    // once.
    if (changed & told) tell(&v, e, notice::state);
    // The listener is tested here as well, which spares the walk up to the list when nobody
    // assists. An item that loses its check counts like one that gains it.
    element* const list = listener::current && changed & s::checked && is_option(e) ? list_around(e) : nullptr;
    if (list) tell(&v, *list, notice::choice);
}

}  // namespace html::accessibility
