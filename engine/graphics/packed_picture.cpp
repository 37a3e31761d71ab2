/*
 * Packs rows of pixels into runs of one colour and stretches of differing pixels, and unpacks them
 * again. add_rows appends to packed_ from the top down, a reader walks the same words in order
 * with a ring of recent rows, and pixels() uses such a reader once to build a bitmap and then
 * empties the packed form. A reader points into packed_, so neither add_rows nor the first call of
 * pixels() may come while one is in use.
 */
#include "graphics/packed_picture.h"

#include "graphics/image_filter.h"

#include <algorithm>
#include <cstring>

namespace gool {

namespace {

constexpr uint32_t as_above = 0;  // in place of a row

const uint32_t* find_end_of_color(const uint32_t* at, const uint32_t* end) {
    constexpr ptrdiff_t at_once = 8;
    const uint32_t color = *at;
    for (; end - at >= at_once; at += at_once) {
        uint32_t difference = 0;
        // Gathers the differences of a whole block without branching; eight equal pixels leave 0.
        // The loop below finds the exact end.
        for (ptrdiff_t i = 0; i < at_once; ++i) difference |= at[i] ^ color;
        if (difference) break;
    }
    while (at < end && *at == color) ++at;
    return at;
}

}  // namespace

packed_picture::packed_picture(gool::size size) : size_(size) {
    packed_.reserve(size_t(size.width) * size_t(size.height) / 8);  // enough for most
}

void packed_picture::add_rows(const bitmap& rows) {
    for (int y = 0; y < rows.get_size().height; ++y) {
        const uint32_t *at = rows.row(y), *const end = at + size_.width, *different = at;
        // Only rows of this bitmap are compared, so its first row is spelt out even if it repeats
        // the last one of the call before.
        if (y && !std::memcmp(at, rows.row(y - 1), size_t(size_.width) * sizeof *at)) {
            packed_.push_back(as_above);
            continue;
        }
        auto add_different = [&](const uint32_t* to) {
            if (different == to) return;
            // A length of at least 1 and the low bit keep this from being mistaken for as_above. A
            // row of A A A B C is packed as 6, A, 5, B, C.
            packed_.push_back(uint32_t(to - different) << 1 | 1);
            packed_.insert(packed_.end(), different, to);
            for (; different < to; ++different) alpha_ &= *different;
        };
        while (end - at > 2) {
            // Two of a colour take no less room as one piece.
            if (at[0] != at[1] || at[0] != at[2]) {
                ++at;
                continue;
            }
            const uint32_t* const next = find_end_of_color(at, end);
            add_different(at);
            packed_.insert(packed_.end(), {uint32_t(next - at) << 1, *at});
            alpha_ &= *at;
            at = different = next;
        }
        add_different(end);
    }
}

bitmap* packed_picture::pixels() {
    if (!pixels_) {
        pixels_ = new bitmap(size_, true);
        reader rows(*this, 1);
        uint32_t* to = pixels_->mutable_pixels();
        for (int y = 0; y < size_.height; ++y) to = std::copy_n(rows.next_row(), size_.width, to);
        packed_ = {};
    }
    return pixels_.get();
}

tool::handle<image> packed_picture::filtered(tool::handle<image_filter> f) { return pixels()->filtered(std::move(f)); }

packed_picture::reader::reader(const packed_picture& picture, size_t kept_rows)
    : width_(size_t(picture.size_.width)), at_(picture.packed_.data()), rows_(width_ * kept_rows) {}

// There is no test for the end: a caller must stop after as many rows as the picture has.
const uint32_t* packed_picture::reader::next_row() {
    uint32_t* const row = rows_.data() + place_;
    // The row before in the ring, wrapping round: with three rows of 100, place 0 finds it at 200.
    // With a single row it is the row itself, which still holds the pixels wanted.
    const uint32_t* const above = rows_.data() + (place_ + rows_.size() - width_) % rows_.size();
    place_ = (place_ + width_) % rows_.size();
    if (*at_ == as_above) {
        ++at_;
        if (row != above) std::copy_n(above, width_, row);
        return row;
    }
    for (uint32_t *to = row, *const end = row + width_; to < end;) {
        const uint32_t piece = *at_++, length = piece >> 1;
        if (piece & 1)
            to = std::copy_n(std::exchange(at_, at_ + length), length, to);
        else
            to = std::fill_n(to, length, *at_++);
    }
    return row;
}

}  // namespace gool
