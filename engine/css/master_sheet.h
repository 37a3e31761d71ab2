// The built-in style sheet, which all documents share.
#pragma once

#include "foundation/weak_handle.h"
#include "style/style_bag.h"

namespace html {

// The text of a sheet in engine/resources/; empty when there is none of that name.
tool::bytes built_in_sheet(tool::chars name);

// A set of the master sheet; null while that is being built.
tool::handle<style_bag> find_master_set(const tool::string& name, document& reader);

}  // namespace html
