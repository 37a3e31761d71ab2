/*
 * Holds pictures as 32-bit words, alpha in the highest byte, then red, green and blue, with the
 * colors premultiplied by alpha and the rows packed without gaps. The pixel store comes into being
 * on first use and is shared between copies until one of them writes. Writers get their pointer
 * from mutable_pixels, which separates the store and, through pixels_changed, discards what was
 * derived from the old pixels. Drawing between bitmaps clips first and then works row by row.
 */
#include "graphics/bitmap.h"

#include "foundation/scope.h"
#include "graphics/image_codec.h"
#include "graphics/image_filter.h"

namespace gool {

namespace {

std::atomic<int> last_serial{0};

constexpr uint32_t opaque_black = 0xFF000000;

// As color::premultiplied, for whole pictures: red and blue go through one multiplication, and the compiler takes
// several pixels at once. n / 255 is (n + 1 + n / 256) / 256 up to 255².
uint32_t premultiplied(uint32_t pixel) {
    // Red and blue sit 16 bits apart, and 255 * 255 + 1 + 254 = 65280 still fits in 16 bits, so
    // neither spills into the other. For 0x80FF4000 alpha is 128: red becomes (32640 + 1 + 127) /
    // 256 = 128 and green (8192 + 1 + 32) / 256 = 32, which gives 0x80802000.
    uint32_t alpha = pixel >> 24;
    uint32_t red_blue = (pixel & 0xFF00FF) * alpha, green = (pixel >> 8 & 0xFF) * alpha;
    red_blue = (red_blue + 0x10001 + (red_blue >> 8 & 0xFF00FF)) >> 8 & 0xFF00FF;
    green = (green + 1 + (green >> 8)) & 0xFF00;
    return alpha << 24 | red_blue | green;
}

tool::handle<tool::memory_blob> new_pixels(size_t count, uint32_t word = 0) {
    tool::handle<tool::memory_blob> made = new tool::memory_blob(count * sizeof word);
    if (word) std::ranges::fill(made->words(), word);
    return made;
}

}  // namespace

// Counts pixels by the dimensions, whether or not a store exists or is shared. Constructors add
// and the destructor subtracts, so the pixel count of a bitmap must not change in between;
// transpose keeps it.
constinit std::atomic<int64_t> bitmap::pixels_of_all_ = 0;

// Negative dimensions become 0. Without a background no pixels are allocated until get_store is
// asked.
bitmap::bitmap(gool::size size, bool has_alpha, argb background)
    : serial(++last_serial), size_{std::max(size.width, 0), std::max(size.height, 0)}, has_alpha_(has_alpha) {
    pixels_of_all_ += int64_t(count());
    if (background != argb::none) pixels_ = new_pixels(count(), uint32_t(color(background).premultiplied().to_argb()));
}

// Copying is cheap: both share the store, and the first write through mutable_pixels separates
// them. The copy has a serial of its own.
bitmap::bitmap(const bitmap& other)
    : resource_x(other),
      serial(++last_serial),
      size_(other.size_),
      has_alpha_(other.has_alpha_),
      pixels_(other.pixels_) {
    pixels_of_all_ += int64_t(count());
}

// The data comes with red and blue the other way round and alpha not yet multiplied in. When its
// length doesn't fit the size, the bitmap stays without pixels.
bitmap::bitmap(const image_data& data) : bitmap(gool::size{data.width, data.height}, true) {
    if (set_pixels(data.pixels)) {
        swap_red_blue();
        premultiply_or_opaque();
    }
}

bitmap::~bitmap() { pixels_of_all_ -= int64_t(count()); }

// Makes the store late, even for a const bitmap: transparent with alpha, black and opaque without,
// so that the alpha byte holds 255 there too.
const tool::handle<tool::blob>& bitmap::get_store() const {
    if (!pixels_) pixels_ = new_pixels(count(), has_alpha_ ? 0 : opaque_black);
    return pixels_;
}

uint32_t* bitmap::mutable_pixels() {
    // Comes first because it drops the cached copies: one that still shares this store would
    // otherwise force a needless clone.
    pixels_changed();
    // The pointer returned is good until the store is shared or replaced again. Writing through an
    // old one after the bitmap was copied would change both.
    if (get_store()->ref_count() > 1 || !pixels_->is_writable()) pixels_ = pixels_->clone();
    return reinterpret_cast<uint32_t*>(pixels_->writable_bytes().data());
}

void bitmap::pixels_changed() {
    drop_caches();
    // The encoded file no longer shows these pixels; get_bytes makes a new one when asked.
    file_bytes.release();
    generation_.fetch_add(1, std::memory_order_relaxed);
}

// Outside the picture the answer is a default color. Inside, the multiplication by alpha is
// undone.
color bitmap::get_pixel(int x, int y) const {
    if (x < 0 || y < 0 || x >= size_.width || y >= size_.height) return {};
    return color(argb(row(y)[x])).unpremultiplied();
}

bool bitmap::set_pixels(tool::slice<tool::byte> bytes) {
    return bytes.size() == count() * sizeof(uint32_t) && set_pixel_store(new tool::memory_blob(bytes));
}

// Takes the store itself, without a copy. A shared or read-only one is fine, since mutable_pixels
// clones it before the first write. With a wrong size nothing changes.
bool bitmap::set_pixel_store(tool::handle<tool::blob> store) {
    if (store->bytes().size() != count() * sizeof(uint32_t)) return false;
    pixels_changed();
    pixels_ = std::move(store);
    return true;
}

// An area that lies wholly outside counts as uniform, with a default color, which is also what
// `out` holds after a false. Otherwise `out` gets the stored word, still premultiplied, unlike the
// result of get_pixel.
bool bitmap::is_uniform_color(const rect& area, color& out) const {
    rect r = area.intersect(rect::at({}, size_));
    out = {};
    if (r.is_empty()) return true;
    uint32_t first = row(r.top)[r.left];
    for (int y = r.top; y < r.bottom; ++y) {
        for (int x = r.left; x < r.right; ++x) {
            if (row(y)[x] != first) return false;
        }
    }
    out = color(argb(first));
    return true;
}

tool::handle<image> bitmap::create_compatible(gool::size size) { return new bitmap(size, has_alpha_); }

void bitmap::fill(color c) { std::fill_n(mutable_pixels(), count(), uint32_t(c.premultiplied().to_argb())); }

tool::slice<tool::byte> bitmap::get_bytes() {
    // After a change to a picture loaded from a file its bytes are gone, so it is encoded as PNG
    // and its format changes to match.
    if (file_bytes.is_empty() || format == file_format::none) {
        file_bytes = encode_png(*this);
        format = file_format::png;
    }
    return file_bytes;
}

bitmap::derived_copies& bitmap::copies() {
    if (!copies_) copies_ = std::make_unique<derived_copies>();
    return *copies_;
}

tool::handle<image> bitmap::filtered(tool::handle<image_filter> filter) {
    if (!filter) return this;
    auto& cache = copies().filtered;
    for (int i = 0; i < cache.size(); ++i) {
        if (cache.recent(i).filter->equals(*filter)) return cache.recent(i).result;
    }
    // The filters of the chain work one after the other on the copy. Their writes separate its
    // store and drop the caches of the copy, not those of this bitmap, so `cache` stays valid.
    tool::handle<bitmap> result = new bitmap(*this);
    for (const image_filter* f = filter.get(); f; f = f->next.get()) f->apply(*result);
    cache.push({filter, result});
    return result;
}

// Made once and kept until the pixels change; callers get the same copy again and shouldn't draw
// into it.
tool::handle<image> bitmap::mirrored() {
    if (!copies().mirrored) {
        tool::handle<bitmap> result = new bitmap(*this);
        result->mirror_rows();
        copies().mirrored = result;
    }
    return copies_->mirrored;
}

tool::handle<image> bitmap::transposed() {
    if (!copies().transposed) {
        tool::handle<bitmap> result = new bitmap(*this);
        result->transpose();
        copies().transposed = result;
    }
    return copies_->transposed;
}

void bitmap::drop_caches() {
    copies_.reset();
    backend_image.reset();
}

void bitmap::transpose() {
    tool::handle<tool::memory_blob> turned = new_pixels(count());
    for (int y = 0; y < size_.height; ++y) {
        // The pixel at (x, y) goes to (y, x). In a picture 3 wide and 2 high the one at (2, 1)
        // lands at index 1 + 2 * 2 = 5, the last of the new 2 by 3.
        uint32_t* column = turned->words().data() + y;
        for (int x = 0; x < size_.width; ++x, column += size_.height) *column = row(y)[x];
    }
    pixels_changed();
    pixels_ = turned;
    // Swapped last, as row() and the loops above need the old dimensions.
    std::swap(size_.width, size_.height);
}

void bitmap::mirror_rows() {
    uint32_t* row = mutable_pixels();
    for (int y = 0; y < size_.height; ++y, row += size_.width) std::reverse(row, row + size_.width);
}

void bitmap::flip_rows() {
    uint32_t* pixels = mutable_pixels();
    // With an odd height the middle row stays: of 5 rows, 0 changes with 4 and 1 with 3.
    for (int y = 0; y < size_.height / 2; ++y) {
        uint32_t* row = pixels + ptrdiff_t(y) * size_.width;
        std::swap_ranges(row, row + size_.width, pixels + ptrdiff_t(size_.height - 1 - y) * size_.width);
    }
}

void bitmap::swap_red_blue() {
    uint32_t* pixels = mutable_pixels();
    // 0x80112233 becomes 0x80332211; alpha and green keep their places.
    for (uint32_t* p = pixels; p != pixels + count(); ++p)
        *p = (*p & 0xFF00FF00) | (*p >> 16 & 0xFF) | (*p & 0xFF) << 16;
}

// For fresh pixels, once: a second pass would multiply by alpha again and darken them.
void bitmap::premultiply_or_opaque() {
    uint32_t* pixels = mutable_pixels();
    if (has_alpha_)
        std::transform(pixels, pixels + count(), pixels, premultiplied);
    else
        std::for_each(pixels, pixels + count(), [](uint32_t& p) { p |= opaque_black; });
}

// Clips to both bitmaps and hands each remaining row to `combine` as target, source and count.
template <class Combine>
void bitmap::combine_from(point to, const bitmap& source, rect from, Combine&& combine) {
    rect cut = from.intersect(rect::at({}, source.size_));
    // What was cut off at the left or top moves the target too. With `from` starting at x = -5 and
    // `to` at 0, the cut starts at 0 and the target at 5; `shift` is then -5 and leads from target
    // x = 5 back to source x = 0.
    to = to + cut.origin() - from.origin();
    rect area = rect::at(to, cut.size()).intersect(rect::at({}, size_));
    if (cut.is_empty() || area.is_empty()) return;
    point shift = cut.origin() - to;
    // Has to precede mutable_pixels: the extra reference makes that clone the store, so the rows
    // are read from the old pixels while the new ones are written.
    tool::handle<tool::blob> kept = source.get_store();  // a bitmap may be its own source
    const uint32_t* source_pixels = source.pixels().data();
    uint32_t* pixels = mutable_pixels();
    for (int y = area.top; y < area.bottom; ++y) {
        uint32_t* out = pixels + ptrdiff_t(y) * size_.width + area.left;
        const uint32_t* in = source_pixels + ptrdiff_t(y + shift.y) * source.size_.width + area.left + shift.x;
        combine(out, in, area.width());
    }
}

void bitmap::copy_from(point to, const bitmap& source, const rect& from) {
    combine_from(to, source, from, [](uint32_t* out, const uint32_t* in, int count) { std::copy_n(in, count, out); });
}

void bitmap::blend_from(point to, const bitmap& source, const rect& from) {
    combine_from(to, source, from, [](uint32_t* out, const uint32_t* in, int count) {
        for (int i = 0; i < count; ++i) {
            color s{argb(in[i])}, d{argb(out[i])};
            // Source over target, premultiplied: s + d * (255 - alpha) / 255. With s = 128, alpha
            // 128 and d = 200 that is 128 + 99 = 227. The limit catches sources whose color
            // exceeds their alpha.
            auto over = [rest = 255 - s.alpha()](int s, int d) { return uint8_t(std::min(s + d * rest / 255, 255)); };
            out[i] = uint32_t(color(over(s.red(), d.red()), over(s.green(), d.green()), over(s.blue(), d.blue()),
                                    over(s.alpha(), d.alpha()))
                                  .to_argb());
        }
    });
}

// The word is stored as it is, so it must be premultiplied already. An area outside the picture
// returns before mutable_pixels, and so keeps caches and sharing intact.
void bitmap::fill_rect(const rect& area, uint32_t word) {
    rect r = area.intersect(rect::at({}, size_));
    if (r.is_empty()) return;
    uint32_t* pixels = mutable_pixels();
    for (int y = r.top; y < r.bottom; ++y) std::fill_n(pixels + ptrdiff_t(y) * size_.width + r.left, r.width(), word);
}

}  // namespace gool
