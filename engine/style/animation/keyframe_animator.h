// An element goes through the keyframes that its style names.
#pragma once

#include "dom/element.h"
#include "foundation/native_object.h"
#include "foundation/weak_handle.h"
#include "style/animation/keyframes.h"
#include "style/animation/style_animation.h"

namespace html {

// The way from one keyframe to the next is a segment. A direction that alternates turns with every segment.
class css_std_animate_animator final : public tool::resource_x<css_std_animate_animator, style_animation>,
                                       public tool::asset_of<css_std_animate_animator> {
public:
    std::string_view class_name() const override { return "html.css_std_animation_animator"; }
    fom_asset_t* as_asset() override { return this; }
    const fom_passport_t* passport();

    std::string_view name() const override { return "animation"; }
    bool is_cancellable() const override { return false; }
    tool::string properties() const override { return names_of_parts(); }
    int start(view&, element&, const style& now, const style& before) override;
    int step(view&, element&, int64_t now) override;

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

    struct segment {
        int from = 0, to = 0;  // keyframes
        int64_t length = 0;
        bool is_backwards = false;
    };

    bool find_keyframes(element&, const style&);
    segment segment_at(int64_t index, const style&) const;
    // Begins the segment that holds this time; false when the last one is over.
    bool next_segment(view&, element&, int64_t now);
    void skip_rounds(int64_t now, const style&);
    void begin(const segment&, view&, element&);

    tool::weak_handle<element> element_;
    tool::string name_;
    tool::handle<keyframes> keyframes_;
    int64_t duration_ = 0;  // milliseconds, of all keyframes once
    int64_t segment_total_ = 0, segments_begun_ = 0;
    int64_t segment_start_ = 0, segment_end_ = 0;
};

}  // namespace html
