/*
 * Orders video modes, works out when the next frame begins, guards changes of gamma and keeps the
 * list of monitors current. set_gamma builds a curve and hands it to set_gamma_ramp, which saves
 * the ramp that restore_gamma puts back. refresh_monitors stores the new list before it moves
 * windows off monitors that are gone, so they no longer find those in it.
 */
#include "platform/wing/monitor.h"

#include "platform/wing/library_state.h"

#include <cmath>
#include <tuple>

namespace wing {

bool operator<(const video_mode& a, const video_mode& b) {
    auto order = [](const video_mode& m) {
        return std::tuple(m.red_bits + m.green_bits + m.blue_bits, m.width * m.height, m.width, m.refresh_rate);
    };
    return order(a) < order(b);
}

video_mode split_bits(int bits) {
    if (bits == 32) bits = 24;
    // Spare bits go to green first and then to red: 16 gives 5, 6 and 5, and 17 gives 6, 6 and 5.
    const int each = bits / 3, rest = bits % 3;
    return {0, 0, each + (rest == 2), each + (rest > 0), each, 0};
}

int64_t monitor::next_frame(int64_t now) const {
    // In whole numbers: a rounded one may give the picture that begins now, and whoever waits for it never waits.
    const int64_t rate = current_mode.refresh_rate > 0 ? current_mode.refresh_rate : 60, next = now * rate / 1000 + 1;
    // Rounded up, so that the time lies within the next picture. At 60 a second, 16 gives 17, and
    // 17 gives 34.
    return (next * 1000 + rate - 1) / rate;
}

void monitor::set_gamma(float exponent) {
    // Written as a negation so that NaN is refused too.
    if (!(exponent > 0) || !std::isfinite(exponent))
        return report_error(error_code::invalid_value, "Invalid gamma value %f", double(exponent));
    const int size = get_gamma_ramp().red.size();
    tool::array<uint16_t> ramp;
    // With 256 steps and exponent 2, step 64 becomes 32832. The last step comes to 65535.5, which
    // the cap brings back into 16 bits.
    for (int i = 0; i < size; ++i)
        ramp.push(uint16_t(std::min(65535.0, std::pow(i / (size - 1.0), 1.0 / exponent) * 65535 + 0.5)));
    set_gamma_ramp({ramp, ramp, ramp});
}

void monitor::set_gamma_ramp(const gamma_ramp& ramp) {
    const int size = ramp.red.size();
    if (size <= 0) return report_error(error_code::invalid_value, "Invalid gamma ramp size %i", size);
    const gamma_ramp before = get_gamma_ramp();
    if (!before.red.is_empty() && before.red.size() != size)
        return report_error(error_code::platform_error, "Gamma ramp size must match current ramp size");
    // Only the first change saves the ramp; later ones would save a changed one.
    if (saved_ramp_.red.is_empty()) saved_ramp_ = before;
    apply_gamma_ramp(ramp);
}

void monitor::restore_gamma() {
    if (!saved_ramp_.red.is_empty()) apply_gamma_ramp(saved_ramp_);
    saved_ramp_ = {};
}

// Full-screen windows leave a monitor before it goes, with the size that they have.
static void leave(monitor& gone) {
    for (const tool::handle<window>& w : std::vector(all_windows())) {
        if (w->full_screen_monitor() != &gone) continue;
        const gool::size size = w->size();
        w->set_monitor(nullptr, gool::rect::at({}, size));
        w->set_size(size);
        const gool::insets frame = w->frame_insets();
        // The position is that of the client area, so the insets put the frame's corner at 0, 0.
        w->set_position({frame.left, frame.top});
    }
}

void refresh_monitors() {
    library_state& library = library_state::instance();
    if (!library.platform) return;
    tool::array<tool::handle<monitor>> found = library.platform->find_monitors();
    if (found.is_empty()) {
        // The same virtual monitor is kept from one refresh to the next, so windows on it aren't
        // made to leave.
        const bool stands_in = library.monitors.size() == 1 && library.monitors[0]->is_virtual();
        found.push(stands_in ? library.monitors[0] : new monitor);
    }
    const tool::array<tool::handle<monitor>> before = std::exchange(library.monitors, found);
    for (const tool::handle<monitor>& m : before) {
        if (!found.contains(m)) leave(*m);
    }
}

const tool::array<tool::handle<monitor>>& get_monitors() {
    library_state& library = library_state::instance();
    if (init() && library.monitors.is_empty()) refresh_monitors();
    return library.monitors;
}

}  // namespace wing
