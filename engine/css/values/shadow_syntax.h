// Box and text shadows.
#pragma once

#include "css/values/property_rule.h"
#include "style/effects/shadow.h"

namespace html {

// Null when the value is none of a list of shadows.
tool::handle<const shadow_def> parse_shadows(const declared_value&);

template <class At>
constexpr property_rule shadow_rule() {
    return {[](style& s, const declared_value& v) {
                tool::handle<const shadow_def> shadows = parse_shadows(v);
                if (shadows) At::edit(s) = shadows;
                return bool(shadows);
            },
            [](const style& s) { return At::get(s) ? shadow_def::to_value(At::get(s).get()) : tool::value(); },
            reset_field<At>};
}

}  // namespace html
