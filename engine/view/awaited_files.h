// A script that saves or prints what was loaded just before gets it whole. It waits here, and what has nothing to do
// with it waits, too: a timer may load another page into the same frame.
#pragma once

#include "foundation/resource.h"
#include "foundation/text.h"

namespace html {

class document;
class request;
class view;

constexpr int longest_wait_ms = 60'000;  // then all of these give up

// Until the request is answered, and its answer delivered.
bool await(view&, tool::handle<request>);
// Until the page in a frame has run its scripts.
bool await(view&, document&);
// For views that nobody sees: until all is there that their pages show. Only their own scripts run meanwhile, and no
// timers. Answers the address of what is missing; empty when nothing is. Pages of strangers do without what takes
// longer than they may (view/strangers_work).
tool::string await_all(view&, int most_ms = longest_wait_ms);
// Whether somebody waits so for the view, or for one whose frames show it.
bool is_awaited(const view&);
// Whether answers are still to come, or to be delivered.
bool awaits_answers(const view&);
// Another view of this thread has asked for the font, which this one needs as well.
void await_font(view&, request&);

// A moment in which nothing goes on but connections, and the calls of other threads.
void serve_connections(view&, int most_ms);

}  // namespace html
