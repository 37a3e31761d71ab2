// What scripts know of the picture of an IMG.
#pragma once

#include "dom/document.h"
#include "dom/element_extras.h"
#include "style/effects/image_ref.h"

namespace html {

// Belongs to the element, as soon as a script knows that.
struct script_picture final : tool::resource_x<script_picture> {
    gool::image_ref source;
    // The element has told that it is there, or never will be; once, wherever the element goes then.
    bool is_told = false;
    tool::weak_handle<document> page;  // of the script that has it loaded while nobody sees the element

    static script_picture* of(const element& e) {
        const element_extras* extras = e.extras_if_any();
        return extras ? tool::as<script_picture>(extras->drawing.get()) : nullptr;
    }
    // Whether there is something to tell.
    bool tells(const gool::image_ref& picture) {
        const bool is_news = !is_told || source != picture;
        source = picture, is_told = true;
        return is_news;
    }
};

}  // namespace html
