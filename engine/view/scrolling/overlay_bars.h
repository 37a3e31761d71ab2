// Bars that lie over the content: they unfold when the mouse rests on them, and fold again when it has left.
#pragma once

#include "view/scrolling/scrollbar.h"

#include <vector>

namespace html {

// A part of the mouse input of a view. Works by its frame clock, and sleeps while nothing unfolds or folds.
class overlay_bars {
public:
    explicit overlay_bars(view& v) : view_(v) {}

    void mouse_moved(element&, scrollbar&, bool is_over_bar);
    void on_timer();

private:
    struct bar {
        tool::weak_handle<element> of;
        tool::handle<scrollbar> it;
        bool unfolds;
        int64_t next_step;
    };
    void wait();

    view& view_;
    std::vector<bar> changing_;
};

}  // namespace html
