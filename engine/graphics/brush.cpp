#include "graphics/brush.h"

#include "foundation/hashes.h"
#include "graphics/image.h"

#include <bit>

namespace gool {

namespace {

uint32_t hash_of(float n) { return tool::hash_uint32(std::bit_cast<uint32_t>(n)); }

}  // namespace

uint32_t solid_brush::hash() const { return tool::hash_uint32(uint32_t(color)); }
bool solid_brush::equals(const brush& o) const {
    return o.get_kind() == kind::solid && static_cast<const solid_brush&>(o).color == color;
}

uint32_t gradient_brush::hash() const {
    if (hash_) return hash_;
    uint32_t h = uint32_t(get_kind());
    for (float n : geometry()) h = tool::hash_combine(h, hash_of(n));
    for (float n : {transform.a, transform.b, transform.c, transform.d, transform.tx, transform.ty})
        h = tool::hash_combine(h, hash_of(n));
    for (const gradient_stop& s : stops) h = tool::hash_combine(h, uint32_t(s.color) ^ hash_of(s.position));
    return hash_ = h ? h : 1;
}

bool gradient_brush::equals(const brush& other) const {
    if (other.get_kind() != get_kind()) return false;
    const auto& o = static_cast<const gradient_brush&>(other);
    return geometry() == o.geometry() && transform == o.transform &&
           std::equal(stops.begin(), stops.end(), o.stops.begin(), o.stops.end(),
                      [](const gradient_stop& a, const gradient_stop& b) {
                          return a.color == b.color && a.position == b.position;
                      });
}

image_brush::image_brush(tool::handle<gool::image> image) : image(std::move(image)) {}
image_brush::~image_brush() = default;
uint32_t image_brush::hash() const { return tool::hash_uint64(uint64_t(image.get())); }
bool image_brush::equals(const brush& o) const {
    return o.get_kind() == kind::image && static_cast<const image_brush&>(o).image == image;
}

}  // namespace gool
