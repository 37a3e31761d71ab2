// The graphics that hosts draw on: theirs within one callback. Who keeps one longer finds that it doesn't draw.
#pragma once

#include "api/fenlow.h"
#include "graphics/drawing_interface.h"

namespace api {

// On the thread that draws. At the end, state and layers are as they were.
class lent_graphics {
public:
    explicit lent_graphics(gool::graphics&);
    ~lent_graphics();
    lent_graphics(const lent_graphics&) = delete;
    static const lent_graphics* find(const fenlow_graphics*);  // null when the callback has returned

    fenlow_graphics* name() const { return reinterpret_cast<fenlow_graphics*>(&target); }
    // The host undoes only what it has done itself.
    bool has_own_state() const { return target.state_depth() > state_depth_; }
    bool has_own_layer() const { return target.layer_count() > layer_count_; }

    gool::graphics& target;

private:
    const gool::state_guard guard_;
    const int state_depth_, layer_count_;
    const lent_graphics* const outer_;
};

}  // namespace api
