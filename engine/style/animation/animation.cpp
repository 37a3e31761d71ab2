#include "style/animation/animation.h"

#include "dom/element_extras.h"
#include "style/style_change.h"

namespace html {

void animation::notify_finished(view& v, element& e) {
    tool::handle<animation> keep(this);
    for (auto& callback : std::exchange(finish_callbacks, {})) callback(v, e, *this);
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

}  // namespace html
