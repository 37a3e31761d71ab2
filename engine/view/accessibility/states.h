// In which state people find an element.
#pragma once

#include "dom/element.h"

#include <optional>

namespace html::accessibility {

// Whose changes are read out without being asked for. What says nothing of it goes with what is around it.
enum class live { off, polite, assertive };
std::optional<live> live_setting_of(const element&);
bool is_read_whole(const element& region);  // as a message is that has changed; of others, only what is new

struct state_set {
    element_state own;  // with "selected" where an option of a plain list is checked
    bool is_shown = false, is_enabled = false, is_focusable = false, opens_popup = false, can_be_checked = false,
         is_required = false, is_in_list = false;  // a control, which may have thousands of items
    friend bool operator==(const state_set&, const state_set&) = default;
};
state_set states_of(view&, element&);

// What opens and closes a disclosure says whether that is open, as it has the focus; null for other elements.
element* summary_of(const element& disclosure);

}  // namespace html::accessibility
