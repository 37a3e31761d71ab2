/*
 * Lets an animated picture run for one element, or sets it to the frame that the style names.
 * play_image() starts an animator when the picture is ready to move; start() and step() then pass
 * on the picture's own delay to its next frame. The animator is also among the element's
 * resources, so that the picture can forget the element when that leaves the view.
 */
#include "style/animation/image_animator.h"

#include "dom/behavior_questions.h"
#include "dom/element_extras.h"
#include "dom/page_changes.h"
#include "layout/layout_flow.h"

namespace html {

namespace {

// What a style may say in place of a frame, which are counted from 1.
constexpr int plays = 0, last_frame = -1, stands_still = -2;

const image_layer* find_layer(const style& s, bool is_foreground) {
    const image_layers& layers = is_foreground ? s.foreground_layers : s.background_layers;
    return layers.is_empty() ? nullptr : &layers[0];
}

int find_frame(const style& s, bool is_foreground) {
    const image_layer* layer = find_layer(s, is_foreground);
    return layer ? layer->image_frame.or_default(plays) : plays;
}

// A foreground picture is sought in the element's behaviors, then in its content, and last in the
// style; a background comes from the style alone.
gool::image* find_image(view& v, element& e, bool is_foreground) {
    if (const tool::handle<gool::image> own = is_foreground ? ask_for_image(v, e) : nullptr) return own.get();
    if (gool::image* content = is_foreground ? e.flow().get_picture(e) : nullptr) return content;
    const image_layer* layer = find_layer(e.used_style(v), is_foreground);
    return layer ? layer->image.image() : nullptr;
}

}  // namespace

int image_animator::start(view& v, element& e, const style&, const style&) {
    element_ = &e;
    image_ = tool::as<gool::animated_image>(find_image(v, e, is_foreground_));
    if (!image_) return 0;
    e.extras().resources.push(this);
    return image_->step(&e);
}

int image_animator::step(view& v, element& e, int64_t) {
    // Ends without touching keeps_frame_, which is still false then, so notify_finished() makes
    // the picture forget this element.
    if (!e.is_visible_up_to(v) || find_image(v, e, is_foreground_) != image_.get()) return 0;
    int next_frame = find_frame(e.used_style(v), is_foreground_) == plays ? image_->step(&e) : 0;
    // Set when the last round is over or the style now asks for a certain frame: what the picture
    // holds for the element has to outlive the animator.
    keeps_frame_ = !next_frame;
    refresh_element(v, e);
    return next_frame;
}

void image_animator::notify_finished(view& v, element& e) {
    animation::notify_finished(v, e);
    // With a kept frame it also stays among the resources, and detach() does the forgetting later.
    if (keeps_frame_ || !image_) return;
    image_->forget(&e);
    e.extras().resources.remove_if([this](const auto& r) { return r == this; });
}

// The element leaves its view.
void image_animator::detach(void*) { image_->forget(element_); }

void play_image(view& v, element& e, gool::image& shown, bool is_foreground) {
    auto* image = tool::as<gool::animated_image>(&shown);
    if (!image) return;
    const int frame = find_frame(e.used_style(v), is_foreground);
    if (frame == stands_still) return;
    // Frame 3 of the style is index 2 of the picture.
    if (frame != plays) return void(image->set_frame(frame == last_frame ? image->frame_count() - 1 : frame - 1, &e));
    tool::type_id kind = is_foreground ? tool::type_of<fore_image_animator>() : tool::type_of<back_image_animator>();
    if (!image->is_animating(&e) || e.find_animator(kind)) return;
    if (is_foreground)
        start_animation(v, e, new fore_image_animator);
    else
        start_animation(v, e, new back_image_animator);
}

}  // namespace html
