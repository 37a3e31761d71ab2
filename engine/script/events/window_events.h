// What pages hear by their window: addEventListener() without an object before it, and onload. Its events are those of
// the document.
#pragma once

#include "script/script_value.h"

namespace html {
class document;
}

namespace qjs {

void declare_window_events(JSContext*);
// <body onload="…">, once the page's scripts have run.
void listen_for_body(html::document&);

}  // namespace qjs
