// Dates and buffers that stored objects have in them. Nobody tells when these change: each is compared with what the
// database has.
#pragma once

#include "script/script_value.h"
#include "storage/database.h"

#include <unordered_map>

namespace qjs {

inline bool is_held_alone(const hvalue& object) {
    return static_cast<JSRefCountHeader*>(JS_VALUE_GET_PTR(object.get()))->ref_count == 1;
}

class inner_values {
public:
    // What an object has by this name in the database. Where scripts have such a value already, it takes that one's
    // place.
    void found(storage::oid owner, hatom name, hvalue& value);
    // The object is written anew, with the values that follow.
    void forget(storage::oid owner) { all_.erase(owner); }
    // Scripts have let go of the object. What they hold or have changed stays until a commit has seen it; answers
    // whether there is any.
    bool owner_ended(storage::oid);

    std::vector<storage::oid> changed_owners() const;
    void clear() { all_.clear(); }

private:
    struct inner_value {
        hatom name;
        hvalue value;
        size_t stored;  // see state_of
    };
    std::unordered_map<storage::oid, std::vector<inner_value>> all_;
};

}  // namespace qjs
