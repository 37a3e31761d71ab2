// "all", and "revert": values that speak of the style as a whole, or of the one that an element has without the page.
#pragma once

namespace html {

class element_context;
class style;

// All that is set becomes what it is in the other style, but for the direction, the variables and what makes a control
// of the element.
void reset_all(style&, const style& now);
void revert_property(style&, element_context&, int property);
// "initial": what would come down from the parent, where nothing is said, gets its own beginning.
void set_initial(style&, element_context&, int property);

}  // namespace html
