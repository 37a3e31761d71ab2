// The classes of a database's objects. Each is an object itself: it has the name of the class, and those of its fields.
#pragma once

#include "storage/stored_values.h"

#include <string>
#include <unordered_map>

namespace storage {

class dbClassTable {
public:
    explicit dbClassTable(dbEngine&);

    // Of an object; throws when it has none.
    std::string_view name_of(const record&) const;
    // An object with so many values, or pairs of a name and a value. A new class becomes known.
    void store(oid, std::string_view class_name, value_kind list_or_map, uint32_t count, dbObjectWriter&);

private:
    bool read(oid descriptor);  // false when it is none, or damaged
    oid descriptor(std::string_view class_name);

    dbEngine& database_;
    std::unordered_map<std::string, oid> by_content_;
    std::unordered_map<oid, std::string> names_;
    bool has_lost_some_ = false;
};

}  // namespace storage
