/*
 * Maps boxes through affine matrices, inverts and compares these, and converts between device
 * pixels and units of 1/96 inch. Each conversion asks its provider for the resolution anew. The
 * desktop provider fetches that from the system on first need and keeps it until it is refreshed
 * or set.
 */
#include "graphics/geometry.h"

#include "platform/system_services.h"

namespace gool {
namespace geom {

// Any corner can become an extreme once the matrix rotates or mirrors, so all four are mapped.
rect_t<float> affine_t::map_box(const rect_t<float>& r) const {
    pointf corners[] = {map({r.left, r.top}), map({r.right, r.top}), map({r.left, r.bottom}), map({r.right, r.bottom})};
    auto [left, right] = std::minmax({corners[0].x, corners[1].x, corners[2].x, corners[3].x});
    auto [top, bottom] = std::minmax({corners[0].y, corners[1].y, corners[2].y, corners[3].y});
    return {left, top, right, bottom};
}

bool affine_t::invert(affine_t& out) const {
    double determinant = double(a) * d - double(b) * c;
    // Also refuses tiny scales, such as 1e-7 on both axes, and matrices with NaN.
    if (std::abs(determinant) < 1e-12 || !std::isfinite(determinant)) return false;
    auto over = [determinant](double n) { return float(n / determinant); };
    // Built whole before it is assigned, so out may be this matrix. Scaling by 2 with tx 10 gives
    // 0.5 and -5.
    out = {over(d),
           over(-b),
           over(-c),
           over(a),
           over(double(c) * ty - double(d) * tx),
           over(double(b) * tx - double(a) * ty)};
    return true;
}

bool affine_t::is_identity(float tolerance) const {
    for (float off : {a - 1, b, c, d - 1, tx, ty}) {
        // Negated so that NaN fails the test.
        if (!(std::abs(off) <= tolerance)) return false;
    }
    return true;
}

bool operator==(const affine_t& m, const affine_t& n) {
    for (double off : {double(m.a) - n.a, double(m.b) - n.b, double(m.c) - n.c, double(m.d) - n.d, double(m.tx) - n.tx,
                       double(m.ty) - n.ty}) {
        // A matrix holding NaN equals nothing, not even itself.
        if (!(std::abs(off) <= 1e-7)) return false;
    }
    return true;
}

}  // namespace geom

pointf resolution_provider::dips_to_pixels_f(float x, float y) const {
    gool::size ppi = pixels_per_inch();
    // At 144 pixels per inch, 10 becomes 15.
    return {x * float(ppi.width) / 96, y * float(ppi.height) / 96};
}
point resolution_provider::dips_to_pixels(float x, float y) const {
    pointf p = dips_to_pixels_f(x, y);
    // Cuts towards zero: 2.9 gives 2 and -2.9 gives -2.
    return {whole_pixels(p.x), whole_pixels(p.y)};
}
pointf resolution_provider::pixels_to_dips(float x, float y) const {
    gool::size ppi = pixels_per_inch();
    return {x * 96 / float(ppi.width), y * 96 / float(ppi.height)};
}
pointf resolution_provider::to_dips(float x, float y) const {
    return scales_values() ? pixels_to_dips(x, y) : pointf{x, y};
}

desktop_resolution_provider& desktop_resolution_provider::instance() {
    static desktop_resolution_provider provider;
    return provider;
}
gool::size desktop_resolution_provider::pixels_per_inch() const {
    // Width 0 stands for not fetched yet; the cast lets a const getter fill the cache.
    if (!ppi_.width) const_cast<desktop_resolution_provider*>(this)->refresh_resolution();
    return ppi_;
}
// Replaces a resolution that was set by hand.
void desktop_resolution_provider::refresh_resolution() { ppi_ = platform::system().screen_resolution(); }
bool desktop_resolution_provider::scales_values() const { return platform::system().scales_by_resolution(); }

}  // namespace gool
