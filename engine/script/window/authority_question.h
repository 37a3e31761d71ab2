// Servers that nobody known vouches for.
#pragma once

namespace qjs {

// From now on, people are asked whether they trust one, in a window above the page that wants something from it.
void ask_about_authorities();

}  // namespace qjs
