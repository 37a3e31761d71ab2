// The ways to write numbers that pages know by name, beside those of list_style_type.
#pragma once

#include "foundation/text.h"

namespace html {

struct number_system {
    enum class kind { digits, letters, list, decimal_places, hebrew, ethiopic, east_asian };
    std::u16string_view name;
    kind system;
    std::u16string_view symbols;
    std::u16string_view suffix = u". ";
    std::u16string_view negative = u"-";

    // Null for other names.
    static const number_system* find(tool::wchars name);
    // Of a number from 0 on; false when the system has no sign for it.
    bool write(int64_t n, tool::ustring& out) const;
};

}  // namespace html
