/*
 * Collects a path in surface coordinates and lends out a copy mapped back through the current
 * transform, which is kept until the shape or the transform changes.
 */
#include "script/graphics/current_path.h"

#include "graphics/path_mapping.h"
#include "platform/application.h"

namespace qjs {

path_builder current_path::add(const gool::affine_t& transform) {
    if (!shape_) shape_ = gool::application::instance().create_path();
    seen_ = nullptr;
    fills_even_odd_ = false;
    return path_builder(*shape_, transform);
}

gool::path& current_path::seen_under(const gool::affine_t& transform) {
    if (!seen_ || !(seen_under_ == transform)) {
        seen_ = gool::application::instance().create_path();
        gool::affine_t back;
        // Under a scale of 2, a point kept at 20 comes out at 10, and painting puts it at 20
        // again.
        if (shape_ && transform.invert(back)) gool::append_path(*seen_, *shape_, back);
        seen_under_ = transform;
    }
    if (gool::fills_even_odd(*seen_) != fills_even_odd_) seen_->set_fill_rule(fills_even_odd_);
    return *seen_;
}

}  // namespace qjs
