// What controls tell each other and their hosts, beside the codes that everybody knows.
#pragma once

namespace html::behavior {

struct control_code {
    enum : int {
        item_highlighted = 10,    // of a menu
        selection_changing = 12,  // of a list, or of one of its options
        chosen_in_popup = 14,     // the "change" of a list that belongs to a drop-down
        popup_dismissing = 19,
        group_stepping = 20,  // of a masked input, which asks whether somebody knows better
        menu_done = 37,       // an item was chosen, and the menu has closed
        collapse = 144,
        expand = 145,
        open_request = 184,  // to a drop-down
        content_required = 254
    };
};

// The id of a method_call that says by its name what it wants.
inline constexpr int by_name = 255;

}  // namespace html::behavior
