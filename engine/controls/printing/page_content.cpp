/*
 * Lets a page frame attach only in a view that is shown for a pager, and has that pager cut again
 * when the document completes or changes.
 */
#include "controls/printing/page_content.h"

#include "controls/printing/pager.h"

namespace html::behavior {

namespace {

pager_ctl* pager_of(view& v) {
    const element* owner = v.shown_for();
    return owner ? static_cast<pager_ctl*>(owner->find_behavior("pager")) : nullptr;
}

}  // namespace

bool page_content_box_ctl::attached(view& v, element& e) { return pager_of(v) && frame_ctl::attached(v, e); }

// What comes late, such as an image, moves what stands behind it.
bool page_content_box_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    const bool is_other =
        what.code() == behavior_code::document_complete || what.code() == behavior_code::content_change;
    // A burst of these events ends in one cut; the frame itself still gets each of them.
    if (pager_ctl* pager = is_other && !what.is_sinking() ? pager_of(v) : nullptr) pager->cut_soon();
    return frame_ctl::handle_behavior_event(v, e, what);
}

}  // namespace html::behavior
