#include "view/scrolling/hanging_content.h"

#include "layout/box_reach.h"
#include "layout/layout_record.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html {

namespace {

thread_local tool::array<tool::weak_handle<element>> noted;

// Where nothing hangs out, the content alone counts: it may be narrower the next time.
bool include(view& v, element& scrolled, bool may_be_less) {
    gool::rect& known = scrolled.layout().scroll->hanging;
    const gool::rect before = std::exchange(known, {}), boxes = layout::get_content_reach(v, scrolled);
    const gool::rect own = get_scroll_info(v, scrolled).content;
    const gool::rect least = may_be_less ? gool::rect() : before;
    if (!boxes.is_empty())
        known = {boxes.left < own.left ? boxes.left : 0, boxes.top < own.top ? boxes.top : 0,
                 boxes.right > own.right ? boxes.right : 0, boxes.bottom > own.bottom ? boxes.bottom : 0};
    known = {std::min(known.left, least.left), std::min(known.top, least.top), std::max(known.right, least.right),
             std::max(known.bottom, least.bottom)};
    return known != before;
}

}  // namespace

void note_hanging_content(element& scrolled) {
    if (noted.is_empty() || !(noted.back() == &scrolled)) noted.push(&scrolled);
}

bool include_hanging_content(view& v, bool may_be_less) {
    bool has_changed = false;
    for (const tool::weak_handle<element>& one : std::exchange(noted, {})) {
        const tool::handle<element> e = one.lock();
        if (!e || !e->has_box() || !e->layout().scroll || !e->is_connected()) continue;
        if (e->view() != &v) {
            noted.push(e.get());  // that one does it
        } else if (include(v, *e, may_be_less)) {
            v.request_relayout(*e);
            has_changed = true;
        }
    }
    return has_changed;
}

}  // namespace html
