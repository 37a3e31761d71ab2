/*
 * Holds replaced parts for each thread until its last `replaced_parts` ends.
 */
#include "dom/replaced_parts.h"

#include "foundation/array.h"

#include <utility>

namespace html {

static thread_local tool::array<tool::handle<const tool::resource>> kept;

replaced_parts::~replaced_parts() {
    // `kept` is already empty when the old parts are released.
    if (!--pages_in_use) std::exchange(kept, {});
}

void replaced_parts::keep(tool::handle<const tool::resource> part) { kept.push(std::move(part)); }

}  // namespace html
