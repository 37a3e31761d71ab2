// A random page with random rules, which changes as scripts change theirs.
#pragma once

#include <string>

namespace tests {

// Changes the page several times, and compares its styles and boxes with those of the same page loaded anew. Tells the
// first difference, and how it came about; empty when there is none.
std::string difference_after_changes(unsigned seed);

}  // namespace tests
