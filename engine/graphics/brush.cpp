/*
 * Hashes and compares brushes by value, except that images count by identity. Brushes that equals
 * takes for the same must hash the same, so both treat unset positions and the two zeros alike. A
 * hash may leave out what equals checks: the transform is compared but not hashed.
 */
#include "graphics/brush.h"

#include "foundation/hashes.h"
#include "graphics/image.h"

#include <bit>

namespace gool {

namespace {

float position_of(const gradient_stop& stop) { return stop.position == unset_float ? 0 : stop.position; }

// Minus zero becomes plain zero: the two compare equal but differ in their bits, so equal brushes
// would hash differently.
uint32_t hash_float(float f) { return tool::hash_uint32(std::bit_cast<uint32_t>(f == 0 ? 0.0f : f)); }

}  // namespace

uint32_t solid_brush::hash() const { return uint32_t(get_kind()) + uint32_t(color); }

bool solid_brush::equals(const brush& other) const {
    return other.get_kind() == kind::solid && static_cast<const solid_brush&>(other).color == color;
}

// Kept after the first call, so a stop added later would go unnoticed. 0 means not computed yet,
// which is why a result of 0 is stored as 1.
uint32_t gradient_brush::hash() const {
    if (hash_) return hash_;
    uint32_t hash = tool::hash_combine(uint32_t(get_kind()), uint32_t(stops.size()));
    for (const gradient_stop& stop : stops)
        hash = tool::hash_combine(hash, tool::hash_uint32(uint32_t(stop.color)) ^ hash_float(position_of(stop)));
    for (float f : geometry()) hash = tool::hash_combine(hash, hash_float(f));
    return hash_ = hash ? hash : 1;
}

bool gradient_brush::equals(const brush& other) const {
    // Must come first: the cast below holds only for the same kind.
    if (other.get_kind() != get_kind()) return false;
    const auto& same = static_cast<const gradient_brush&>(other);
    auto is_same_stop = [](const gradient_stop& a, const gradient_stop& b) {
        return a.color == b.color && position_of(a) == position_of(b);
    };
    return geometry() == same.geometry() && transform == same.transform && as_in_svg == same.as_in_svg &&
           beyond == same.beyond &&
           std::equal(stops.begin(), stops.end(), same.stops.begin(), same.stops.end(), is_same_stop);
}

image_brush::image_brush(tool::handle<gool::image> image) : image(std::move(image)) {}
image_brush::~image_brush() = default;

uint32_t image_brush::hash() const {
    return uint32_t(get_kind()) + tool::hash_uint64(reinterpret_cast<uintptr_t>(image.get()));
}

bool image_brush::equals(const brush& other) const {
    if (other.get_kind() != kind::image) return false;
    const auto& same = static_cast<const image_brush&>(other);
    return same.image == image && same.tile == tile && same.transform == transform;
}

}  // namespace gool
