// Lengths become pixels here: for an element in a view, and for callers that have neither.
#pragma once

#include "graphics/geometry.h"
#include "style/length.h"

namespace html {

class element;
class style;
class view;

// One length along both axes. Percentages take the base; without one a root takes the view's size, others 0.
class pixels {
public:
    pixels(view& v, const element& e, const size_v& length, int base_width = 0, int base_height = 0)
        : view_(v), element_(e), length_(length), base_width_(base_width), base_height_(base_height) {}
    virtual ~pixels() = default;

    virtual float x() const { return resolve(length_, horizontal); }
    virtual float y() const { return resolve(length_, vertical); }
    int get_px_x() const;  // rounded, halves away from zero
    int get_px_y() const;
    // Another length for the same element and base, as an expression needs it.
    virtual float convert(const size_v& other, bool horizontal_axis) const {
        return resolve(other, horizontal_axis ? horizontal : vertical);
    }

protected:
    enum axis { horizontal, vertical };
    // Within the length's bounds; where they cross, the lower one holds.
    float resolve(const size_v&, axis) const;
    virtual float percent(float, axis) const;

    view& view_;
    const element& element_;
    const size_v& length_;
    int base_width_, base_height_;

private:
    float raw(const size_v&, axis) const;
};

// The same in device-independent pixels.
class dips final : public pixels {
public:
    using pixels::pixels;
    float x() const override;
    float y() const override;
};

// A percentage places the image: 0% at the start, 100% flush with the end.
class image_position_pixels final : public pixels {
public:
    image_position_pixels(view& v, const element& e, const size_v& length, gool::size area, gool::sizef image)
        : pixels(v, e, length, area.width, area.height), image_(image) {}

protected:
    float percent(float, axis) const override;

private:
    gool::sizef image_;
};

// How layout takes a length: pixels, or a share of the free space, or neither.
struct flex_length {
    int pixels = gool::unset_int;
    int max = gool::unset_int;
    int flex = gool::unset_int;  // thousandths
};
flex_length to_flex_length_x(const size_v&, view&, const element&, int base);
flex_length to_flex_length_y(const size_v&, view&, const element&, int base);

// Without an element; flex, rem, ch and expressions give 0. No provider means the desktop.
struct length_base {
    size_v font_size;
    int width = 0, height = 0;
    bool is_vertical = false;
};
int to_pixels(const size_v&, const length_base&, const gool::resolution_provider* = nullptr);
int to_desktop_pixels(const size_v&);
int dips_to_pixels(float, const gool::resolution_provider* = nullptr);

// In points; expressions and the element's own percentages are resolved against the parent's font size too.
size_v resolve_font_size(const size_v&, view&, const element&, const size_v& parent_font_size,
                         const style* being_computed = nullptr);

// Between two lengths, in a unit they share.
size_v interpolate(const size_v& from, const size_v& to, double progress, view&, const element&);

}  // namespace html
