// The states that an animation of style goes through, as @keyframes names them.
#pragma once

#include "style/declared_properties.h"

namespace html {

class keyframes final : public tool::resource_x<keyframes> {
public:
    struct frame {
        float position = 0;  // from 0 to 1
        tool::handle<const style_prop_list> declarations;
    };
    tool::string name;
    int within = 0;             // the text in which they count alone (dom/writers.h)
    tool::array<frame> frames;  // by position; those of one position in the order written
};

}  // namespace html
