/*
 * Plays an animation separately for each element that shows it. A playback holds the element's
 * frame index, its finished rounds and a canvas on which the frames are painted one over another.
 * It is made on first use, already showing the first frame; step and set_frame then move it on
 * through advance, and drawing takes its canvas.
 */
#include "graphics/animated_image.h"

#include "graphics/drawing_interface.h"

namespace gool {

animated_image::playback& animated_image::playback_of(html::element* e) {
    for (playback& p : playbacks_) {
        if (p.element == e) return p;
    }
    playbacks_.push({e});
    if (!frames_.is_empty()) advance(playbacks_.back());
    return playbacks_.back();
}

// A frame is only a change to the canvas, so order matters: first the last frame's disposal is
// undone, then the index moves, then the canvas is saved if the new frame will have to be undone,
// and only then is it painted.
void animated_image::advance(playback& p) {
    if (p.index >= 0) {
        const animation_frame& last = frames_[p.index];
        if (last.disposal == frame_disposal::restore) p.canvas = std::exchange(p.before_frame, nullptr);
        if (last.disposal == frame_disposal::clear)
            p.canvas->fill_rect(rect::at(last.position, last.picture->get_size()), 0);
    }
    if (++p.index >= frames_.size()) p.index = 0;
    if (p.index == 0) p.canvas = new bitmap(size_, true);  // each round begins on an empty one

    const animation_frame& next = frames_[p.index];
    if (next.disposal == frame_disposal::restore) p.before_frame = new bitmap(*p.canvas);
    rect whole = rect::at({}, next.picture->get_size());
    if (next.replaces)
        p.canvas->copy_from(next.position, *next.picture, whole);
    else
        p.canvas->blend_from(next.position, *next.picture, whole);
}

// A loop count of 0 plays for ever. An element without a playback hasn't finished a round, so it
// counts as animating.
bool animated_image::is_animating(html::element* e) const {
    if (frames_.size() < 2) return false;
    if (!loop_count_) return true;
    for (const playback& p : playbacks_) {
        if (p.element == e) return p.completed_rounds < loop_count_;
    }
    return true;
}

int animated_image::step(html::element* e) {
    constexpr int longest_delay = 100'000;
    if (frames_.is_empty()) return 0;
    if (frames_.size() == 1) return playback_of(e), longest_delay;
    playback& p = playback_of(e);
    // The first step starts the time of the frame that is shown already.
    if (std::exchange(p.is_running, true)) {
        // A round is counted when the last frame's time is over. With two frames and a loop count
        // of 1, the third step returns 0 and the second frame stays.
        if (p.index == frames_.size() - 1) {
            if (loop_count_ && p.completed_rounds < loop_count_) ++p.completed_rounds;
            if (!is_animating(e)) return 0;
        }
        advance(p);
    }
    return std::min(frames_[p.index].delay, longest_delay);
}

bool animated_image::set_frame(int index, html::element* e) {
    if (frames_.is_empty()) return false;
    playback& p = playback_of(e);
    // Frames can't be jumped to, as each builds on those before. From 3 to 1 of five frames the
    // way is 4, 0, 1; the counter stops the search after one round.
    for (int i = frames_.size(); i && p.index != index; --i) advance(p);
    return true;
}

tool::handle<bitmap> animated_image::current_frame(html::element* e) { return playback_of(e).canvas; }

tool::handle<bitmap> animated_image::get_bitmap(graphics* g, gool::size) {
    return current_frame(g ? g->current_element : nullptr);
}

int64_t animated_image::memory_size() const {
    int64_t size = image::memory_size();
    for (const animation_frame& frame : frames_) size += frame.picture->memory_size();
    for (const playback& p : playbacks_) size += p.canvas ? p.canvas->memory_size() : 0;
    return size;
}

void animated_image::drop_caches() {
    // The canvases themselves must stay, since the next frame is painted over them.
    for (playback& p : playbacks_) {
        if (p.canvas) p.canvas->drop_caches();
    }
}

// Playbacks are found by the element's address, so one left behind would be taken over by a new
// element at the same address.
void animated_image::forget(html::element* e) {
    playbacks_.remove_if([e](const playback& p) { return p.element == e; });
}

}  // namespace gool
