// A small page as it looks: single pixels of its picture, on white.
#pragma once

#include "tests/graphics/canvas.h"
#include "tests/layout/laid_out_page.h"

namespace tests {

class picture {
public:
    explicit picture(std::string_view markup) : page_(markup, {100, 100}), canvas_({100, 100}) {
        page_.view->render(*canvas_.graphics, {});
    }
    uint32_t at(int x, int y) const { return canvas_.at(x, y); }

private:
    laid_out_page page_;
    canvas canvas_;
};

}  // namespace tests
