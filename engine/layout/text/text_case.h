// What "text-transform" makes of characters, one after the other.
#pragma once

#include "foundation/text.h"

namespace html {

class text_case {
public:
    // Often the same one, sometimes several. Valid until the next call.
    std::u16string_view show(char16_t c, int transform, bool has_dotted_i = false);
    // As Turkish does, where the capital of "i" keeps its dot.
    static bool has_dotted_i(tool::wchars language) {
        return language.starts_with(u"tr") || language.starts_with(u"az");
    }
    static bool is_small(char16_t);  // and has a capital
    void remember(char16_t c) { before_that_ = std::exchange(before_, c); }

private:
    char16_t shown_[4] = {};
    char16_t before_ = ' ', before_that_ = ' ';
};

}  // namespace html
