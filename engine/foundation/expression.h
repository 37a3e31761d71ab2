// A compiled expression, as lengths and values hold it; css/expression_vm.h runs it.
#pragma once

#include "foundation/resource.h"

#include <cstdint>

namespace tool::eval {

class expression : public resource_x<expression> {
public:
    virtual bool equals(const expression&) const = 0;
    virtual bool has_percentage() const = 0;
    virtual uint32_t hash() const = 0;
};

}  // namespace tool::eval
