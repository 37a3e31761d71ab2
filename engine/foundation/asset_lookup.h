// Members of assets by their names.
#pragma once

#include "api/fenlow_assets.h"
#include "foundation/text.h"

namespace tool {

struct found_member {
    const fom_method_t* method = nullptr;
    const fom_property_t* property = nullptr;  // one of them, or none
};

// The passport's own function is asked first, if it has one.
found_member find_member(fom_asset_t*, const fom_passport_t&, chars name);

}  // namespace tool
