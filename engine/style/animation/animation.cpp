#include "style/animation/animation.h"

#include "dom/element_extras.h"
#include "style/style_change.h"
#include "view/view.h"

namespace html {

void animation::notify_finished(view& v, element& e) {
    tool::handle<animation> keep(this);
    for (auto& callback : std::exchange(finish_callbacks, {})) callback(v, e, *this);
}

bool animation::is_followed_by(const animation& other) const {
    const animation* a = this;
    while (a && a != &other) a = a->next.get();
    return a;
}

tool::handle<animation> element::animations() const { return extras_ ? extras_->animations : nullptr; }

animation* element::find_animator(tool::type_id type) const {
    for (animation* a = animations().get(); a; a = a->next.get()) {
        if (a->is_type(type)) return a;
    }
    return nullptr;
}

tool::handle<const style> style_with_animations(view& v, element& e, const tool::handle<const style>& computed) {
    tool::handle<style> animated;
    for (animation* a = e.animations().get(); a; a = a->next.get()) {
        if (!a->changes_style()) continue;
        if (!animated) {
            animated = style::make_private(computed.get());
            animated->animated = true;
        }
        a->apply(v, e, *animated);
    }
    return animated ? tool::handle<const style>(animated) : computed;
}

void element::update_animated_style(html::view& v) {
    // Whoever asks for a style that was dropped gets it with what the animations have written.
    if (has_style()) set_used_style(v, style_with_animations(v, *this, computed_style_));
}

void element::set_used_style(html::view& v, tool::handle<const style> s) {
    if (used_style_->transform) v.refresh_element(*this);  // where it has been
    tool::handle<const style> before = std::exchange(used_style_, std::move(s));
    if (!state_.has(element_state::ready)) return;  // it gets its first style, and nothing has been made of that yet
    request_style_update(v, *this, *used_style_, *before, style_change_level(*used_style_, *before));
    if (used_style_->inherits_alike(*before)) return;
    // At once, while it shows that the change comes from an animation.
    for (int i = 0; i < child_list_.size(); ++i) {
        tool::handle<node> child = child_list_[i];
        element* e = child->as_element();
        if (!e || !e->has_style()) continue;
        e->reset_style(&v);
        e->resolve_subtree_styles(v);
    }
}

}  // namespace html
