// Which lines of a text lie on which page.
#include "layout/pagination.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"

namespace html {

int paginate_lines(text_flow& flow, page_break& page) {
    int count = 0;
    bool is_full = false;
    const int page_end = page.bottom + 1;
    for (placed_line& line : flow.paragraph->lines()) {
        const int top = page.content_top + int(std::lround(line.y));
        const int bottom = std::min(page.lowest, page.content_top + int(std::lround(line.y + line.height)));
        if (top >= page.lowest) break;
        // Only a line that no page has room for is cut.
        const bool is_cut = bottom - top > page_end - page.top;
        if (bottom <= page.top || (top < page.top && line.first_page && !is_cut)) continue;  // on an earlier one
        if (is_full) {
            line.first_page = line.last_page = 0;
            continue;
        }
        ++count;
        is_full = bottom > page_end && top > page.top;
        if (is_full) page.end_at(top);
        if (top >= page.top) line.first_page = is_full ? 0 : page.number;
        line.last_page = is_full ? 0 : page.number;
    }
    return count;
}

}  // namespace html
