// Pictures that move: frames drawn one over the other, at a pace of their own for each element that shows them.
#pragma once

#include "graphics/bitmap.h"

namespace gool {

// What becomes of a frame's area when its time is over.
enum class frame_disposal { keep, clear, restore };

struct animation_frame {
    tool::handle<bitmap> picture;
    point position;
    int delay = 0;  // milliseconds
    frame_disposal disposal = frame_disposal::keep;
    bool replaces = false;  // what lies under it; else it is blended over that
};

class animated_image final : public tool::resource_x<animated_image, image> {
public:
    explicit animated_image(gool::size canvas, int loop_count = 0) : size_(canvas), loop_count_(loop_count) {}

    void add_frame(animation_frame frame) { frames_.push(std::move(frame)); }
    void set_loop_count(int count) { loop_count_ = count; }  // 0: forever
    int frame_count() const { return frames_.size(); }
    tool::handle<bitmap> first_frame_bitmap() const { return frames_.is_empty() ? nullptr : frames_[0].picture; }

    gool::size get_size() const override { return size_; }
    bool has_alpha() const override { return true; }
    // False once all rounds are over. The last frame stays, and so does the element's playback.
    bool is_animating(html::element*) const override;
    bool set_frame(int index, html::element*) override;
    // What the element that is being drawn shows now.
    tool::handle<bitmap> get_bitmap(graphics*, gool::size) override;
    tool::handle<image> get_drawable(graphics*, gool::size) override { return this; }
    void drop_caches() override;
    int64_t memory_size() const override;

    // Shows the next frame; answers how long it stays in milliseconds, at most 100 seconds, and 0 when it stays for
    // good.
    int step(html::element*);
    // The element's canvas as it is; the first frame for an element that hasn't shown any.
    tool::handle<bitmap> current_frame(html::element*);
    int current_frame_index(html::element* e) { return playback_of(e).index; }
    void forget(html::element*);

private:
    struct playback {
        html::element* element;  // only compared
        int index = -1;
        bool is_running = false;
        int completed_rounds = 0;
        tool::handle<bitmap> canvas;
        tool::handle<bitmap> before_frame;  // for one that is to be restored
    };

    playback& playback_of(html::element*);
    void advance(playback&);

    gool::size size_;
    int loop_count_;
    tool::array<animation_frame> frames_;
    tool::array<playback> playbacks_;
};

}  // namespace gool
