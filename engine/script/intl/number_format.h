// Numbers and money as a locale and the options of scripts want them.
#pragma once

#include "script/intl/locale_arguments.h"

namespace qjs {

struct number_format {
    explicit number_format(const locale_arguments&);
    tool::ustring text_of(const tool::ustring& number) const;

    tool::locale locale;
    bool of_money;
    tool::ustring currency;  // empty for that of the country
    std::optional<int> most_digits;
};

}  // namespace qjs
