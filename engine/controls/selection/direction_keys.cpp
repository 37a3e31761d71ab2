/*
 * Watches key events for Ctrl and Shift held together and, at the second release, names the
 * writing direction for the side of that Shift key.
 */
#include "controls/selection/direction_keys.h"

#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/input/key_codes.h"
#include "view/view.h"

namespace html::behavior {

const char16_t* direction_keys::follow(view& v, element& e, const event_key& k) {
    const bool is_shift = k.key_code == key::left_shift || k.key_code == key::right_shift;
    const bool is_ctrl = k.key_code == key::left_control || k.key_code == key::right_control;
    if (k.code() == event_key::down) {
        constexpr unsigned right_shift_held = 2;
        const bool is_right = is_shift ? k.key_code == key::right_shift : k.key_modifiers & right_shift_held;
        const bool are_both =
            is_shift ? k.key_modifiers & key_modifier::ctrl : is_ctrl && k.key_modifiers & key_modifier::shift;
        // Each key that goes down decides anew, so Ctrl+Shift+A clears the wish and changes
        // nothing.
        wanted_ = !are_both ? nullptr : is_right ? u"rtl" : u"ltr";
        held_ = 2;
    } else if (wanted_ && (is_shift || is_ctrl) && !--held_) {
        const char16_t* side = std::exchange(wanted_, nullptr);
        const bool is_rtl = e.used_style(v).direction == direction::rtl;
        // The first letter tells "rtl" from "ltr"; a direction that the element already has gives
        // null.
        return is_rtl == (*side == 'r') ? nullptr : side;
    }
    return nullptr;
}

}  // namespace html::behavior
