/*
 * Makes the table of library functions on the first call and shares it afterwards.
 */
#include "platform/accessibility/atk_library.h"

namespace atk {

const library& functions() {
    static const library bound;
    return bound;
}

}  // namespace atk
