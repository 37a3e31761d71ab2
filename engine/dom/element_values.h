// What elements are worth to whoever chooses them, as their attributes say.
#pragma once

#include "dom/element.h"

namespace html {

// As an "as" attribute wants it: "string", "integer", "float", "numeric", or "auto" for whatever the text says. Text
// that can't be read so stays text.
tool::value typed_value(const attribute_item&, const tool::ustring& as);

// An OPTION, or what its page calls one; a style may say so, too.
bool is_option(const element&);

}  // namespace html
