// The sizes that paper comes in.
#pragma once

#include "style/length.h"

#include <optional>

namespace html {

struct paper_size {
    size_v width, height;
};

// By its name ("A4", "letter"), or as two lengths ("210mm, 297mm"). None for anything else, and for paper without
// extent.
std::optional<paper_size> parse_page_size(tool::wchars);

}  // namespace html
