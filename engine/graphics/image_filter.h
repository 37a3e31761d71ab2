// Filters that change the pixels of an image; a chain of them is applied in order.
#pragma once

#include "graphics/image.h"

namespace gool {

class image_filter : public tool::resource_x<image_filter> {
public:
    // Of this filter alone, without the rest of the chain.
    virtual void apply(bitmap&) const = 0;
    virtual bool is_same(const image_filter&) const = 0;
    // As style sheets write it.
    virtual tool::string to_text() const = 0;

    bool equals(const image_filter& other) const {
        return is_same(other) && (next == other.next || (next && other.next && next->equals(*other.next)));
    }

    tool::handle<image_filter> next;
};

int luminance(color);  // how bright it looks, up to 255

}  // namespace gool
