// Hosts scroll elements, and measure what they hold.
#include "api/elements/node_call.h"
#include "layout/used_sizes.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"

using namespace api;
using html::element;
using html::view;
namespace layout = html::layout;

// Scrolls elements and measures their content for the host. The measuring functions, and the one
// that sets a position, flush the view's pending updates first, so that they work on current
// layout. Those that scroll write nothing back and leave lateness to call_element's default; those
// that measure fill the host's pointers inside the call and therefore forbid it.
fenlow_result FenlowScrollToViewImp(fenlow_element* e, uint32_t flags) {
    auto scroll = [](view& v, element& e, uint32_t flags) -> fenlow_result {
        html::bring_into_view(v, e, flags & FENLOW_TO_TOP, flags & FENLOW_SMOOTHLY);
        return FENLOW_OK;
    };
    return call_element(scroll, e, flags);
}

fenlow_result FenlowSetScrollPosImp(fenlow_element* e, fenlow_point position, fenlow_bool smoothly) {
    auto scroll = [](view& v, element& e, gool::point to, fenlow_bool smoothly) -> fenlow_result {
        // The flush comes first, so that the position is applied to the content as it now stands
        // and not to an older layout.
        v.flush_updates();
        v.scroll_to(e, to, smoothly);
        return FENLOW_OK;
    };
    return call_element(scroll, e, gool::point{position.x, position.y}, smoothly);
}

fenlow_result FenlowGetScrollInfoImp(fenlow_element* e, fenlow_point* position, fenlow_rect* visible,
                                     fenlow_size* content) {
    // All three outputs are required; a host can't pass null for the ones it doesn't need.
    if (!e) return FENLOW_NULL_HANDLE;
    if (!position || !visible || !content) return FENLOW_BAD_PARAMETER;
    auto read = [](view& v, element& e, fenlow_point* position, fenlow_rect* visible,
                   fenlow_size* content) -> fenlow_result {
        // One flush serves all the reads below, so position, box and content size describe the
        // same layout.
        v.flush_updates();
        const gool::point at = html::get_scroll_position(e);
        const gool::rect box = layout::get_client_box(v, e);
        *position = {at.x, at.y};
        *visible = {box.left, box.top, box.right, box.bottom};
        *content = {layout::get_min_content_width(v, e), layout::get_max_content_height(v, e)};
        return FENLOW_OK;
    };
    return call_element(lateness::forbidden, read, e, position, visible, content);
}

fenlow_result FenlowGetElementIntrinsicWidthsImp(fenlow_element* e, int32_t* min_width, int32_t* max_width) {
    auto measure = [](view& v, element& e, int32_t* min_width, int32_t* max_width) -> fenlow_result {
        // Tested inside the call, so a null element or a missing view is reported before a bad
        // pointer is.
        if (!min_width || !max_width) return FENLOW_BAD_PARAMETER;
        // Both widths are taken after the same flush and so belong together.
        v.flush_updates();
        *min_width = layout::get_min_content_width(v, e);
        *max_width = layout::get_max_content_width(v, e);
        return FENLOW_OK;
    };
    return call_element(lateness::forbidden, measure, e, min_width, max_width);
}

fenlow_result FenlowGetElementIntrinsicHeightImp(fenlow_element* e, int32_t width, int32_t* height) {
    auto measure = [](view& v, element& e, int32_t width, int32_t* height) -> fenlow_result {
        if (!height) return FENLOW_BAD_PARAMETER;
        v.flush_updates();
        *height = layout::get_content_height_at(v, e, std::max(width, 0));
        return FENLOW_OK;
    };
    // `height` is written inside the call, so it must still be there when the call runs.
    return call_element(lateness::forbidden, measure, e, width, height);
}
