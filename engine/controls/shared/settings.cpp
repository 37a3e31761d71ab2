/*
 * Reads a control's settings through resolve_attribute and turns their texts into numbers and
 * flags.
 */
#include "controls/shared/settings.h"
#include "foundation/flag_text.h"

namespace html::behavior {

std::optional<double> number_setting(const element& e, int attribute) {
    tool::ustring text;
    if (!e.resolve_attribute(attribute, text)) return std::nullopt;
    const tool::value number = tool::value::parse(text);
    // A text that parses as something else than a number counts as no setting, just like a missing
    // one.
    return number.is_number() ? std::optional(number.get_double()) : std::nullopt;
}

bool flag_setting(const element& e, int attribute) {
    tool::ustring text;
    return e.resolve_attribute(attribute, text) && tool::says_yes(text);
}

}  // namespace html::behavior
