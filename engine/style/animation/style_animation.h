// What transitions and keyframe animations share: properties on their way, each at its own pace.
#pragma once

#include "style/animation/animation.h"
#include "style/animation/background_fade.h"
#include "style/animation/property_motion.h"

#include <optional>
#include <vector>

namespace html {

class style_animation : public tool::resource_x<style_animation, animation> {
public:
    bool changes_style() const override { return true; }
    void apply(view&, element&, style&) const override;
    void view_resized() override;
    const background_fade* fading_background() const override { return fade_ ? &*fade_ : nullptr; }

    // Nobody knows how high "auto" is before the element has been laid out with it. The view has all those that begin
    // together shown as they start, then as they end, and they wait for it.
    bool waits_for_sizes() const { return waits_for_sizes_; }
    void show_end(view&, element&, int end);
    void take_sizes(const element&, int end);
    void end_measuring(view&, element&);

protected:
    struct pace {
        easing timing;
        int64_t delay = 0, duration = 0;  // milliseconds
        float progress_at(int64_t elapsed) const;
    };
    struct part {
        property_motion motion;
        pace own_pace;
        float progress = 0, progress_before = 0;  // it was measured
    };

    // Answers whether something is still on its way.
    bool move_to(view&, element&, int64_t elapsed);
    void start_fade(const style& from, const style& to, const pace&);
    void set_fade_progress(float);
    tool::string names_of_parts() const;  // the last first
    bool ask_for_sizes(view&, element&);  // false where none is missing

    std::vector<part> parts_;

private:
    std::optional<background_fade> fade_;
    pace fade_pace_;
    bool waits_for_sizes_ = false;
};

}  // namespace html
