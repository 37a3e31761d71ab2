// A compiled condition of rules and sheets. It is evaluated once for each change of the media, not for each rule.
#pragma once

#include "foundation/resource.h"

namespace html {

class document;

class media_query : public tool::resource_x<media_query> {
public:
    // The answer of that document, from its cache while its media variables are the same.
    virtual bool evaluate(document&) const = 0;
};

}  // namespace html
