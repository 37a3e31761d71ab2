// Large still pictures that are kept as their files. Their pixels are made when somebody paints them, near the size
// that is shown, and given back when many others have been painted since.
#pragma once

#include "graphics/bitmap.h"

#include <thread>

namespace gool {

class photo;

// For frames that don't wait for photos: they leave out what has no pixels yet, and are painted again when it does.
class photo_loader {
public:
    virtual void load(photo&, int reduction, html::element& shown_by) = 0;

    // Who brings them to the frame that this thread is painting; null where all must be there at once.
    static photo_loader* find(const graphics&);

    // While it lives, it is the one for that frame.
    class scope {
    public:
        scope(photo_loader&, const graphics& frame);
        ~scope();

    private:
        photo_loader* const loader_before_;
        const graphics* const frame_before_;
    };

protected:
    ~photo_loader() = default;
};

// For whoever changes an image. Null for one without pixels.
bitmap* changeable_pixels(image&);

class photo final : public tool::resource_x<photo, image> {
public:
    // Takes the file. Null for everything else, which is decoded at once, and left to the caller.
    static tool::handle<photo> read(tool::array<tool::byte>&& file, const tool::string& url);
    ~photo() override;

    gool::size get_size() const override { return size_; }
    bool has_alpha() const override { return has_alpha_; }
    bool is_bitmap() const override { return true; }
    int generation() const override { return is_changed_ ? pixels_->generation() : 0; }
    // All of them: who asks for pixels may look at each.
    tool::handle<bitmap> get_bitmap(graphics*, gool::size) override { return whole(); }
    tool::handle<image> get_drawable(graphics*, gool::size) override { return this; }
    tool::handle<image> create_compatible(gool::size size) override { return new bitmap(size, has_alpha_); }
    bitmap* changeable_pixels();
    void draw(graphics&, const rectf& to, const rect& from, int opacity = 255) override;
    void fill(color) override;
    tool::slice<tool::byte> get_bytes() override;
    tool::handle<image> filtered(tool::handle<image_filter>) override;
    tool::handle<image> mirrored() override;
    tool::handle<image> transposed() override;
    int64_t memory_size() const override { return image::memory_size() + pixel_bytes_; }

    // Each side divided by a power of two. On any thread; null for a damaged file.
    tool::handle<bitmap> decode(int reduction) const;
    void set_pixels(tool::handle<bitmap>, int reduction);

private:
    photo(gool::size size, bool has_alpha) : size_(size), has_alpha_(has_alpha) {}

    bool takes_too_long(int reduction, bool is_on_other_thread = false) const;
    tool::handle<bitmap> whole();
    void decode_now(int reduction);
    void give_back();

    const gool::size size_;
    const bool has_alpha_;
    bool is_damaged_ = false;
    bool is_changed_ = false;  // somebody took the pixels to change them, so they stay
    tool::handle<bitmap> pixels_;
    int reduction_ = 0;  // that of the pixels

    friend struct painted_photos;
    photo *later_ = nullptr, *earlier_ = nullptr;
    int64_t pixel_bytes_ = 0;  // 0 when it isn't among them
    std::thread::id thread_;
};

}  // namespace gool
