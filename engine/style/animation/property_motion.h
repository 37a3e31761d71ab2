// One property on its way from its value in one style to its value in another.
#pragma once

#include "style/effects/shadow.h"
#include "style/effects/transform.h"

namespace html {

class element_context;
class style;

class property_motion {
public:
    property_motion(int property, const style& from, const style& to);

    int property() const { return property_; }
    // Whether there is a way between the two values. Where there is none, the property changes at once.
    bool is_moving() const { return manner_ != manner::constant; }

    // Whether an end follows the content or the container, and so is only known once the element has been laid out
    // with it. The ends are 0 and 1.
    bool needs_size(int end) const;
    void set_size(int end, gool::size content_box);
    // Brings lengths of two units to pixels. To be called before the motion leaves its start.
    void resolve(view&, element&);
    void forget_pixels();  // they come to others now

    void write(element_context&, style&, float progress) const;

private:
    enum class manner { constant, at_half, at_start, number, length, color, shadow, transform, functions };
    struct end {
        tool::value value;
        size_v length;  // as the style has it
        size_v common;  // in the unit of both ends; undefined until it is resolved
        bool is_resolved = false;
        gool::color color;
        tool::handle<const shadow_def> shadows;
        tool::handle<const transforms> transform;
    };

    manner find_manner(const style& from, const style& to);
    manner read_lengths(const style& from, const style& to);
    manner read_shadows(tool::handle<const shadow_def> from, tool::handle<const shadow_def> to);
    manner read_functions(const style& from, const style& to);
    manner read_transforms(tool::handle<const transforms> from, tool::handle<const transforms> to);
    void write_length(element_context&, style&, float progress) const;
    void write_value(element_context&, style&, const tool::value&) const;

    int property_;
    manner manner_ = manner::constant;
    end ends_[2];
};

}  // namespace html
