// Pages come into frames, and leave them.
#pragma once

#include "dom/document.h"

namespace html::behavior {

// What a frame gives to every page that it shows.
struct page_settings {
    tool::dictionary<tool::ustring, tool::value> media_variables;
    bool debug_mode = false;
};

// Null while the frame shows no page.
document* page_of(const element& frame);
// Shows the data of the request. The old page may refuse to go; who keeps it for later gets it whole.
void show_page(view&, element& frame, request&, const page_settings&);
void unload_page(view&, element& frame);

// Whether the frame may show this address: neither a page that is around it, which would frame itself without end, nor
// anything too far down. Says so if not.
bool may_show(const element& frame, const tool::string& address);

}  // namespace html::behavior
