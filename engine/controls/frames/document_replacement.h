// Pages come into frames, and leave them.
#pragma once

#include "dom/markup.h"
#include "net/request.h"
#include "view/view.h"

namespace html::behavior {

struct sandbox {
    bool is_on = false, runs_scripts = true;
};

// What a frame gives to every page that it shows.
struct page_settings {
    tool::dictionary<tool::ustring, tool::value> media_variables;
    bool debug_mode = false;
    bool runs_scripts = true;  // unless the page around it doesn't either
    sandbox asked_in;          // the frame may have left its sandbox meanwhile, for the next page
};

// Null while the frame shows no page.
inline document* page_of(const element& frame) { return page_in(frame); }
// Also while the page around it has no say in it, and isn't told where it lies.
document* directed_page_of(const element& frame);
// Shows the data of the request. The old page may refuse to go; who keeps it for later gets it whole.
void show_page(view&, element& frame, request&, const page_settings&);
void unload_page(view&, element& frame);
void take_out(view&, element& frame, document& page);  // as somebody keeps it
// In place of whatever the frame holds. False when somebody has loaded another one meanwhile.
bool read_page(view&, element& frame, request&, const page_settings&, bool is_next, marked_selection* = nullptr);

// Of the pages that an element has asked for, the last one is to be shown.
class awaited_page {
public:
    enum class arrival { of_others, too_late, to_be_shown };

    bool note(element& frame, request&);  // answers whether it is for the frame; refuses what that may not show
    arrival take(element& frame, request&);
    const sandbox& asked_in() const { return asked_in_; }

private:
    tool::weak_handle<request> expected_;
    sandbox asked_in_;
};

// Whether the frame may show this address: neither a page that is around it, which would frame itself without end, nor
// anything too far down, nor one more than all strangers together may have. Says so if not.
inline int most_frames_of_strangers = 500;
bool may_show(const element& frame, const tool::string& address);

}  // namespace html::behavior
