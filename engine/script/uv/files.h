// The object `fs` of the module "@sys", and the classes of what it opens.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

hvalue make_file_functions(const xcontext&);

// Where an open File lies; empty for a closed one. Nothing for any other value.
std::optional<tool::string> path_of_file(JSValueConst);

extern const script_class file_class, folder_class, file_watch_class;

// Parts of `fs`. Those of the first group have a form that is awaited and one that is done at once.
struct file_function_group {
    member_rows in_both_forms, others;
};
extern const file_function_group path_functions, file_functions, folder_functions, watch_functions;

}  // namespace qjs
