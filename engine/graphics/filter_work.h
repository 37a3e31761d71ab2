// What the filters of a picture may cost. A few lines of a page could ask for minutes of it, as by panes of blurred
// glass, one above the other; what is worth seeing stays far below.
#pragma once

#include "graphics/geometry.h"

#include <vector>

namespace gool {

// Lives while a page is painted, and counts also what it paints into other pictures meanwhile, or while a script
// without all the time asks for a filter. Elsewhere, those who draw know what they do.
class filter_work {
public:
    filter_work();
    ~filter_work();
    filter_work(const filter_work&) = delete;

private:
    friend class filtered_places;
    static thread_local filter_work* now_;
    double done_ = 0;  // steps of all pixels
};

// Belongs to the drawing on one target.
class filtered_places {
public:
    // Whether a filter may work on the area, and takes so many steps there for each pixel. A blur takes five.
    bool take(const rect& area, double steps, size target);

private:
    template <class Do>
    void each_tile(const rect& area, size target, Do&&);

    std::vector<float> steps_;  // tile by tile
};

}  // namespace gool
