// The path that a drawing context builds between beginPath() and its painting.
#pragma once

#include "script/graphics/path_building.h"

namespace qjs {

// In the coordinates of the surface: a point stays where it was when it was added, whatever becomes of the transform.
class current_path {
public:
    void clear() { *this = {}; }
    path_builder add(const gool::affine_t& transform);
    // As it looks under the transform. Valid until the next change; empty when the transform is flat.
    gool::path& seen_under(const gool::affine_t& transform);
    // Until something is added.
    void set_fill_rule(bool even_odd) { fills_even_odd_ = even_odd; }

private:
    tool::handle<gool::path> shape_, seen_;
    gool::affine_t seen_under_;
    bool fills_even_odd_ = false;
};

}  // namespace qjs
