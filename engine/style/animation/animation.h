// What changes an element's look over time: transitions, keyframes, effects, playing images, smooth scrolling.
#pragma once

#include "dom/element.h"
#include "foundation/array.h"
#include "graphics/geometry.h"

#include <functional>

namespace html {

struct background_fade;

// An element holds its animations as a chain, the newest first. The view starts, steps and stops them; times are
// milliseconds of its frame clock.
class animation : public tool::resource_x<animation> {
public:
    virtual std::string_view name() const { return "unknown"; }
    virtual fom_asset_t* as_asset() { return nullptr; }  // whom scripts get by its name
    // For the events that tell scripts of the start and the end.
    virtual int event_code() const { return 160; }
    virtual tool::string properties() const { return {}; }
    // Whether it may stop when its window is hidden.
    virtual bool is_cancellable() const { return true; }
    // Whether it writes on the element's used style.
    virtual bool changes_style() const { return false; }

    // Answers the milliseconds until the first step; 0 when there is nothing to animate.
    virtual int start(view&, element&, const style& /*now*/, const style& /*before*/) { return 0; }
    // Answers the milliseconds until the next step; 0 when it has ended.
    virtual int step(view&, element&, int64_t /*now*/) { return 0; }
    // Writes its values; where two animations write the same property, the older one has the last word.
    virtual void apply(view&, element&, style&) const {}
    // Lengths may stand for other numbers of pixels now.
    virtual void view_resized() {}

    // Each may paint in place of the element's own painting; true means that it did.
    virtual bool paint(view&, gool::graphics&, element&, gool::point) { return false; }
    virtual bool paint_content(view&, gool::graphics&, element&, gool::point) { return false; }
    // Null where the background is painted as the style says.
    virtual const background_fade* fading_background() const { return nullptr; }

    virtual void notify_finished(view&, element&);  // when it has left the element
    bool is_followed_by(const animation&) const;    // or is that one

    int64_t start_time = 0, due_time = 0;
    tool::array<std::function<void(view&, element&, animation&)>> finish_callbacks;
    tool::handle<animation> next;
};

// By the view that shows the element; defined in view/animations.cpp.
int64_t frame_time(const view&);
void start_animation(view&, element&, tool::handle<animation>, const style& now, const style& before);
void start_animation(view&, element&, tool::handle<animation>);  // with the style as it is
void stop_animation(view&, element&, animation*);                // null stops all
void measure_transition(view&, element&);                        // when the styles are committed
void go_on_with_animations(view&);                               // that have waited for another style
bool are_animations_enabled(const view&);                        // those that follow from changes of style
// The new look comes in as the effect of its style says, after the commit (view/effect_animator.cpp).
void start_effect(view&, element&, const style& now, const style& before);

// Events for scripts, and for hosts.
void tell_of_animation(view&, element&, const animation&, bool starts);

}  // namespace html
