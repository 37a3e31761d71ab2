/*
 * Finds the fraction of a pixel that a block lost when its width was made whole. Blocks that
 * merely fill their parent have no width to compare, so both questions go to the nearest box
 * around them that sets its own.
 */
#include "layout/text/lost_width.h"

#include "layout/box_fitting.h"
#include "layout/layout_flow.h"
#include "layout/used_sizes.h"
#include "style/flex_factors.h"
#include "style/length_resolution.h"
#include "style/style_codes.h"

namespace html {

namespace {

bool fills_its_block(const element& e) {
    const style& s = e.used_style();
    const element* around = e.layout_parent();
    return (s.width.is_undefined_or_auto() || layout::fits_its_room(s.width)) && !s.max_width.is_defined() &&
           !s.get_float() && s.position.or_default() < position::absolute && around &&
           around->flow().code() == flow_code::block &&
           (e.is_synthetic() || s.display == display::block || s.display == display::list_item);
}

// Whose width the block has, but for margins and the like.
const element& find_measure(const element& block) {
    // The climb ends at the root at the latest, as a box without a parent doesn't count as filling
    // one.
    const element* e = &block;
    while (fills_its_block(*e)) e = e->layout_parent();
    return *e;
}

}  // namespace

// A percentage refers to the parent's exact width, so the parent's own loss is added first. A
// third of 100 gives 33.3 against 33 pixels, and 0.3 is returned; a width that was rounded up
// gives a negative result.
float find_lost_width(view& v, const element& block) {
    const element& e = find_measure(block);
    const size_v& declared = e.used_style().width;
    const element* around = e.layout_parent();
    float width = 0;
    if (declared.is_percent() && around)
        width = (float(layout::get_client_size(*around).width) + find_lost_width(v, *around)) *
                float(declared.number() / 100);
    else if (declared.is_definite_length())
        width = pixels(v, e, declared).x();
    const float lost = width - float(e.layout().width);
    // A whole pixel or more isn't from rounding but from limits and the like. Auto widths end here
    // too, as they leave width at 0.
    return std::abs(lost) < 1 ? lost : 0;
}

bool is_made_for_text(const element& block) {
    const element& e = find_measure(block);
    const style& s = e.used_style();
    const element* around = e.layout_parent();
    if (!around || !s.width.is_undefined_or_auto()) return false;
    return s.display == display::table_cell ||
           (layout::is_in_flex_mode(*around) && flex_factors::of(s.flex).basis.is_undefined_or_auto());
}

}  // namespace html
