// Which lines of a text lie on which page.
#include "layout/pagination.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"

namespace html {

int paginate_lines(text_flow& flow, page_break& page) {
    int count = 0;
    bool is_full = false;
    for (placed_line& line : flow.paragraph->lines()) {
        const int top = page.content_top + int(std::lround(line.y));
        const int bottom = page.content_top + int(std::lround(line.y + line.height));
        if (bottom <= page.top && line.first_page) continue;  // on an earlier one
        if (is_full) {
            line.first_page = line.last_page = 0;
            continue;
        }
        ++count;
        // Only a line that no page has room for is cut.
        is_full = bottom - 1 > page.bottom && top > page.top;
        if (is_full) page.move(top, bottom);
        if (top >= page.top) line.first_page = is_full ? 0 : page.number;
        line.last_page = is_full ? 0 : page.number;
    }
    return count;
}

}  // namespace html
