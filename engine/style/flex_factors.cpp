#include "style/flex_factors.h"

#include <cmath>

namespace html {

using tool::value;

flex_factors flex_factors::of(const value& flex) {
    flex_factors f;
    if (!flex.is_defined()) return f;
    if (flex.is_null(value::none)) return f.shrink = 0, f;
    f.grow = 1;
    if (flex.is_null(value::automatic)) return f;

    int numbers = 0;
    // Nothing; but the content where nobody knows how long the line is, as in a dialog that is as high as it needs.
    f.basis = size_v(length_unit::percent, 0);
    for (const value& item : flex.style_items()) {
        if (!item.is_number() || numbers == 2)
            f.set_basis(item);
        else
            (numbers++ ? f.shrink : f.grow) = std::max(0.0, item.get_double());
    }
    return f;
}

bool flex_factors::set_basis(const value& v) {
    if (!v.is_string() || v.get_chars() != u"content") return basis.set_from_value(v, bare_number::pixels);
    basis = length_keyword::max_content;
    return true;
}

value flex_factors::to_value() const {
    if (grow == 0 && shrink == 1 && basis.is_auto()) return {};
    auto shortest = [](double n) { return n == std::trunc(n) && n < INT32_MAX ? value(int(n)) : value(n); };
    const value parts[] = {shortest(grow), shortest(shrink), basis.to_value()};
    return value::make_array(parts, value::space_list);
}

}  // namespace html
