// Values as JSON text.
#pragma once

#include "foundation/value.h"

namespace tool::xjson {

enum class dialect {
    strict,    // for other programs; lengths, angles, colours and function calls have no form there and stay bare
    extended,  // gives the same value back when it is read: symbols, dates, 64-bit integers, numbers with units
    style      // as style text says it: #rrggbbaa with an alpha, 50%, url(…)
};

// A map written by its members has no braces. A value nested deeper than value::max_depth, for example because it
// contains itself, gives an empty text and a message.
ustring to_string(const value&, dialect, bool members_only = false);

}  // namespace tool::xjson
