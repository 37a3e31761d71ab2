// What the tree and its styles tell the view that shows their page, and ask it. They know no more of it.
// view/page_changes.cpp defines all of this.
#pragma once

#include "foundation/resource.h"

#include <cstdint>

namespace html {

class document;
class element;
class request;
class view;

// ---- What a change makes necessary. Nothing happens at once: the view's next update mends exactly that.

void request_restyle(view&, element&);
void request_restyle_below(view&, element&);  // of those that have lost their styles already
void request_relayout(view&, element&);
void request_full_relayout(view&, element&);
void request_text_repaint(view&, element& block);  // whose letters keep their places
void refresh_element(view&, element&);

// ---- What becomes of the tree

void mark_content_changed(view&, element&, int reason);  // an element::content_change
void title_changed(view&);
void tell_readers_of_states(view&, element&, uint64_t changed);  // of an element_state
// The focus, the mouse and popups go on without it, and without all that it holds.
void element_leaving(view&, element&);

// ---- What comes from elsewhere

// Answers whether it is complete. A synchronous one is, and its data is delivered; that of others comes with an update.
bool issue_request(view&, tool::handle<request>, bool synchronous = false);
void request_completed(view&, request&);

// ---- Pages around and within others

const element* shown_for(const view&);    // whose page it is a part of, in another view; null for a page by itself
document* page_in(const element& frame);  // null for what shows none
document* readable_page_in(const element& frame);  // null also where a script asks that may not see the page
element* frame_of(const document&);                // that shows the page, be it in a view of its own

// ---- What goes on meanwhile

// True while boxes are laid out. What their styles ask for then waits for the next round of an update.
bool& laying_out(view&);
// Layout or painting may have called whoever asks, and goes on with the boxes that there are.
bool is_in_use(view&);

}  // namespace html
