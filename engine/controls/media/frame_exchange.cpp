/*
 * Passes pictures between two threads by swapping three frames under a lock, while the player
 * fills its buffer outside it. The player calls begin(), writes the pixels, then calls finish();
 * the page calls show().
 */
#include "controls/media/frame_exchange.h"

namespace html::behavior {

uint32_t* frame_exchange::begin(gool::size size, bool has_alpha) {
    // A second reference means that somebody still uses these pixels, so they must not be
    // overwritten.
    const bool is_kept = written_.pixels && written_.pixels->ref_count() > 1;
    if (!written_.pixels || written_.size != size || is_kept)
        written_ = {new tool::memory_blob(size_t(size.width) * size_t(size.height) * 4), size};
    written_.has_alpha = has_alpha;
    return written_.pixels->words().data();
}

bool frame_exchange::finish(const gool::rect& changed) {
    const std::lock_guard guard(lock_);
    std::swap(written_, ready_);
    const gool::rect all = gool::rect::at({}, ready_.size), now = changed.is_empty() ? all : changed;
    // Areas of frames that the page has missed stay in the union until show() takes it.
    changed_ = is_new_ ? changed_.unite(now) : now;
    return !std::exchange(is_new_, true);
}

bool frame_exchange::show(tool::handle<gool::bitmap>& picture, gool::rect& changed) {
    const std::lock_guard guard(lock_);
    if (!std::exchange(is_new_, false)) return false;
    std::swap(ready_, shown_);
    if (!picture || picture->get_size() != shown_.size) picture = new gool::bitmap(shown_.size, shown_.has_alpha);
    picture->set_has_alpha(shown_.has_alpha);
    picture->set_pixel_store(shown_.pixels);
    changed = changed_;
    return true;
}

}  // namespace html::behavior
