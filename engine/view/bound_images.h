// Addresses that mean a picture of ours, whatever they lead to.
#pragma once

#include "dom/document.h"

namespace html {

// For all who show that address in the page, and in the texts that people edit there, and until it is unbound.
void bind_image(document&, tool::chars url, tool::handle<gool::image>);
// For a page that an editor loads: it begins with what the one around it has bound.
void take_bound_images(document& edited, const document& around);
// Whoever shows it has it loaded again. False when there was no picture.
bool unbind_image(document&, tool::chars url);

}  // namespace html
