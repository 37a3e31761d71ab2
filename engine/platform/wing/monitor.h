// The screens of the desktop.
#pragma once

#include "foundation/array.h"
#include "foundation/resource.h"
#include "foundation/text.h"
#include "graphics/geometry.h"

#include <cstdint>
#include <functional>

namespace wing {

struct video_mode {
    int width = 0, height = 0;
    int red_bits = 8, green_bits = 8, blue_bits = 8;
    int refresh_rate = 0;
    // By colours, area, width and rate.
    friend bool operator<(const video_mode&, const video_mode&);
    friend bool operator==(const video_mode&, const video_mode&) = default;
};
// Of a pixel with that many bits.
video_mode split_bits(int bits_per_pixel);

struct gamma_ramp {
    tool::array<uint16_t> red, green, blue;  // of one size
};

// This one is the virtual monitor, which stands in when there is none. Lives on the thread of the windows.
class monitor : public tool::resource_x<monitor> {
public:
    gool::size millimeters{762, 428};
    gool::rect rectangle{0, 0, 1920, 1080};  // on the screen, as the work area, which panels leave free
    gool::rect work_area{0, 0, 1920, 1080};
    gool::sizef content_scale{1, 1};
    tool::array<video_mode> modes;  // sorted
    video_mode current_mode{1920, 1080, 8, 8, 8, 60};
    intptr_t user_value = 0;
    virtual bool is_virtual() const { return true; }
    virtual tool::string name() const { return "virtual monitor"; }

    // When the picture after that of this time begins, by async::clock_ms. Nobody tells when the screen draws: its
    // pictures are counted from zero, at its rate.
    int64_t next_frame(int64_t now) const;

    // Brighter above 1, darker below.
    void set_gamma(float exponent);
    virtual gamma_ramp get_gamma_ramp() const { return ramp_; }
    void set_gamma_ramp(const gamma_ramp&);
    void restore_gamma();  // as it was before the first change

protected:
    virtual bool apply_gamma_ramp(const gamma_ramp& ramp) {
        ramp_ = ramp;
        return true;
    }

private:
    gamma_ramp ramp_, saved_ramp_;
};

// The primary one comes first; there is always one.
const tool::array<tool::handle<monitor>>& get_monitors();
inline monitor& get_primary_monitor() { return *get_monitors()[0]; }

}  // namespace wing
