// The names of keys, as scripts and access keys call them.
#pragma once

#include "foundation/text.h"
#include "platform/wing/keys.h"

#include <string_view>

namespace html {

namespace key = wing::keys;

int key_code_valid(int code);  // 0 for those that no page hears of

constexpr bool only_modifies(int code) {
    return code == key::caps_lock || (code >= key::left_shift && code <= key::right_super);
}

// "KeyA", "Digit1", "ArrowLeft"; empty for an unknown code.
std::string_view key_name(int code);
int key_code_of_name(tool::chars name);                  // whatever its case; 0 for an unknown one
std::string_view short_key_name(std::string_view name);  // "A", "1"
// What a press means, where nobody knows what the user's layout makes of it: "a", "1", "Enter", "Shift", "ArrowLeft".
tool::ustring key_meaning(int code, bool with_shift);

}  // namespace html
