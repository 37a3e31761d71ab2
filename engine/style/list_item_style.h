// What a list item's style puts before it.
#pragma once

#include "style/computed_style.h"
#include "style/style_codes.h"

namespace html {

inline int list_marker_type(const style& s) { return s.list_style_type.or_default(list_style_type::disc); }

inline bool has_list_marker(const style& s) {
    return s.display == display::list_item && (list_marker_type(s) || !s.list_style_image.record().url.is_empty());
}

inline bool has_written_marker(const style& s) {
    const int type = list_marker_type(s);
    return type > list_style_type::square && type != list_style_type::tree_line;
}

// Inside markers are the beginning of the item's text, but for bullets, which the painter draws.
inline bool has_marker_in_text(const style& s) {
    return has_list_marker(s) && s.list_style_position == list_style_position::inside &&
           (has_written_marker(s) || !s.list_style_image.record().url.is_empty());
}

}  // namespace html
