// The built-in style sheet, which all documents share.
#pragma once

#include "foundation/weak_handle.h"
#include "style/style_bag.h"

namespace html {

// A set of the master sheet; null while that is being built.
tool::handle<style_bag> find_master_set(const tool::string& name, document& reader);

}  // namespace html
