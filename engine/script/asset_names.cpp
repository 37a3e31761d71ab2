/*
 * Builds, once for each passport, a table from atoms to the places of its methods and properties,
 * so that finding a member is one hash lookup. The constructor fills it and find() only reads it.
 * asset_name_tables makes a table on first request and keeps it.
 */
#include "script/asset_names.h"

#include "script/script_runtime.h"

namespace qjs {

asset_names::asset_names(JSContext* c, const fom_passport_t& all) : passport(all) {
    using place = asset_member_place;
    runtime& names = runtime::of(c);
    // Names count from one, so 5 becomes atom_of(4), and 0 is skipped. The first entry of a name
    // wins: a property called like a method is neither found nor listed.
    auto add = [&](uint64_t name, place where) {
        if (!name || name > INT32_MAX) return;
        const JSAtom atom = names.atom_of(c, int(name - 1));
        if (places_.emplace(atom, where).second) listed_.push_back(atom);
    };
    if (all.next_item) places_.emplace(names.assets.iterator, place{place::iterator});
    for (uint32_t i = 0; i < all.method_count; ++i) add(all.methods[i].name, {place::method, i});
    for (uint32_t i = 0; i < all.property_count; ++i) add(all.properties[i].name, {place::property, i});
    if (!(all.flags & FOM_EXTENSIBLE)) places_.emplace(names.assets.to_primitive, place{place::text});

    const tool::asset_members* own = tool::members_of(all);
    if (!own) return;
    // Only rows with a call count, and a null direct still takes its slot: direct_call() relies on
    // these rows following the order of the passport's methods.
    for (const tool::asset_member& row : own->rows) {
        if (row.call) direct_calls_.push_back(row.direct);
    }
}

asset_member_place asset_names::find(JSAtom name) const {
    const auto found = places_.find(name);
    return found == places_.end() ? asset_member_place() : found->second;
}

tool::script_method_call asset_names::direct_call(uint32_t method) const {
    return method < direct_calls_.size() ? direct_calls_[method] : nullptr;
}

const asset_names* asset_name_tables::of(JSContext* c, const fom_passport_t* passport) {
    if (!passport) return nullptr;
    std::unique_ptr<asset_names>& table = tables_[passport];
    if (!table) table = std::make_unique<asset_names>(c, *passport);
    return table.get();
}

}  // namespace qjs
