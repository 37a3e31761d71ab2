// Where the pipes lie that programs of one user share.
#pragma once

#include "foundation/text.h"

namespace qjs {

// A name that begins with "/" is the path itself; others are sockets in a folder that nobody else can enter. Throws
// system_error for paths that are too long for sockets, and when there is no such folder.
tool::string pipe_path(const tool::string& name);

// Takes away what a server has left that ended without closing.
void remove_dead_pipe(const tool::string& path);

}  // namespace qjs
