/*
 * Looks up single options in the scroll manner that the style holds for an axis, and falls back on
 * the style's own animation setting, or on an unset distance, where an option is missing.
 */
#include "view/scrolling/scroll_settings.h"

#include "style/computed_style.h"
#include "style/length_resolution.h"

namespace html {

namespace {

tool::value read(const element& e, bool vertical, std::string_view what) {
    const tool::value& manner = vertical ? e.used_style().scroll_manner_y : e.used_style().scroll_manner_x;
    // The undefined value stands for an option that was left open.
    return manner.is_function_call() ? manner.get_item(tool::chars(what)) : tool::value();
}

}  // namespace

bool glides(const element& e, bool vertical, std::string_view what) {
    return read(e, vertical, what).get_bool(e.used_style().scroll_animation(vertical));
}

int read_scroll_distance(view& v, element& e, bool vertical, std::string_view what, int page) {
    const tool::value distance = read(e, vertical, what);
    if (!distance.is_defined()) return gool::unset_int;
    const size_v length(distance);
    if (length.is_undefined_or_auto()) return gool::unset_int;
    const pixels in_pixels(v, e, length, page, page);
    return vertical ? in_pixels.get_px_y() : in_pixels.get_px_x();
}

bool snaps_to_rows(const element& e, bool vertical, std::string_view what) {
    const tool::value distance = read(e, vertical, what);
    // read_scroll_distance answers unset for auto as well as for a missing option; this tells the
    // two apart.
    return distance.is_defined() && size_v(distance).is_auto();
}

}  // namespace html
