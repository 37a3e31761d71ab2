// The archive of built-in resources, and those that hosts bring in the same format.
#pragma once

#include "foundation/array.h"
#include "foundation/resource.h"
#include "foundation/text.h"

#include <mutex>

namespace tool {

// Without "." and with ".." resolved; empty segments stay.
ustring normalize_path(wchars path);

// Reads an archive that pack_resources has made; all numbers in it are little-endian:
//
//   "QAr\0"
//   count, then for each node of the names' ternary search tree   u16 character, lower, equal, higher
//   count, then for each item                                     u32 offset, stored size, expanded size
//   the items, compressed with LZF when they have an expanded size
//
// The last node of a name has the character 0 and, as `equal`, the item's number from 1 on. The bytes belong to who
// opens the archive and outlive it. Items may be read from several threads.
class qar : public resource_x<qar> {
public:
    explicit qar(bytes archive) { parse(archive); }

    // False, with no items, when this isn't a whole archive.
    bool parse(bytes archive);
    int item_count() const { return items_.size(); }

    // By a path in any letter case, or "#" and the item's index. Empty when there is no such item, or it is damaged.
    // The bytes stay as long as the archive.
    bytes get_item(wchars name);
    bytes get_item_by_index(int index);
    // From 1 on; 0 when there is no such name.
    int find_name(wchars name) const;

private:
    struct node {
        uint16_t character, lower, equal, higher;
    };
    struct item {
        uint32_t offset, stored_size, expanded_size;
    };

    array<node> nodes_;
    array<item> items_;
    bytes archive_;
    std::mutex expanding_;
    array<array<byte>> expanded_;  // each empty until its item is read
};

}  // namespace tool
