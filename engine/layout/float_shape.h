// The part of a float that lines keep clear of, as "shape-outside" has it.
#pragma once

#include "dom/element.h"
#include "graphics/geometry.h"

#include <vector>

namespace html {

// For one place of the float; in the coordinates of its formatting root.
class float_shape final : public tool::resource_x<float_shape> {
public:
    // Null for floats that are as large as their margin box. The style's image may not be there yet.
    static tool::handle<const float_shape> make(view&, element& floating, const gool::rect& margin_box);

    // How far the shape reaches to both sides between these heights; false where there is nothing of it.
    bool get_reach(int top, int bottom, int& left, int& right) const;

private:
    struct row {
        float left = 0, right = -1;  // nothing, at first
        bool is_empty() const { return right < left; }
        void include(float from, float to);
    };
    void add_path(view&, element&, const gool::rectf& box, int box_code, gool::point origin);
    void add_line(gool::pointf from, gool::pointf to);
    void add_image(element&, gool::image&, const gool::rect& box, int threshold);
    void widen(float margin);

    gool::rect area_;
    std::vector<row> rows_;  // one for each row of pixels
};

}  // namespace html
