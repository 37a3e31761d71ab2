// Markup and pictures come into an edited text.
#pragma once

#include "controls/editor/core/transaction.h"
#include "controls/selection/selection_model.h"
#include "platform/exchange/html_clipboard.h"

namespace gool {
class image;
}

namespace html::behavior {

// In the place of what is selected. Scripts never come in. False for markup without content.
bool insert_html(view&, editing_ctx&, range_action&, const bookmark_range&, tool::bytes utf8);

// What was cut last: the step that did it, and the number of the copy.
struct cut_text {
    tool::handle<range_action> step;
    int copy = 0;
};

// What was copied or dropped is cleaned first (paste_cleaning.h), and the page may take it itself ("paste-html"). What
// is put again where it was cut, nothing having changed since, comes back as it stood there: in its list, or its cells.
bool paste_html(view&, editing_ctx&, range_action&, const bookmark_range&, const clipboard::html_item&,
                const cut_text& cut_here = {});
// Unless the page takes it itself ("paste-image"), an IMG has it as its data.
bool paste_image(view&, editing_ctx&, range_action&, const bookmark_range&, gool::image&);

}  // namespace html::behavior
