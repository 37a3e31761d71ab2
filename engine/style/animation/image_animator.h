// Plays the picture in an element's background, or in its foreground, at the pace of its frames.
#pragma once

#include "graphics/animated_image.h"
#include "style/animation/animation.h"

namespace html {

// The picture keeps what each element shows of it. When the last round is over, its last frame stays.
class image_animator : public tool::resource_x<image_animator, animation> {
public:
    std::string_view class_name() const override { return "html.image_animator"; }
    std::string_view name() const override { return "imageAnimation"; }
    bool is_cancellable() const override { return false; }

    int start(view&, element&, const style& now, const style& before) override;
    int step(view&, element&, int64_t now) override;
    void notify_finished(view&, element&) override;
    void detach(void* view) override;

protected:
    explicit image_animator(bool is_foreground) : is_foreground_(is_foreground) {}

private:
    const bool is_foreground_;
    tool::handle<gool::animated_image> image_;
    element* element_ = nullptr;  // for the picture, which only compares it
    bool keeps_frame_ = false;
};

class fore_image_animator final : public tool::resource_x<fore_image_animator, image_animator> {
public:
    fore_image_animator() : resource_x(true) {}
    std::string_view class_name() const override { return "html.fore_image_animator"; }
};

class back_image_animator final : public tool::resource_x<back_image_animator, image_animator> {
public:
    back_image_animator() : resource_x(false) {}
    std::string_view class_name() const override { return "html.back_image_animator"; }
};

// To be called before an element's picture is painted: brings it to the frame that the style asks for, or lets it play.
void play_image(view&, element&, gool::image&, bool is_foreground);

}  // namespace html
