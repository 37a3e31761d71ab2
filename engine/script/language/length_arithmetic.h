// Lengths in pixels, and what needs them: sums, comparisons, and lengths in between.
#pragma once

#include "dom/element.h"
#include "style/length.h"

namespace qjs {

// Whether the unit can be counted: not that of keywords and expressions.
bool has_number(const html::size_v&);
// The same unit and bounds with another number.
html::size_v with_number(const html::size_v&, double number);

// Measures for an element: percentages refer to its height, em to its font. Without one, or without a view that shows
// it, an inch has 96 pixels, and what depends on the page is 0.
class length_ruler {
public:
    explicit length_ruler(html::element*);
    ~length_ruler();

    float device_pixels(const html::size_v&) const;
    double page_pixels(const html::size_v&) const;

    bool are_equal(const html::size_v&, const html::size_v&) const;
    bool is_less(const html::size_v&, const html::size_v&) const;
    // a + sign × b in the unit of a; in device pixels where nothing can be counted in that unit.
    html::size_v sum(const html::size_v& a, const html::size_v& b, int sign = 1) const;
    html::size_v between(const html::size_v& from, const html::size_v& to, double progress) const;
    // Itself, or its device pixels when it has no number.
    html::size_v counted(const html::size_v&) const;

private:
    const tool::handle<html::element> element_;
    const tool::handle<html::view> view_;
};

}  // namespace qjs
