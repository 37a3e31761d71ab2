// Values out of JSON text, and out of the engine's relaxed form of it.
#pragma once

#include "foundation/value.h"

#include <functional>

namespace tool::xjson {

// Standard JSON, and beyond it: comments, single quotes, names without quotes (they become symbols), ; for a comma,
// a comma before the closing bracket, numbers with units, #colours, dates, (raw text), and several values in a row,
// which make an array. One value is read; what follows it isn't looked at.
//
// A mistake gives undefined and a call of the handler, or without one a string of the kind error.
using error_handler = std::function<void(const string& message)>;
value parse(wchars text, const error_handler& = {});

// The members of a map, without its opening brace but with the closing one.
value parse_members(wchars text, const error_handler& = {});

}  // namespace tool::xjson
