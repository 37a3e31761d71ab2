/*
 * Keeps a photo as the bytes of its file and makes pixels of them when it is drawn or changed.
 * draw() chooses a reduction, a power of two, and either decodes at once or hands the work to the
 * loader that a scope has set for this thread and frame. Pixels that come from the file are listed
 * in painted, which lets go of those painted longest ago once there are too many bytes. Pixels
 * that may have been changed leave that list, since the file can't bring them back.
 */
#include "graphics/photo.h"

#include "foundation/patience.h"
#include "graphics/drawing_interface.h"
#include "graphics/image_filter.h"
#include "graphics/images/image_readers.h"
#include "graphics/packed_picture.h"

#include <mutex>

namespace gool {

// Those that have pixels, by the time they were painted. A page may end on another thread than it was shown by, but
// only the photos of a thread make room for each other: others may be in use.
struct painted_photos {
    static constexpr int64_t most_bytes = 128 << 20;

    std::mutex lock;
    photo *latest = nullptr, *earliest = nullptr;
    int64_t bytes = 0;

    void add(photo& p) {
        const std::lock_guard locked(lock);
        p.thread_ = std::this_thread::get_id();
        p.earlier_ = latest;
        (latest ? latest->later_ : earliest) = &p;
        latest = &p;
        bytes += p.pixel_bytes_ = p.pixels_->memory_size();
        // The photo just added ends the search, so it keeps its pixels even if it exceeds the
        // limit alone. Those of other threads are passed over, so bytes can stay above the limit.
        drop_earliest(most_bytes, &p);
    }
    // Before there are more: two large ones needn't be there at once.
    void make_room(int64_t more) {
        const std::lock_guard locked(lock);
        drop_earliest(most_bytes - more, nullptr);
    }
    void remove(photo& p) {
        const std::lock_guard locked(lock);
        // pixel_bytes_ tells whether a photo is listed, so removing one twice does nothing.
        if (p.pixel_bytes_) unlink(p);
    }

private:
    void drop_earliest(int64_t most, const photo* but) {
        for (photo* old = earliest; old != but && bytes > most;) {
            photo* const next = old->later_;
            if (old->thread_ == std::this_thread::get_id()) {
                unlink(*old);
                old->pixels_ = nullptr;
            }
            old = next;
        }
    }
    // At an end of the list, latest or earliest takes the place of the missing neighbour. The
    // caller has to hold the lock.
    void unlink(photo& p) {
        (p.later_ ? p.later_->earlier_ : latest) = p.earlier_;
        (p.earlier_ ? p.earlier_->later_ : earliest) = p.later_;
        p.later_ = p.earlier_ = nullptr;
        bytes -= std::exchange(p.pixel_bytes_, 0);
    }
};

namespace {

constinit painted_photos painted;

constinit thread_local photo_loader* loader = nullptr;
constinit thread_local const graphics* loaded_frame = nullptr;

// As reducing a picture while it is drawn would do it.
tool::handle<bitmap> halved(const bitmap& whole) {
    const gool::size from = whole.get_size();
    // Rounded up, so that an odd last row or column is kept: 5 by 3 become 3 by 2, and edge pixels
    // are counted twice.
    const gool::size size{(from.width + 1) / 2, (from.height + 1) / 2};
    const tool::handle<bitmap> half = make_bitmap(size.width, size.height, whole.has_alpha());
    uint32_t* out = half->mutable_pixels();
    for (int y = 0; y < size.height; ++y) {
        const uint32_t *above = whole.row(2 * y), *below = whole.row(std::min(2 * y + 1, from.height - 1));
        for (int x = 0; x < size.width; ++x) {
            const int left = 2 * x, right = std::min(left + 1, from.width - 1);
            // Two channels at a time, each with room for the sum of four.
            uint32_t odd = 0, even = 0;
            for (uint32_t pixel : {above[left], above[right], below[left], below[right]}) {
                // Four times 255 is 1020, which needs 10 of the 16 bits a channel has here. The
                // average rounds down: 255, 255, 0 and 0 give 127.
                odd += pixel >> 8 & 0xFF00FF;
                even += pixel & 0xFF00FF;
            }
            *out++ = (odd >> 2 & 0xFF00FF) << 8 | (even >> 2 & 0xFF00FF);
        }
    }
    return half;
}

// How much smaller a picture may be without showing it.
int find_reduction(const graphics& g, const rectf& to, const rect& from) {
    constexpr int smooth = 2;
    // What is recorded or printed may be shown at any size.
    if (g.image_rendering() != smooth || !g.is_bitmap_graphics()) return 1;
    auto length = [&, start = g.world_to_screen({to.left, to.top})](pointf end) {
        const pointf there = g.world_to_screen(end);
        return std::hypot(there.x - start.x, there.y - start.y);
    };
    const float across = length({to.right, to.top}), down = length({to.left, to.bottom});
    const float spare =
        std::min(float(from.width()) / std::max(across, 1.0f), float(from.height()) / std::max(down, 1.0f));
    // 4000 by 3000 pixels shown at 900 by 600 have 4.4 to spare across and 5 down; the lesser
    // counts, and the reduction becomes 4.
    int reduction = 1;
    while (float(2 * reduction) <= spare) reduction *= 2;
    return reduction;
}

}  // namespace

photo_loader* photo_loader::find(const graphics& g) { return loaded_frame == &g ? loader : nullptr; }

// The former loader and frame come back at the end, so scopes of a thread can nest.
photo_loader::scope::scope(photo_loader& l, const graphics& frame)
    : loader_before_(std::exchange(loader, &l)), frame_before_(std::exchange(loaded_frame, &frame)) {}
photo_loader::scope::~scope() { loader = loader_before_, loaded_frame = frame_before_; }

bitmap* changeable_pixels(image& i) {
    if (auto* packed = tool::as<packed_picture>(&i)) return packed->pixels();
    auto* p = tool::as<photo>(&i);
    return p ? p->changeable_pixels() : tool::as<bitmap>(&i);
}

// Null for what is no still picture or has at most 16384 pixels. The file is then left with the
// caller, as it is moved only after these tests.
tool::handle<photo> photo::read(tool::array<tool::byte>&& file, const tool::string& url) {
    constexpr int64_t few_pixels = 128 * 128;
    const std::optional<still_picture> about = find_still_picture(file);
    if (!about || int64_t(about->size.width) * about->size.height <= few_pixels) return nullptr;
    const int orientation = read_exif_orientation(file);
    gool::size size = about->size;
    if (orientation >= 5) std::swap(size.width, size.height);
    tool::handle<photo> made = new photo(size, about->has_alpha);
    made->file_bytes = std::move(file);
    made->format = about->format;
    made->url = url;
    return made;
}

photo::~photo() { painted.remove(*this); }

tool::handle<bitmap> photo::decode(int reduction) const {
    // It counts as loaded: where its file is damaged, people see what there is.
    const tool::handle<image> read = read_picture(file_bytes, reduction, true);
    tool::handle<bitmap> pixels = tool::as<bitmap>(read.get());
    // The reader may give more pixels than asked for; the rest is halved here. Rounding up agrees
    // with halved(): at a reduction of 4, a width of 1001 becomes 501, then 251.
    auto reduced = [&](int side) { return (side + reduction - 1) / reduction; };
    while (pixels && pixels->get_size().width > reduced(size_.width)) pixels = halved(*pixels);
    return pixels;
}

void photo::set_pixels(tool::handle<bitmap> pixels, int reduction) {
    // Neither changed pixels nor those at least as fine are replaced; a lower reduction is finer.
    if (is_changed_ || (pixels_ && reduction_ <= reduction)) return;
    give_back();
    is_damaged_ = !pixels;
    pixels_ = std::move(pixels);
    reduction_ = reduction;
    if (pixels_) painted.add(*this);
}

void photo::decode_now(int reduction) {
    // 8000 by 6000 at a reduction of 2 are 12 million pixels, so room for 48 million bytes is made
    // beforehand.
    const int64_t pixels = int64_t(size_.width) * size_.height / (reduction * reduction);
    painted.make_room(pixels * int64_t(sizeof(uint32_t)));
    set_pixels(decode(reduction), reduction);
}

void photo::give_back() {
    painted.remove(*this);
    pixels_ = nullptr;
}

// Whoever has only some time and memory to show it gets at most 125 million pixels.
bool photo::takes_too_long(int reduction, bool is_on_other_thread) const {
    constexpr int64_t pixels_in_ms = 25'000, most_ms = 5000;
    // Only JPEG counts as quicker to read when reduced: 48 million pixels at a reduction of 4 are
    // taken for 480 ms, in other formats for 1920.
    const int64_t read = int64_t(size_.width) * size_.height / (format == file_format::jpeg ? reduction : 1);
    const int64_t ms = read / pixels_in_ms;
    return tool::patience::is_over_by_now(is_on_other_thread && ms <= most_ms ? 0 : int(ms));
}

tool::handle<bitmap> photo::whole() {
    // If that takes too long, what is returned can be coarser, or null.
    if (!is_damaged_ && (!pixels_ || reduction_ > 1) && !takes_too_long(1)) decode_now(1);
    return pixels_;
}

bitmap* photo::changeable_pixels() {
    whole();
    // Out of the list, they can't be dropped to make room, which would lose the changes.
    painted.remove(*this);
    is_changed_ = bool(pixels_);
    return pixels_.get();
}

void photo::draw(graphics& g, const rectf& to, const rect& from, int opacity) {
    if (to.is_empty() || from.is_empty()) return;
    int reduction = find_reduction(g, to, from);
    // Edges of 8, 12, 40 and 36 can all be divided by 4 but not by 8, so a reduction of 8 falls to
    // 4. The whole picture needs no such test.
    const bool is_whole = from == rect::at({}, size_);
    // A part has to begin and end with a pixel.
    while (!is_whole && (from.left | from.top | from.right | from.bottom) & (reduction - 1)) reduction /= 2;
    photo_loader* const later = g.current_element ? photo_loader::find(g) : nullptr;
    if (!is_damaged_ && (!pixels_ || reduction_ > reduction) && !takes_too_long(reduction, later)) {
        if (later)
            later->load(*this, reduction, *g.current_element);
        else
            decode_now(reduction);
    }
    if (!pixels_) return;
    if (!is_changed_) {
        // Moves it to the latest end, and assigns it to the thread that draws now.
        painted.remove(*this);
        painted.add(*this);
    }
    // Divided by the reduction of the pixels at hand, which can differ from the one just asked
    // for.
    const rect part = is_whole ? rect::at({}, pixels_->get_size())
                               : rect{from.left / reduction_, from.top / reduction_, from.right / reduction_,
                                      from.bottom / reduction_};
    g.blit_image(*pixels_, to, part, opacity);
}

tool::slice<tool::byte> photo::get_bytes() { return is_changed_ ? pixels_->get_bytes() : image::get_bytes(); }

void photo::fill(color c) {
    if (bitmap* pixels = changeable_pixels()) pixels->fill(c);
}
tool::handle<image> photo::filtered(tool::handle<image_filter> filter) {
    const tool::handle<bitmap> pixels = whole();
    return pixels ? pixels->filtered(std::move(filter)) : this;
}
tool::handle<image> photo::mirrored() {
    const tool::handle<bitmap> pixels = whole();
    return pixels ? pixels->mirrored() : this;
}
tool::handle<image> photo::transposed() {
    const tool::handle<bitmap> pixels = whole();
    return pixels ? pixels->transposed() : this;
}

}  // namespace gool
