// Frames of a film on their way from its player's thread to the page's.
#pragma once

#include "foundation/blob.h"
#include "graphics/bitmap.h"

#include <mutex>

namespace html::behavior {

// Three buffers go round: one is written, one is ready, one shows. Nobody waits for anybody, and a frame allocates
// nothing, unless somebody has kept an old one.
class frame_exchange {
public:
    // ---- For the player: where the next frame goes, row after row as in a bitmap, and that it is complete. True when
    // the page doesn't know of a frame yet.
    uint32_t* begin(gool::size, bool has_alpha = false);
    bool finish(const gool::rect& changed = {});  // empty: all of it

    // ---- For the page: the bitmap gets the latest frame. False when none is new.
    bool show(tool::handle<gool::bitmap>&, gool::rect& changed);

private:
    struct frame {
        tool::handle<tool::memory_blob> pixels;
        gool::size size;
        bool has_alpha = false;
    };
    std::mutex lock_;
    frame written_, ready_, shown_;
    bool is_new_ = false;
    gool::rect changed_;  // since the page has looked
};

}  // namespace html::behavior
