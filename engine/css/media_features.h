// What @media asks of a view in parentheses, as "(orientation: landscape)".
#pragma once

#include "foundation/value.h"

namespace html {

class document;

// "min-width" asks for the least "width".
struct media_feature {
    enum class bound : uint8_t { none, least, most } limit = bound::none;
    std::u16string_view name;  // empty where nobody knows the feature

    static media_feature named(tool::wchars text);
    static tool::value value_in(const document&, tool::wchars name);
};

// "16/9" and "2dppx" are plain numbers. Undefined for other texts.
tool::value read_media_number(tool::wchars text);

}  // namespace html
