// Names that leave their thread, as those of members of assets do, are numbers of the process.
#pragma once

#include "foundation/text.h"

namespace tool {

int process_name(chars);       // −1 when there are too many
int find_process_name(chars);  // −1 for one that nobody has asked for
string process_name_text(int);

}  // namespace tool
