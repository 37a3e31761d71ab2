// What was drawn, to be drawn again, and where that is, for those who have to draw it anew.
#pragma once

#include "graphics/drawing_interface.h"

#include <functional>

namespace xskia {

class measured_drawing : public tool::resource_x<measured_drawing> {
public:
    // As it was drawn then, moved as far as the transform has been since.
    virtual void draw(gool::graphics&) const = 0;
    // All that it touches, in pixels of the target of then, whatever a clip shows of it.
    virtual gool::rectf touched() const = 0;
};

// What the function draws on a graphics like this one, on which nothing shows yet.
tool::handle<measured_drawing> record(gool::graphics& like, const std::function<void(gool::graphics&)>& draw);

}  // namespace xskia
