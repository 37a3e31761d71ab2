// An element goes through the keyframes that its style names.
#pragma once

#include "dom/element.h"
#include "foundation/native_object.h"
#include "foundation/weak_handle.h"
#include "style/animation/keyframes.h"
#include "style/animation/style_animation.h"

namespace html {

// Each property has a track of its own: the keyframes that name it. Where none begins or ends it, the element's own
// style does.
class css_std_animate_animator final : public tool::resource_x<css_std_animate_animator, style_animation>,
                                       public tool::asset_of<css_std_animate_animator> {
public:
    // Of the animations that the style lists.
    explicit css_std_animate_animator(int number = 0) : number_(number) {}
    std::string_view class_name() const override { return "html.css_std_animation_animator"; }
    fom_asset_t* as_asset() override { return this; }
    const fom_passport_t* passport();

    std::string_view name() const override { return "animation"; }
    bool is_cancellable() const override { return false; }
    tool::string properties() const override { return names_of_parts(); }
    int start(view&, element&, const style& now, const style& before) override;
    int step(view&, element&, int64_t now) override;
    int event_code() const override { return is_over_ ? 0 : 160; }
    // The style says something else about how it runs.
    void restart_clock() { due_time = 0; }

private:
    // For scripts. Methods answer whether the element still shows.
    using arguments = tool::slice<tool::value>;
    template <class Work>
    bool with_element(Work&&);
    tool::value stop(arguments);
    tool::value play(arguments);
    tool::value pause(arguments) { return false; }  // pages pause an animation by its style
    tool::value commit_styles(arguments);
    tool::value get_current_time() { return double(due_time); }
    tool::value get_start_time() { return double(start_time); }

    struct track {
        int property = 0;
        tool::array<int> frames;  // numbers of keyframes; −1 is the element's own style
        int segment = -1;         // between which of them the property is on its way
    };

    const animation_style& settings(view&, element&);
    bool find_keyframes(element&, const animation_style&);
    // Where in the keyframes the element is at that time, from 0 to 1; nothing before and after.
    std::optional<double> position_at(int64_t elapsed, const animation_style&) const;
    void make_tracks(view&, element&);
    void show(view&, element&, double position);
    void enter_segment(track&, part&, int segment);
    float position_of(int frame, bool is_last) const;
    const style& style_of(int frame) const { return frame < 0 ? *own_style_ : *frame_styles_[frame]; }

    const int number_;
    tool::handle<const style> settings_, settings_of_;  // and the style that they were taken from
    tool::weak_handle<element> element_;
    tool::string name_;
    tool::handle<keyframes> keyframes_;
    tool::handle<const style> own_style_;  // for which the tracks were made
    tool::array<tool::handle<const style>> frame_styles_;
    std::vector<track> tracks_;  // side by side with parts_
    int64_t begin_ = 0, elapsed_ = 0;
    int64_t delay_ = 0, declared_delay_ = 0;
    bool is_over_ = false;  // but its last values stay
};

}  // namespace html
