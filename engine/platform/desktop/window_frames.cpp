#include "platform/desktop/window_frames.h"

#include "foundation/scope.h"
#include "platform/desktop/raster_presenter.h"

namespace xwing {

window_frames::window_frames(wing::window& w)
    : window_(w), device_(new xskia::drawing_device(*this, create_presenter(w))) {}

void window_frames::invalidate(gool::rect area) {
    if (area.is_empty()) area = gool::rect::at({}, client_size());
    stale_.add(area);
    if (!is_painting_) window_.invalidate(area);
}

bool window_frames::paint(gool::rect uncovered, const paint_function& draw) {
    if (is_painting_) return false;
    // What nobody has changed was only covered by another window.
    const bool is_uncovered = stale_.bounds().unite(uncovered) != stale_.bounds();
    if (is_uncovered && !device_->show_again(uncovered)) stale_.add(gool::rect::at({}, client_size()));
    if (stale_.is_empty()) return true;
    const tool::auto_state painting(is_painting_, true);
    const tool::handle<xskia::drawing_device> device = device_;
    const tool::handle<html::late_photos> photos = photos_;
    return device->render(std::exchange(stale_, {}), [&](gool::graphics& g) {
        const html::late_photos::scope later(*photos, g);
        draw(g);
    });
}

}  // namespace xwing
