// Draws the frames of a window.
#pragma once

#include "graphics/damage.h"
#include "graphics/skia/skia_drawing.h"
#include "graphics/skia/window_context.h"

#include <functional>

namespace xskia {

// What a device asks of the view that it draws.
class device_view {
public:
    virtual gool::size client_size() const = 0;
    virtual float device_scale() const { return 1; }  // device pixels to each of the client's
    virtual gool::color background_color() const { return {255, 255, 255}; }

protected:
    ~device_view() = default;
};

// Belongs to its view and its view's thread.
class drawing_device final : public tool::resource_x<drawing_device> {
public:
    using paint_function = std::function<void(gool::graphics&)>;

    // The context is made for the kind; without one, nothing is ever drawn.
    drawing_device(device_view&, backend_kind);
    drawing_device(device_view& view, std::unique_ptr<window_context> context)
        : view_(view), context_(std::move(context)) {}

    bool is_gpu() const { return context_ && context_->is_gpu(); }
    // What the drawing goes through in fact.
    backend_kind actual_backend() const { return context_ ? context_->kind() : backend_kind::unknown; }
    window_context* context() const { return context_.get(); }

    // Paints what is dirty, in device pixels, part by part, and shows the frame. After a change of size all is dirty:
    // the drawing's clip box tells what to paint. False when nothing was drawn.
    bool render(const gool::damage& dirty, const paint_function&);
    bool render(gool::rect dirty, const paint_function& paint) {
        gool::damage all;
        all.add(dirty);
        return render(all, paint);
    }
    // The last frame, for a window that was covered. False when there is none of this size.
    bool show_again(gool::rect);

private:
    bool follow_size();
    void draw(gool::rect area, bool clear, const paint_function&);

    device_view& view_;
    std::unique_ptr<window_context> context_;
    bool has_frame_ = false;
};

}  // namespace xskia
