// The pixels of a window, in memory that the X server reads as well.
#pragma once

#include "graphics/damage.h"
#include "platform/x11/screen_colors.h"
#include "platform/x11/windows.h"

namespace x11 {

class frame_buffer {
public:
    frame_buffer(connection&, const window&, gool::size);
    ~frame_buffer();
    frame_buffer(const frame_buffer&) = delete;

    gool::size size() const { return size_; }
    // Rows from the top; 32 bits each: blue, green, red and, where the window has it, alpha.
    void* pixels() const { return pixels_; }  // null when there is no memory
    int stride() const { return size_.width * 4; }

    // Shows these pixels. They may be drawn on again as soon as it returns.
    void put(const gool::damage&);

private:
    bool share(const pixel_format&);
    void put(gool::rect);

    connection& server_;
    const Window window_;
    const gool::size size_;
    std::optional<screen_colors> colors_;  // of screens that have others than ours
    std::vector<uint32_t> drawn_;          // for them
    XShmSegmentInfo shared_{};
    bool is_shared_ = false;
    std::unique_ptr<char[]> own_;  // where the server can't read ours, pixels are sent to it
    void* pixels_ = nullptr;
    XImage* image_ = nullptr;
    GC context_ = nullptr;
};

}  // namespace x11
