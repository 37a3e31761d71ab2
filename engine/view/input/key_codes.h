// The numbers of keys: what writes has that of its character on an American keyboard, all else begins at 256.
#pragma once

#include "foundation/text.h"

#include <string_view>

namespace html {

struct key {
    enum : int {
        escape = 256,
        enter,
        tab,
        backspace,
        insert,
        del,
        right,
        left,
        down,
        up,
        page_up,
        page_down,
        home,
        end,
        numpad_0 = 320,
        numpad_add = 334,
        numpad_enter = 335,
        menu = 348
    };
};

int key_code_valid(int code);  // 0 for those that no page hears of

// "KeyA", "Digit1", "ArrowLeft"; empty for an unknown code.
std::string_view key_name(int code);
int key_code_of_name(tool::chars name);                  // whatever its case; 0 for an unknown one
std::string_view short_key_name(std::string_view name);  // "A", "1"

}  // namespace html
