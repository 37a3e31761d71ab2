// Timers of elements that not their behaviors hear of, but who has started them. They travel as a timer's payload.
#pragma once

#include "foundation/resource.h"

namespace html {

class element;
class view;

class element_timer : public tool::resource_x<element_timer> {
public:
    virtual bool is_due(view&, element&) = 0;  // answers whether it goes on
};

}  // namespace html
