/*
 * Finds a method or property of an asset by comparing numbers instead of texts: the name is turned
 * into its number once, and the rows of the passport's tables are compared with that.
 */
#include "foundation/asset_lookup.h"

#include "foundation/process_names.h"

#include <algorithm>

namespace tool {

found_member find_member(fom_asset_t* asset, const fom_passport_t& passport, chars name) {
    // A name that isn't known gives -1 and so 0 here, and no row needs to be looked at.
    const uint64_t wanted = uint64_t(find_process_name(name) + 1);
    if (!wanted) return {};
    auto is_wanted = [&](const auto& row) { return row.name == wanted; };
    const slice<fom_method_t> methods(passport.methods, passport.method_count);
    const slice<fom_property_t> properties(passport.properties, passport.property_count);
    uint32_t index = 0;
    fenlow_bool is_method = false;
    if (passport.flags & FOM_HAS_LOOKUP && passport.find_member &&
        passport.find_member(asset, wanted, &index, &is_method)) {
        // The function's answer counts only if the index lies in the table and the row has the
        // wanted name. Otherwise the tables are searched, methods first.
        if (is_method && index < methods.size() && is_wanted(methods[index])) return {&methods[index]};
        if (!is_method && index < properties.size() && is_wanted(properties[index])) return {{}, &properties[index]};
    }
    if (auto found = std::ranges::find_if(methods, is_wanted); found != methods.end()) return {found};
    if (auto found = std::ranges::find_if(properties, is_wanted); found != properties.end()) return {{}, found};
    return {};
}

}  // namespace tool
