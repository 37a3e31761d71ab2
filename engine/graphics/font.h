// A font of one family, size and style, as the engine asks for it.
#pragma once

#include "foundation/resource.h"
#include "foundation/text.h"
#include "graphics/geometry.h"

namespace gool {

struct font_description {
    tool::ustring family;
    float size = 12;  // in device pixels
    int weight = 400;
    bool italic = false;
    int rendering_mode = 0;

    uint32_t hash() const;
    friend bool operator==(const font_description&, const font_description&) = default;
};

// Pooled by the application; the back end derives from it.
class font : public tool::resource_x<font> {
public:
    struct metrics {
        float ascent = 0, descent = 0, leading = 0, x_height = 0;
    };

    virtual const font_description& description() const = 0;
    virtual const metrics& get_metrics() const = 0;
    virtual int glyph_of(char32_t) const = 0;
    virtual float glyph_advance(int glyph) const = 0;

    // The advance of "0", measured once; three quarters of the size when the font has none.
    float get_zero_width() const;

private:
    mutable float zero_width_ = unset_float;
};

}  // namespace gool
