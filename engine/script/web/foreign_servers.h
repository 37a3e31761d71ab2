// What scripts of strangers ask of other servers than their own: these say whom they answer, and to what.
#pragma once

#include "net/request.h"

namespace qjs {

// Tells a foreign server whose page asks. Anything that no form could send needs its consent: then the answer is the
// request to issue first.
tool::handle<html::request> consent_needed(const html::document& page, html::request&);
bool consents(const html::request& answer, const html::request& wanted);

}  // namespace qjs
