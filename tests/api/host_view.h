// A view without a window, as hosts drive it.
#pragma once

#include "api/fenlow.h"

#include <cstdint>
#include <string>
#include <vector>

namespace tests {

// The object's own address is the window handle in every call, which is why it can't be copied: a
// copy would have an address for which no view was created.
class host_view {
public:
    static constexpr int width = 200, height = 100;

    host_view() {
        send(fenlow_view_create{.code = FENLOW_VIEW_CREATE});
        // The view gets a bare pointer into `pixels`, so that vector must never be resized. The
        // stride is in bytes: 200 * 4 = 800.
        send(fenlow_view_size{
            .code = FENLOW_VIEW_SIZE, .width = width, .height = height, .pixels = pixels.data(), .stride = width * 4});
    }
    ~host_view() { send(fenlow_view_destroy{FENLOW_VIEW_DESTROY}); }
    host_view(const host_view&) = delete;
    operator fenlow_window() { return this; }

    template <class Record>
    int send(const Record& record) {
        return FenlowProcXImp(this, &record);
    }
    bool load(const std::string& markup, const char16_t* url = u"about:test") {
        return FenlowLoadHtmlImp(this, markup.data(), uint32_t(markup.size()), url);
    }
    void step() { send(fenlow_view_heartbeat{FENLOW_VIEW_HEARTBEAT}); }
    // 0xAARRGGBB of the next frame.
    uint32_t pixel(int x, int y) {
        step();
        send(fenlow_view_render{.code = FENLOW_VIEW_RENDER, .area = {0, 0, width, height}});
        // Rows follow each other without gaps: `pixel(3, 2)` reads index 2 * 200 + 3 = 403.
        // Neither coordinate is checked.
        return pixels[size_t(y * width + x)];
    }

    // As a member it is ready before the constructor's body passes its address on, and outlives
    // the destructor's body.
    std::vector<uint32_t> pixels = std::vector<uint32_t>(width * height);
};

}  // namespace tests
