// Box and text shadows as styles hold them: a chain, in the order written.
#pragma once

#include "style/color_value.h"
#include "style/length.h"

namespace html {

// Unchanged once a style holds it.
class shadow_def final : public tool::resource_x<shadow_def> {
public:
    enum class role { plain, none, inherit };

    explicit shadow_def(role r = role::plain) : meaning(r) {}
    std::string_view class_name() const override { return "html.shadow_def"; }

    static const tool::handle<const shadow_def>& none();
    static const tool::handle<const shadow_def>& inherit();

    bool is_none() const { return meaning == role::none; }
    bool is_inherit() const { return meaning == role::inherit; }
    bool equals(const shadow_def&) const;
    // As many shadows, inset where the others are: these can be animated.
    bool is_compatible(const shadow_def&) const;
    uint32_t hash() const;
    // Without the colours.
    static tool::value to_value(const shadow_def* chain);

    role meaning;
    bool inset = false;
    size_v x, y, blur, spread;
    color_v color;
    tool::handle<const shadow_def> next;
};

}  // namespace html
