#include "style/animation/image_animator.h"

#include "dom/element_extras.h"
#include "view/events/behavior.h"
#include "view/view.h"

namespace html {

namespace {

// What a style may say in place of a frame, which are counted from 1.
constexpr int plays = 0, last_frame = -1, stands_still = -2;

int frame_of(const image_layer* layer) { return layer ? layer->image_frame.or_default(plays) : plays; }

}  // namespace

int image_animator::start(view& v, element& e, const style&, const style&) {
    element_ = &e;
    image_ = tool::as<gool::animated_image>(current_image(v, e));
    if (!image_) return 0;
    e.extras().resources.push(this);
    return image_->step(&e);
}

int image_animator::step(view& v, element& e, int64_t) {
    if (!e.is_visible_up_to(v) || current_image(v, e) != image_.get()) return 0;
    int next_frame = frame_of(layer(e.used_style(v))) == plays ? image_->step(&e) : 0;
    keeps_frame_ = !next_frame;
    v.refresh_element(e);
    return next_frame;
}

void image_animator::notify_finished(view& v, element& e) {
    animation::notify_finished(v, e);
    if (keeps_frame_ || !image_) return;
    image_->forget(&e);
    e.extras().resources.remove_if([this](const auto& r) { return r == this; });
}

// The element leaves its view.
void image_animator::detach(void*) { image_->forget(element_); }

gool::image* fore_image_animator::current_image(view& v, element& e) const {
    for (ctl* b = e.behaviors(); b; b = b->next.get()) {
        if (tool::handle<gool::image> own = b->get_image(v, e)) return own.get();
    }
    const image_layer* shown = layer(e.used_style(v));
    return shown ? shown->image.image() : nullptr;
}
gool::image* back_image_animator::current_image(view& v, element& e) const {
    const image_layer* shown = layer(e.used_style(v));
    return shown ? shown->image.image() : nullptr;
}

const image_layer* fore_image_animator::layer(const style& s) const {
    return s.foreground_layers.is_empty() ? nullptr : &s.foreground_layers[0];
}
const image_layer* back_image_animator::layer(const style& s) const {
    return s.background_layers.is_empty() ? nullptr : &s.background_layers[0];
}

void play_image(view& v, element& e, const image_layer& layer, bool is_foreground) {
    auto* image = tool::as<gool::animated_image>(layer.image.image());
    if (!image) return;
    const int frame = frame_of(&layer);
    if (frame == stands_still) return;
    if (frame != plays) return void(image->set_frame(frame == last_frame ? image->frame_count() - 1 : frame - 1, &e));
    tool::type_id kind = is_foreground ? tool::type_of<fore_image_animator>() : tool::type_of<back_image_animator>();
    if (!image->is_animating(&e) || e.find_animator(kind)) return;
    if (is_foreground)
        v.start_animation(e, new fore_image_animator);
    else
        v.start_animation(e, new back_image_animator);
}

}  // namespace html
