// Recordings: drawing that is kept as it was asked for, and drawn again at any size.
#pragma once

#include "graphics/skia/skia_drawing.h"

#include "include/core/SkPicture.h"
#include "include/core/SkPictureRecorder.h"

#include <memory>

namespace xskia {

class command_list final : public tool::resource_x<command_list, gool::image> {
public:
    explicit command_list(gool::size size) : size_(size) {}

    std::string_view class_name() const override { return "gool.command_list"; }
    gool::size get_size() const override { return size_; }
    bool has_alpha() const override { return true; }
    bool is_command_list() const override { return true; }
    void draw(gool::graphics&, const gool::rectf& to, const gool::rect& from, int opacity = 255) override;
    // Drawn anew for each size, and kept for the last one.
    tool::handle<gool::bitmap> get_bitmap(gool::graphics*, gool::size) override;
    void drop_caches() override { pixels_ = nullptr; }

    const sk_sp<SkPicture>& picture() const { return picture_; }
    void set_picture(sk_sp<SkPicture>);

private:
    gool::size size_;
    sk_sp<SkPicture> picture_;
    tool::handle<gool::bitmap> pixels_;
};

// What is drawn becomes the list's picture at the end, unless it is next to nothing and the list has one already.
class recording_graphics final : public tool::resource_x<recording_graphics, graphics> {
public:
    explicit recording_graphics(tool::handle<command_list>);
    ~recording_graphics() override;

    // The list forgets its picture at once.
    void discard_recording() { list_->set_picture(nullptr); }
    // What the list shows already is drawn into the new recording.
    void keep_recording();

private:
    recording_graphics(tool::handle<command_list>, std::unique_ptr<SkPictureRecorder>);

    tool::handle<command_list> list_;
    std::unique_ptr<SkPictureRecorder> recorder_;
};

}  // namespace xskia
