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

protected:
    struct pace {
        easing timing;
        int64_t delay = 0, duration = 0;  // milliseconds
        float progress_at(int64_t elapsed) const;
    };
    struct part {
        property_motion motion;
        pace own_pace;
        float progress = 0;
    };

    // Answers whether something is still on its way.
    bool move_to(view&, element&, int64_t elapsed);
    void start_fade(const style& from, const style& to, const pace&);
    void set_fade_progress(float);
    tool::string names_of_parts() const;  // the last first

    std::vector<part> parts_;

private:
    std::optional<background_fade> fade_;
    pace fade_pace_;
};

}  // namespace html
