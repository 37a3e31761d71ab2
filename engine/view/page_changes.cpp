#include "dom/page_changes.h"

#include "net/request.h"
#include "view/accessibility/notices.h"
#include "view/view.h"

namespace html {

void request_restyle(view& v, element& e) { v.request_restyle(e); }
void request_restyle_below(view& v, element& e) { v.request_restyle_below(e); }
void request_relayout(view& v, element& e) { v.request_relayout(e); }
void request_full_relayout(view& v, element& e) { v.request_full_relayout(e); }
void request_text_repaint(view& v, element& block) { v.request_text_repaint(block); }
void refresh_element(view& v, element& e) { v.refresh_element(e); }

void mark_content_changed(view& v, element& e, int reason) { v.mark_content_changed(e, reason); }
void title_changed(view& v) { v.title_changed(); }
void tell_readers_of_states(view& v, element& e, uint64_t changed) {
    if (accessibility::listener::current) accessibility::tell_of_states(v, e, changed);
}
void element_leaving(view& v, element& e) { v.element_leaving(e, false); }

bool issue_request(view& v, tool::handle<request> r, bool synchronous) {
    return v.issue_request(std::move(r), synchronous);
}
void request_completed(view& v, request& r) { v.request_completed(r); }

const element* shown_for(const view& v) { return v.shown_for(); }

bool& laying_out(view& v) { return v.laying_out(); }
bool is_in_use(view& v) { return v.laying_out() || v.current_graphics(); }

}  // namespace html
