// Environment variables, as scripts change them and new programs get them. Those of the process itself stay as they
// are: other threads, and libraries of other people, may read them at any moment.
#pragma once

#include "foundation/text.h"

#include <optional>
#include <vector>

namespace tool {

// From any thread. Names with "=" in them, and empty ones, are refused.
std::optional<string> get_variable(const string& name);
bool set_variable(const string& name, const string& value);
void remove_variable(const string& name);

// "NAME=value", in the order of the names.
std::vector<string> all_variables();

// A list of pointers that ends with null, as functions of the system want it; valid while the texts stay.
std::vector<char*> pointers_to(std::vector<string>&);

}  // namespace tool
