/*
 * Keeps the life of a layout record: the shared one for elements without a box, the clearing of
 * what a pass found out, and the test whether that still counts. Clearing leaves position, size
 * and items alone.
 */
#include "layout/layout_record.h"

#include "dom/replaced_parts.h"
#include "graphics/image.h"
#include "layout/out_of_flow_list.h"
#include "layout/paint/list_markers.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "layout/width_pass.h"
#include "style/computed_style.h"
#include "view/scrolling/scroll_context.h"

#include <utility>

namespace html {

layout_record::layout_record() { stay_on_thread(); }
// Elements that end with it may still ask for what the flow remembers.
layout_record::~layout_record() { std::exchange(flow_state, {}); }

// element::has_box compares pointers with this record, so there must be exactly one, and it must
// outlast all elements.
const tool::handle<layout_record>& layout_record::none() {
    static const tool::handle<layout_record> shared = [] {
        auto* record = new layout_record;
        record->live_forever();
        return record;
    }();
    return shared;
}

void layout_record::reset() {
    // This makes ensure_layout build the boxes again. The items must have been released before, as
    // drop_layout does.
    live = false;
    drop_intrinsic_sizes();
    marker.reset();
    drop_text();
    forget_paint_box();
    flow_state.reset();
}

namespace {

struct dropped_text final : tool::resource {
    explicit dropped_text(std::unique_ptr<text_flow> text) : text(std::move(text)) {}
    const std::unique_ptr<text_flow> text;
};

}  // namespace

// A pass that works on it may have met a behavior that changes the page.
void layout_record::drop_text() {
    // The pass still uses the object, so it is handed on instead of destroyed; the reset below
    // then finds nothing.
    if (text && text->in_layout) replaced_parts::keep(new dropped_text(std::move(text)));
    text.reset();
}

void layout_record::drop_intrinsic_sizes() {
    min_content_width = max_content_width = min_content_height = max_content_height = gool::unset_int;
    outer_min_width = outer_max_width = height_aside = gool::unset_int;
    spare_width = 0;
    if (kept) kept->clear();
}

gool::insets layout_record::scrollbar_room() const { return scroll ? scroll->room_for_bars : gool::insets(); }

// Only the end of set_height makes the sizes equal. A width pass leaves the laid out height below
// 0, so -1 against a confirmed 200 isn't valid yet.
bool layout_record::is_valid() const {
    return gool::is_set(min_content_width) && gool::is_set(min_content_height) && laid_out_width == confirmed_width &&
           laid_out_height == confirmed_height;
}

}  // namespace html
