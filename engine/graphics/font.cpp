/*
 * Hashes font descriptions field by field and measures the advance of "0" on first demand.
 */
#include "graphics/font.h"

#include "foundation/hashes.h"

#include <bit>

namespace gool {

uint32_t font_description::hash() const {
    uint32_t h = family.hash();
    for (uint32_t part : {std::bit_cast<uint32_t>(size), uint32_t(weight), uint32_t(italic), uint32_t(rendering_mode)})
        h = tool::hash_combine(h, part);
    return h;
}

float font::get_zero_width() const {
    // Infinity marks it as not yet measured.
    if (zero_width_ == unset_float) {
        int glyph = glyph_of('0');
        // Glyph 0 means the font lacks it; size 16 then gives 12.
        zero_width_ = glyph ? glyph_advance(glyph) : description().size * 0.75f;
    }
    return zero_width_;
}

}  // namespace gool
