// Boxes that show one picture: their height follows from their width.
#pragma once

#include "layout/layout_flow.h"

namespace html {

// The width leads: layout_width stores it and reports the height that get_natural_size gives,
// while layout_height takes its height as given and leaves the width alone.
class picture_flow : public layout_flow {
public:
    int layout_width(view& v, element& e, int width) const override {
        layout_record& l = e.layout();
        if (!l.has_intrinsic_widths()) compute_intrinsic_widths(v, e);
        l.width = width;
        int height = 0;
        get_natural_size(v, e, false, height);
        // With 0 here the picture itself sets no lower limit to the height.
        l.min_content_height = 0;
        l.max_content_height = height;
        return height;
    }

    int layout_height(view&, element& e, int height) const override {
        e.layout().height = e.layout().laid_out_height = height;
        return e.layout().width;
    }

protected:
    ~picture_flow() = default;
};

}  // namespace html
