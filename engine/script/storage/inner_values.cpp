/*
 * Finds out which dates and buffers have changed by keeping a hash of each beside the value and
 * hashing it again later. An entry is made when a value is read or written, and save forgets those
 * of its owner first, so that the hashes match what it writes. After scripts let go of an owner,
 * its entries decide whether the storage must still remember it.
 */
#include "script/storage/inner_values.h"

#include <algorithm>
#include <optional>
#include <string_view>

namespace qjs {

namespace {

// A number that is another one after a change. None for what isn't a date or a buffer.
std::optional<size_t> state_of(JSValueConst value) {
    double date;
    ScriptBytes bytes;
    if (!JS_IsObject(value)) return {};
    if (script_date_of(value, &date)) return std::hash<double>()(date);
    if (!script_bytes_of(value, &bytes)) return {};
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data), bytes.length});
}

}  // namespace

void inner_values::found(storage::oid owner, hatom name, hvalue& value) {
    const std::optional<size_t> state = state_of(value.get());
    if (!state) return;
    std::vector<inner_value>& its = all_[owner];
    const auto known = std::ranges::find(its, JSAtom(name), [](const inner_value& v) { return JSAtom(v.name); });
    // The known entry keeps its old hash, so a change made before this call is still noticed.
    if (known != its.end())
        value = known->value;
    else
        its.push_back({std::move(name), value, *state});
}

bool inner_values::owner_ended(storage::oid owner) {
    const auto its = all_.find(owner);
    if (its == all_.end()) return false;
    // An entry goes only if nobody else holds the value and its hash is the same.
    std::erase_if(its->second,
                  [](const inner_value& v) { return is_held_alone(v.value) && state_of(v.value.get()) == v.stored; });
    if (!its->second.empty()) return true;
    all_.erase(its);
    return false;
}

std::vector<storage::oid> inner_values::changed_owners() const {
    std::vector<storage::oid> found;
    for (const auto& [owner, its] : all_) {
        // A value that no longer gives a state compares unequal to its hash and counts as changed.
        if (std::ranges::any_of(its, [](const inner_value& v) { return state_of(v.value.get()) != v.stored; }))
            found.push_back(owner);
    }
    return found;
}

}  // namespace qjs
