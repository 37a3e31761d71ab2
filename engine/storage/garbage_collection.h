// What no way leads to any more from the root object is freed.
#pragma once

#include "storage/database.h"

namespace storage {

// Right after the file was opened, before anything has changed. A reference that leads nowhere ends it before anything
// is freed: then the file is damaged, and what it has is better kept.
void collect_garbage(dbEngine&);

}  // namespace storage
