// What controls ask of a key.
#pragma once

#include "foundation/text_lines.h"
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
    std::u16string character;
    tool::append_codepoint(character, char32_t(k.key_code));
    return tool::ustring(character);
}

}  // namespace html::behavior
