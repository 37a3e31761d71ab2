// What an element knows of who has written it. The tree carries it along, also into copies; dom/writers.h tells what it
// means.
#pragma once

#include <cstdint>

namespace html {

// Of an attribute. Only the page's own markup names programs, or is one. What programs set leads where it says, and is
// a text like any other.
enum class writer : uint8_t { page, program, anybody };

struct authorship {
    // Pages may be apart from all others. What comes into one of them belongs there, and what others have of it, as
    // copies, does so in part.
    enum class page : uint8_t { any, partly_apart, apart } made_in : 2 = page::any;
    bool has_text_as_read : 1 = false;  // of the markup that has brought the element: nobody has changed it
    bool is_built_in : 1 = false;       // of a menu that the engine itself has for fields
    // The number of the text that has brought it, or a copy of it, which somebody has put into the page. None for 0.
    static constexpr uint32_t most_texts = (1u << 28) - 1;
    uint32_t text : 28 = 0;

    authorship of_copy() const {
        authorship copy = *this;
        if (made_in == page::apart) copy.made_in = page::partly_apart;
        copy.is_built_in = false;
        return copy;
    }
};

}  // namespace html
