// Whole files, written so that nobody ever finds half of one.
#pragma once

#include "foundation/text.h"

#include <functional>

namespace tool {

// Beside the old one, whose place, owner and rights the new one takes at the end; into the old one itself where its
// folder or its owner allows nothing else. False, with the old one as it was, when the system refuses anything.
bool write_file(const string& path, bytes content);
// The same for whoever writes by itself: `write` is given the path of the new file, which is empty. What it throws
// leaves the old one as it was, too.
bool replace_file(const string& path, const std::function<bool(const string&)>& write);

}  // namespace tool
