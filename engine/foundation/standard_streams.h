// Input, output and errors of the program.
#pragma once

namespace tool {

// Those that the program has closed lead nowhere from now on. Else the next file takes the place of one, and what is
// said goes into it. Call it before a file is opened that matters.
void hold_standard_streams();

}  // namespace tool
