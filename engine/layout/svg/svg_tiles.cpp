/*
 * Limits the work of painting patterns within patterns. The innermost open tile of the thread
 * keeps the pictures made so far and a sum of pixels, and lookups, additions and charges go to it
 * alone. Outside of tiles nothing is found or kept, and a brush passes without a charge.
 */
#include "layout/svg/svg_tiles.h"

#include "graphics/image.h"
#include "layout/svg/svg_lengths.h"
#include "layout/svg/svg_root.h"

#include <algorithm>

namespace html::svg {

float open_tile::scale_at(view& v, const element& shape) {
    static const int pattern = tag::id_of_name("pattern");
    float scale = 1;
    for (const element* at = &shape; at; at = at->style_parent()) {
        // The tile's scale already counts what lies around its pattern, so the walk ends here: 2
        // from the shapes times 3 of the tile gives 6.
        if (innermost_ && at->tag == pattern) return scale * innermost_->scale_;
        if (at->is_svg_root()) return scale * scale_of(svg_view_transform(v, const_cast<element&>(*at)));
        scale *= scale_of(transform_of(v, *at));
    }
    return scale;
}

known_tile open_tile::find(const tile_content& wanted) {
    if (!innermost_) return {};
    const auto found = std::ranges::find(innermost_->known_, wanted, &std::pair<tile_content, known_tile>::first);
    return found != innermost_->known_.end() ? found->second : known_tile();
}

void open_tile::keep(const tile_content& content, const known_tile& tile) {
    if (innermost_) innermost_->known_.emplace_back(content, tile);
}

tool::handle<gool::brush> open_tile::paid(const tool::handle<gool::brush>& brush) {
    if (!innermost_ || !brush || brush->get_kind() != gool::brush::kind::image) return brush;
    const auto& tiles = static_cast<const gool::image_brush&>(*brush);
    // The library keeps the tile that it has painted last, and smaller ones beside it.
    if (tiles.image.get() == innermost_->last_) return brush;
    // After 1.5e8 pixels, a tile of 6e7 is refused and not charged, so a smaller one may still
    // pass.
    if (innermost_->pixels_ + tiles.pixels > most_inner_pixels) return nullptr;
    innermost_->pixels_ += tiles.pixels;
    innermost_->last_ = tiles.image.get();
    return brush;
}

}  // namespace html::svg
