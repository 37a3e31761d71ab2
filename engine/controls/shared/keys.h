// What controls ask of a key.
#pragma once

#include "view/events/event_records.h"

namespace html::behavior {

// Locks are none: they only tell how the keyboard writes.
inline bool has_modifiers(const event_key& k) {
    constexpr unsigned any = key_modifier::shift | key_modifier::ctrl | key_modifier::left_alt |
                             key_modifier::right_alt | key_modifier::meta;
    return k.key_modifiers & any;
}

// Of a key that writes.
inline tool::ustring typed_character(const event_key& k) {
    constexpr int last_of_one_unit = 0xFFFF;
    const char16_t pair[] = {char16_t(0xD7C0 + (k.key_code >> 10)), char16_t(0xDC00 + (k.key_code & 0x3FF))};
    const char16_t one = char16_t(k.key_code);
    return tool::ustring(k.key_code > last_of_one_unit ? tool::wchars(pair, 2) : tool::wchars(&one, 1));
}

}  // namespace html::behavior
