// Where the modules lie that scripts import.
#pragma once

#include "foundation/text.h"

#include <vector>

namespace html {

// "lodash" is a package, in the folder "modules" beside the page; "@sys" is built in. All other names have a path.
bool has_path(const tool::string& module);
// "./list" is list.js beside the module that imports it.
tool::string find_module(const tool::string& imported_by, tool::string name);

tool::string package_folder(const tool::string& name);  // from the page
// By its package.json; without one, there is no data.
tool::string first_module_of_package(const tool::string& folder, const tool::ustring& description);

// The names that a script imports before it runs, as far as they can be seen in its text.
std::vector<tool::string> imported_names(tool::wchars script);
bool imports_from_servers(tool::wchars script);

}  // namespace html
