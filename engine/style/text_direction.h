// The direction that a text asks for by itself.
#pragma once

namespace html {

class element;
class view;

// That of the first letter which has one, as a code of "direction", or −1. What has a direction of its own doesn't
// count.
int find_text_direction(const element&);

// After a text in it has changed: an element with "auto" around it may have another direction now.
void follow_text_direction(view&, element&);

}  // namespace html
