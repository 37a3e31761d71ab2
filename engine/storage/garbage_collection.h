// What no way leads to any more from the root object is freed.
#pragma once

#include "storage/database.h"

#include <span>

namespace storage {

// What is in use stays, too, with all that it leads to. A reference that leads nowhere ends it before anything is
// freed: then the file is damaged, and what it has is better kept.
void collect_garbage(dbEngine&, std::span<const oid> in_use = {});

// Tells of each object whether the root object leads to it, as far as that can be read.
std::vector<bool> find_reachable(dbEngine&);

// Those that lead to others, from the root object on, with the pages of indexes and the classes of all. It looks only
// as far as is done in a moment.
std::vector<oid> find_leading_objects(dbEngine&);

}  // namespace storage
