// Where an element's text begins and ends, for what is placed beside it.
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "style/computed_style.h"

namespace html {

bool find_text_line(view& v, element& e, bool first, text_line_box& out) {
    if (text_flow* flow = ensure_text(v, e)) {
        if (!flow->paragraph || flow->paragraph->lines().is_empty()) return false;
        const placed_line& line = first ? flow->paragraph->lines().front() : flow->paragraph->lines().back();
        const int top = int(std::lround(line.y)), baseline = int(std::lround(line.baseline));
        out = {top, int(std::lround(line.height)), baseline - top};
        return true;
    }
    const tool::array<tool::handle<element>>& items = e.layout().items;
    for (int i = 0; i < items.size(); ++i) {
        element& item = *items[first ? i : items.size() - 1 - i];
        if (item.is_positioned(v) || item.float_side(v) || !find_text_line(v, item, first, out)) continue;
        out.top += item.layout().y;
        return true;
    }
    return false;
}

}  // namespace html
