#include "controls/media/frame_exchange.h"

namespace html::behavior {

uint32_t* frame_exchange::begin(gool::size size) {
    const bool is_kept = written_.pixels && written_.pixels->ref_count() > 1;
    if (!written_.pixels || written_.size != size || is_kept)
        written_ = {new tool::memory_blob(size_t(size.width) * size_t(size.height) * 4), size};
    return written_.pixels->words().data();
}

bool frame_exchange::finish() {
    const std::lock_guard guard(lock_);
    std::swap(written_, ready_);
    return !std::exchange(is_new_, true);
}

bool frame_exchange::show(tool::handle<gool::bitmap>& picture) {
    const std::lock_guard guard(lock_);
    if (!std::exchange(is_new_, false)) return false;
    std::swap(ready_, shown_);
    if (!picture || picture->get_size() != shown_.size) picture = new gool::bitmap(shown_.size, false);
    picture->set_pixel_store(shown_.pixels);
    return true;
}

}  // namespace html::behavior
