// What servers and scripts learn about the program that asks.
#pragma once

#include "foundation/text.h"

namespace tool {

// "Fenlow.JS/6.0.4.5 (Linux;Linux;en)": the engine's version, the system twice, and the user's language.
string get_user_agent();
void set_user_agent(string);  // for the whole process; an empty text brings back the usual one

}  // namespace tool
