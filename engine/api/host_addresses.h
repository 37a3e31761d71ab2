// How hosts name pages and programs.
#pragma once

#include "foundation/text.h"

namespace api {

// Paths begin with "/" or ".", or have no scheme; they count from the current folder. What else is given is an address
// already.
tool::string as_url(tool::wchars path_or_url);

}  // namespace api
