// Tables whose columns people can drag, by the edges of their header cells.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

class column_resizer final : public ctl {
public:
    column_resizer() : ctl(event_group::mouse) {}
    tool::string name() const override { return "column-resizer"; }
    void detached(view*, element&) override { cell_ = nullptr; }
    bool handle_mouse(view&, element&, event_mouse&) override;

private:
    void drag_to(view&, element& table, int x);

    tool::handle<element> cell_;      // whose edge is being dragged
    int pressed_at_ = 0, width_ = 0;  // where the mouse was, and how wide the column
};

}  // namespace html::behavior
