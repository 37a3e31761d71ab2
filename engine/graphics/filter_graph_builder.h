// The filter of a layer, built function by function; each acts on what the earlier ones gave.
#pragma once

#include "foundation/color.h"
#include "foundation/resource.h"

namespace gool {

class filter_graph_builder : public tool::resource_x<filter_graph_builder> {
public:
    virtual void blur(float sigma) = 0;
    virtual void brightness(float) = 0;
    virtual void contrast(float) = 0;
    virtual void grayscale(float) = 0;
    virtual void hue_rotate(float radians) = 0;
    virtual void invert() = 0;
    virtual void opacity(float) = 0;
    virtual void saturate(float) = 0;
    virtual void sepia(float) = 0;
    virtual void luminance() {}  // becomes the opacity
    virtual void drop_shadow(float x, float y, float blur, float spread, color) = 0;
};

}  // namespace gool
