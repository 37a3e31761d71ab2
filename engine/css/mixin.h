// Declarations under a name, with parameters: @mixin defines them, @name(…) in a rule applies them.
#pragma once

#include "foundation/value.h"
#include "style/declared_properties.h"

namespace html {

class mixin final : public tool::resource_x<mixin> {
public:
    tool::array<tool::ustring> parameters;
    tool::array<declaration> body;
    tool::string origin;  // the sheet
};

}  // namespace html
