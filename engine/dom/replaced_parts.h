// Those who lay out, paint or measure a page hold its styles and boxes by reference, and what they ask for on the way
// may bring new ones.
#pragma once

#include "foundation/resource.h"

namespace html {

// While a page is in use. What its elements had before goes when no page of the thread is in use any more.
class replaced_parts {
public:
    replaced_parts() { ++pages_in_use; }
    ~replaced_parts();
    replaced_parts(const replaced_parts&) = delete;

    static void keep(tool::handle<const tool::resource>);

private:
    static inline thread_local int pages_in_use = 0;
};

}  // namespace html
