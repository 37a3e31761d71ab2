// What the pages of strangers ask of other servers than their own, by whatever way. Anything that no link or form could
// send needs that server's consent.
#pragma once

#include "net/request.h"

namespace html {

// Tells servers whose page asks, and keeps from others what only the engine says. The request knows who asks.
void introduce_stranger(request&);
bool needs_consent(const request&);
// What to ask the server before the request is issued; null where it needs no consent.
tool::handle<request> question_of_consent(request&);
// Notes it in the request.
bool consents(const request& answer, request& wanted);

}  // namespace html
