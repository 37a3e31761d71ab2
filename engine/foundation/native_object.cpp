/*
 * Turns the static member tables of classes into passports on first request, and finds the table
 * again from a passport. passport_of builds the passport, enters it in a map under the lock and
 * then publishes its address in the table; members_of searches that map. Entries are never
 * removed, so the addresses last as long as the process.
 */
#include "foundation/native_object.h"

#include "foundation/process_names.h"

#include <cstring>
#include <mutex>
#include <unordered_map>
#include <vector>

namespace tool {

namespace {

// Moves ids up by one: 5 becomes 6, and the −1 of a full name table becomes 0.
uint64_t number_of(std::string_view name) { return uint64_t(process_name(chars(name.data(), name.size())) + 1); }

// Lives as long as the process does.
struct own_passport {
    explicit own_passport(const asset_members& all) : members(all) {
        for (const asset_member& row : all.rows) {
            const uint64_t name = number_of(row.name);
            // The order decides: a call wins over a getter, and a row with neither becomes a
            // constant, even if its number was left at 0.
            if (row.call)
                methods.push_back({{}, name, row.parameters, row.call});
            else if (row.get)
                properties.push_back({FOM_ACCESSOR, 0, name, {.accessor = {row.get, row.set}}});
            else
                properties.push_back({FOM_INT, 0, name, {.int_value = row.number}});
        }
        passport.flags = all.flags;
        passport.get_item = all.items.get, passport.set_item = all.items.set, passport.next_item = all.items.next;
        passport.name = number_of(all.class_name);
        // Taken only now that the vectors are filled: while they grow, their rows may move.
        passport.properties = properties.data(), passport.property_count = uint32_t(properties.size());
        passport.methods = methods.data(), passport.method_count = uint32_t(methods.size());
    }

    const asset_members& members;
    std::vector<fom_property_t> properties;
    std::vector<fom_method_t> methods;
    fom_passport_t passport{};
};

std::mutex lock;

// To be used with the lock held. The map is never destroyed, so it can still be asked while the
// process ends.
std::unordered_map<const fom_passport_t*, const own_passport*>& known() {
    static auto& all = *new std::unordered_map<const fom_passport_t*, const own_passport*>;
    return all;
}

}  // namespace

const fom_passport_t* passport_of(const asset_members& all) {
    if (const fom_passport_t* made = all.passport.load(std::memory_order_acquire)) return made;
    std::lock_guard guard(lock);
    // Another thread may have made it while this one waited for the lock.
    if (const fom_passport_t* made = all.passport.load(std::memory_order_relaxed)) return made;
    const auto* made = new own_passport(all);
    known().emplace(&made->passport, made);
    // Comes last: whoever loads the pointer without the lock then sees a finished passport.
    all.passport.store(&made->passport, std::memory_order_release);
    return &made->passport;
}

const asset_members* members_of(const fom_passport_t& passport) {
    std::lock_guard guard(lock);
    const auto found = known().find(&passport);
    return found == known().end() ? nullptr : &found->second->members;
}

bool read_property(fom_asset_t* asset, const fom_property_t& property, value& out) {
    switch (property.kind) {
        case FOM_ACCESSOR:
            // The getter writes straight into out, and its own answer is passed on.
            return property.is.accessor.get && property.is.accessor.get(asset, reinterpret_cast<fenlow_value*>(&out));
        case FOM_INT: out = property.is.int_value; break;
        case FOM_INT64: out = property.is.int64_value; break;
        case FOM_FLOAT: out = property.is.float_value; break;
        case FOM_STRING: out = value::make_utf8(property.is.string_value); break;
        default: return false;
    }
    return true;
}

bool is_asset_interface(const char* name) { return name && !std::strcmp(name, FOM_ASSET_INTERFACE); }

}  // namespace tool
