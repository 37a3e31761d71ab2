// Animations that are drawn from shapes, sharp at every size: Lottie files.
#pragma once

#include "graphics/image.h"

#include <functional>
#include <vector>

namespace gool {

class vector_animation : public tool::resource {
public:
    struct marker {
        tool::string name;
        double start, end;  // from 0 to 1
    };
    // Asked for the pictures that lie in files of their own; null leaves one out.
    using image_finder = std::function<tool::handle<image>(const tool::string& address)>;

    // Null when the text is no animation.
    static tool::handle<vector_animation> read(tool::bytes json, const image_finder&);

    virtual void show_frame(double) = 0;
    virtual void draw(graphics&, const rectf&) = 0;  // as large as fits, in the middle

    sizef size;
    double duration = 0, frames_per_second = 0;
    std::vector<marker> markers;
};

}  // namespace gool
