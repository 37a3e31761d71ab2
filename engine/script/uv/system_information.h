// What "@sys" tells of the machine and the process: uname(), environ(), cwd()…
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const member_rows system_information;

// The object gets a property for each environment variable.
hvalue with_variables(const xcontext&, hvalue object);

// Where the process looks for files; empty when that can't be said.
tool::ustring current_folder();

}  // namespace qjs
