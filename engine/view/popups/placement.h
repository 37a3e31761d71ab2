// On which side of its owner a popup opens, and where exactly.
#pragma once

#include "graphics/geometry.h"

namespace html {

// All in the same coordinates.
struct popup_space {
    gool::rect owner;
    gool::size popup;
    gool::rect room;      // which the popup doesn't leave
    bool is_rtl = false;  // the owner is
};

struct placed_popup {
    gool::rect box;
    // What the popup's style may ask for, by its attributes; null for what isn't known.
    const char16_t *attachment = nullptr, *vertical = nullptr, *horizontal = nullptr;
};

// By a code of the property "popup-attachment".
placed_popup place_attached(const popup_space&, int attachment);
// By a code of popup_placement, or one and the same point of both.
placed_popup place_beside(const popup_space&, int code);
placed_popup place_by_points(const popup_space&, int owner_point, int popup_point);

}  // namespace html
