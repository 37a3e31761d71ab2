// Members of assets by their names, for hosts.
#pragma once

#include "foundation/native_object.h"

namespace api {

// Undefined for what the asset doesn't have. A method comes as a function that keeps its asset.
tool::value get_member(fom_asset_t*, const tool::value& name);
bool set_member(fom_asset_t*, const tool::value& name, const tool::value&);

}  // namespace api
