// The direction that a text asks for by itself.
#pragma once

namespace html {

class element;

// That of the first letter which has one, as a code of "direction", or −1. What has a direction of its own doesn't
// count.
int find_text_direction(const element&);

}  // namespace html
