// How scripts find the modules that they import.
#pragma once

#include "script/script_calls.h"

namespace qjs {

// Names become addresses: relative to the importing module, or below "modules/" beside the page for a package. Built-in
// modules begin with "@". The functions that scripts set as resolvers are asked first.
void install_module_loader(JSRuntime*);

// Whether anything is under way that might still settle a promise: a timer, a connection, a resource of the page.
bool expects_anything(const xcontext&);

// The exports of the module, once it is ready. Throws exec_exception when it fails; undefined when it waits for
// something that never comes.
hvalue import_module(const xcontext&, tool::chars url);
// For a name as scripts write it, in the file at `base`.
hvalue import_from(const xcontext&, const tool::string& base, const tool::string& name);
// The same for a text, which imports relative to the address.
hvalue eval_module(const xcontext&, const tool::string& text, const tool::string& url);

}  // namespace qjs
