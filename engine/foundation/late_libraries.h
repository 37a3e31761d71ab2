// Libraries that are loaded when somebody first calls one of their functions (cmake/late_libraries.cmake).
#pragma once

namespace tool {

// By its name in cmake/third_party.cmake, as "jpeg". When it is missing, its functions end the program: whoever can do
// without them asks first. Says once what is missing.
bool has_library(const char* name);

}  // namespace tool
