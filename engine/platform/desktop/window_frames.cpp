#include "platform/desktop/window_frames.h"

#include "foundation/scope.h"
#include "platform/desktop/raster_presenter.h"

namespace xwing {

window_frames::window_frames(wing::window& w)
    : window_(w), device_(new xskia::drawing_device(*this, create_presenter(w))) {}

void window_frames::invalidate(gool::rect area) {
    const gool::rect all = gool::rect::at({}, client_size());
    if (area.is_empty()) area = all;
    stale_.add(area);
    if (!is_painting_ && !area.intersect(all).is_empty()) window_.request_refresh();
}

bool window_frames::paint(gool::rect uncovered, const paint_function& draw) {
    if (is_painting_) return false;
    // What nobody has changed was only covered by another window. It may lie between two changes.
    const auto holds_it = [&](const gool::rect& part) { return part.unite(uncovered) == part; };
    const bool is_drawn = uncovered.is_empty() || std::ranges::any_of(stale_, holds_it);
    if (!is_drawn && !device_->show_again(uncovered)) stale_.add(gool::rect::at({}, client_size()));
    if (stale_.is_empty()) return true;
    const tool::auto_state painting(is_painting_, true);
    const tool::handle<html::late_photos> photos = photos_;
    const auto render = [&](const gool::damage& dirty) {
        const tool::handle<xskia::drawing_device> device = device_;
        return device->render(dirty, [&](gool::graphics& g) {
            const html::late_photos::scope later(*photos, g);
            draw(g);
        });
    };
    if (render(std::exchange(stale_, {}))) return true;
    if (!device_->is_gpu()) return false;
    // The graphics card has gone, or has no room for the window: the processor goes on.
    device_ = new xskia::drawing_device(*this, std::make_unique<raster_presenter>(window_));
    gool::damage all;
    all.add(gool::rect::at({}, client_size()));
    return render(all);
}

}  // namespace xwing
