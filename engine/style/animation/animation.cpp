#include "style/animation/animation.h"

#include "dom/page_changes.h"
#include "dom/replaced_parts.h"
#include "style/heirs.h"
#include "style/style_change.h"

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
    if (!has_style()) return;
    set_used_style(v, style_with_animations(v, *this, computed_style_));
    // Backgrounds fade into each other when they are painted.
    for (const animation* a = animations().get(); a; a = a->next.get()) {
        if (a->fading_background()) refresh_element(v, *this);
    }
}

void element::set_used_style(html::view& v, tool::handle<const style> s) {
    const need needed = needs_of_change(*s, *used_style_);
    if (has_any(needed, need::place)) refresh_as_painted(v, *this);
    const tool::handle<const style> before = std::exchange(used_style_, std::move(s));
    replaced_parts::keep(before);
    if (!state_.has(element_state::ready)) return;  // it gets its first style, and nothing has been made of that yet
    request_style_update(v, *this, *used_style_, *before, needed);
    if (used_style_->inherits_alike(*before) && !has_flag(box_inherited)) return;
    // At once, while it shows that the change comes from an animation.
    each_heir(*this, [&](element& e) {
        if (!e.has_style()) return;
        e.reset_style();
        e.resolve_subtree_styles(v);
    });
}

}  // namespace html
