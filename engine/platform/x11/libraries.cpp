/*
 * Hands out the loaded X11 functions or, once the current connection has gone, a second set in
 * which find answers each name with do_nothing.
 */
#include "platform/x11/libraries.h"

#include "platform/x11/connection.h"

namespace x11 {

static uintptr_t do_nothing() { return 0; }

libraries::entry libraries::find(const char* name) {
    return are_silent_ ? entry{reinterpret_cast<void*>(do_nothing)} : library_functions::find(name);
}

const libraries& x() {
    static const libraries bound(false), silent(true);
    connection* const server = connection::current();
    return server && server->has_gone() ? silent : bound;
}

}  // namespace x11
