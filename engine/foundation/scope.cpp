/*
 * Makes the lock on the first call, so static constructors may take it.
 */
#include "foundation/scope.h"

namespace tool {

std::recursive_mutex& global_lock() {
    static std::recursive_mutex lock;
    return lock;
}

}  // namespace tool
