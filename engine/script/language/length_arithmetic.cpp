/*
 * Turns lengths into device pixels and builds the other operations on that measure. A ruler fixes
 * its element and view when it is made; with a view, the engine's layout measures, and without one
 * a fixed table does. Comparisons of like units skip measuring, while sums measure both sides and
 * convert the total back to the first unit.
 */
#include "script/language/length_arithmetic.h"

#include "layout/layout_record.h"
#include "style/length_resolution.h"
#include "view/view.h"

#include <algorithm>

namespace qjs {

using html::length_unit, html::size_v;

namespace {

// Units that need a font, a box or a window fall to the default and give 0. The others follow from
// 96 pixels to the inch, so 2.54cm and 72pt both give 96.
double pixels_without_page(const size_v& length) {
    switch (length.unit()) {
        case length_unit::px:
        case length_unit::ppx:
        case length_unit::dip:
        case length_unit::number: return length.number();
        case length_unit::in: return length.number() * 96;
        case length_unit::cm: return length.number() * 96 / 2.54;
        case length_unit::mm: return length.number() * 96 / 25.4;
        case length_unit::pt: return length.number() * 96 / 72;
        case length_unit::pc: return length.number() * 16;
        default: return 0;
    }
}

}  // namespace

bool has_number(const size_v& length) {
    const length_unit unit = length.unit();
    return unit != length_unit::undefined && unit != length_unit::size_step && unit != length_unit::keyword &&
           unit != length_unit::expression;
}

size_v with_number(const size_v& length, double number) {
    size_v changed = size_v::of(number, length.unit());
    if (length.has_bounds()) changed.set_bounds(length.min_bound(), length.max_bound());
    return changed;
}

length_ruler::length_ruler(html::element* e) : element_(e), view_(e ? e->view() : nullptr) {
    if (view_) element_->used_style(*view_);  // while the page loads, it may have none yet
}

length_ruler::~length_ruler() = default;

float length_ruler::device_pixels(const size_v& length) const {
    if (!view_) return float(pixels_without_page(length));
    const html::layout_record& box = element_->layout();
    return html::pixels(*view_, *element_, length, std::max(box.width, 0), std::max(box.height, 0)).y();
}

double length_ruler::page_pixels(const size_v& length) const {
    const float pixels = device_pixels(length);
    return view_ ? view_->to_dips(0, pixels).y : pixels;
}

bool length_ruler::are_equal(const size_v& a, const size_v& b) const {
    // Like units compare by number, so without a view 1em and 2em still differ although both
    // measure 0. Expressions have no such number and are measured.
    const bool are_alike = a.unit() == b.unit() && a.unit() != length_unit::expression;
    return are_alike ? a.value() == b.value() : device_pixels(a) == device_pixels(b);
}

bool length_ruler::is_less(const size_v& a, const size_v& b) const {
    const bool are_alike = a.unit() == b.unit() && a.unit() != length_unit::expression;
    return are_alike ? a.value() < b.value() : device_pixels(a) < device_pixels(b);
}

size_v length_ruler::sum(const size_v& a, const size_v& b, int sign) const {
    const double total = double(device_pixels(a)) + sign * double(device_pixels(b));
    // The device pixels that one unit of a takes. Without a view, 1in + 48px totals 144, one is
    // 96, and the result is 1.5in. It is 0 for keywords and unmeasurable units, which the check
    // below keeps from being divided by.
    const double one = has_number(a) ? device_pixels(size_v::of(1, a.unit())) : 0;
    if (one != 0) return size_v::of(total / one, a.unit());
    const bool are_alike = a.unit() == b.unit() && has_number(a);  // 1fr + 2fr
    return are_alike ? size_v::of(a.number() + sign * b.number(), a.unit()) : size_v::of(total, length_unit::ppx);
}

// Without a view this is a weighted sum in the unit of from: 10px to 1in at 0.25 is 7.5px +
// 0.25in, or 31.5px.
size_v length_ruler::between(const size_v& from, const size_v& to, double progress) const {
    if (view_) return html::interpolate(from, to, progress, *view_, *element_);
    return sum(with_number(counted(from), counted(from).number() * (1 - progress)),
               with_number(counted(to), counted(to).number() * progress));
}

size_v length_ruler::counted(const size_v& length) const {
    return has_number(length) ? length : size_v::of(device_pixels(length), length_unit::ppx);
}

}  // namespace qjs
