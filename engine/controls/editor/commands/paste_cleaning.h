// What may come into an edited text with foreign markup.
#pragma once

#include "dom/element.h"

namespace html::behavior {

// Programs are trusted with what they insert; what people paste or drop may come from anywhere.
enum class markup_origin { program, outside };

// Of elements that have no place in a text, the content stays; not so of scripts. From outside come only attributes
// that say what the text means, and addresses of the web, resolved against the base.
void clean_markup(element& top, markup_origin, const tool::string& base_url);

}  // namespace html::behavior
