// Whole files, written so that nobody ever finds half of one.
#pragma once

#include "foundation/text.h"

namespace tool {

// Beside the old one, whose place and rights the new one takes at the end. False, with the old one as it was, when the
// system refuses anything.
bool write_file(const string& path, bytes content);

}  // namespace tool
