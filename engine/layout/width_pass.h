// An element is laid out at a width once, however often its containers ask: they measure, see a scroll bar come, and
// ask again. What can't have changed is kept, and what was found for another width a moment ago is put back.
#pragma once

#include "layout/floats.h"

#include <vector>

namespace html {

class kept_results {
public:
    // Where a child stood, and how large it was.
    struct child_place {
        int x, y, width, height;
        gool::insets margins, border_widths, padding, inner_border_widths, inner_padding;
        layout_record::placement placed;
    };
    struct result {
        int box_width = 0;
        int height = 0, min_content_height = 0, max_content_height = 0, baseline_offset = 0;
        gool::rect content_extent;
        bool needs_distribution = false;
        tool::array<child_place> places;
    };
    void keep(result);
    const result* find(int box_width) const;
    void clear() { results_.clear(); }

    // The floats around the block during its last pass, and those that the pass has placed among them; their areas are
    // measured from the block. A formatting root has neither.
    uint64_t surroundings = 0;
    std::vector<floats_ctx::placed_float> own_floats;

private:
    std::vector<result> results_;  // the oldest first
};

namespace layout {

// A pass begins with the outermost element that is laid out, and has a number of its own.
class pass_scope {
public:
    pass_scope() {
        if (depth++ == 0) ++number;
    }
    ~pass_scope() { --depth; }
    static unsigned current() { return number; }
    static bool is_running() { return depth > 0; }

private:
    static inline thread_local unsigned number = 0, depth = 0;
};

// Answers the height that the content takes.
int lay_out_at_width(view&, element&, int width);
// How many elements this thread has laid out: what a change costs is measured by it.
unsigned elements_laid_out();

}  // namespace layout
}  // namespace html
