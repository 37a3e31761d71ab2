#include "dom/page_changes.h"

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
void element_leaving(view& v, element& e) { v.element_leaving(e, false); }

bool& laying_out(view& v) { return v.laying_out(); }
bool is_in_use(view& v) { return v.laying_out() || v.current_graphics(); }

}  // namespace html
