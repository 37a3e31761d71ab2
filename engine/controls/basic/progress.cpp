/*
 * Turns a value and its maximum into a percentage, which goes to the style as a variable. Without
 * a value or max attribute, or after an undefined or null value, the element is busy instead.
 */
#include "controls/basic/progress.h"

#include "controls/shared/settings.h"
#include "style/length.h"
#include "view/view.h"

#include <algorithm>

namespace html::behavior {

bool progress_ctl::attached(view& v, element& e) {
    const bool is_known = e.has_attribute(attr::max) || e.has_attribute(attr::value);
    is_known ? e.clear_state(&v, element_state::busy) : e.set_state(&v, element_state::busy);
    show(v, e, number_setting(e, attr::value).value_or(0));
    return true;
}

void progress_ctl::on_attribute_change(view& v, element& e, int id) {
    // Starts over from the attributes, so this replaces a value that set_value() has given.
    if (id == attr::value || id == attr::max) attached(v, e);
}

bool progress_ctl::get_value(view&, element&, tool::value& value) {
    // Before the first value, -1 is stored; readers get 0.
    value = std::max(0.0, value_);
    return true;
}

bool progress_ctl::set_value(view& v, element& e, const tool::value& value) {
    if (value.is_undefined() || value.is(tool::value::kind::null)) {
        e.set_state(&v, element_state::busy);
        return true;
    }
    e.clear_state(&v, element_state::busy);
    show(v, e, value.get_double());
    return true;
}

void progress_ctl::show(view& v, element& e, double value) {
    constexpr double smallest = 1e-7;
    static const int percent = attr::id_of_name("progress-percent");
    // The lower limit keeps the division below from dividing by zero. A value of 30 with a max of
    // 120 gives 25 percent.
    const double max =
        std::max(smallest, number_setting(e, attr::max).value_or(number_setting(e, attr::maxvalue).value_or(1)));
    value_ = std::clamp(value, 0.0, max);
    e.set_variable(&v, percent, tool::value::make_length(int(length_unit::percent), value_ / max * 100));
}

}  // namespace html::behavior
