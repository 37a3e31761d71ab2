// The sheets that a pager shows: a picture each, in rows and columns.
#pragma once

#include "controls/frames/frame.h"
#include "controls/printing/page_template.h"

namespace html::behavior {

// A PAGEBOX, which only a pager has.
class page_box_ctl final : public frame_ctl {
public:
    page_box_ctl() : frame_ctl(draw) {}
    tool::string name() const override { return "page-box"; }
    bool attached(view&, element&) override;
    void detached(view*, element&) override { picture_ = nullptr; }
    bool draw_content(view&, element&, gool::graphics&, gool::point) override;

    // Draws the page, unless it is there in this size. Pictures are made in an update, never while something is
    // painted.
    void show(view&, element&, page_template&, int page, gool::size);
    void forget() { picture_ = nullptr; }

private:
    tool::handle<gool::image> picture_;
    int page_ = 0;
};

class page_grid {
public:
    int rows = 1, columns = 1;

    // Each box has the shape of the paper, and stands in the middle of its cell. Those behind the last page are hidden.
    void update(view&, element& pager, page_template&, int first_page);
    void forget_pictures();

private:
    tool::array<tool::handle<element>> boxes_;
};

}  // namespace html::behavior
