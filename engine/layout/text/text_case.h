// What "text-transform" makes of characters, one after the other.
#pragma once

#include "foundation/text.h"

namespace html {

// A language whose letters change in a way of their own.
enum class case_language : uint8_t { any, turkish, azeri, greek, lithuanian };

class text_case {
public:
    // Of a character, which is often one unit long, and with what is written behind it. Often the same one, sometimes
    // several. Valid until the next call.
    std::u16string_view show(std::u16string_view character, std::u16string_view behind, int transform,
                             case_language = case_language::any);
    static case_language find_language(tool::wchars);
    static bool is_small(char16_t);  // and has a capital
    void remember(char16_t c) { before_ = std::exchange(last_, c); }

private:
    std::u16string_view map(std::u16string_view character, int transform, case_language);

    char16_t shown_[4] = {};
    char16_t last_ = ' ', before_ = ' ';
};

}  // namespace html
