// Where the children of an element live for scripts, and who hears of changes.
#pragma once

#include "dom/element.h"
#include "script/script_calls.h"

namespace qjs {

// The element itself, but for a drop-down its list, and for a template its content: null until it has one.
html::element* content_element_of(html::element&);
// The same for virtual nodes; null also where the element keeps its content from them.
html::element* patched_content_of(html::element&);
// Whether a component has left the element empty, for scripts to fill it.
bool is_left_to_scripts(const html::element&);
void leave_to_scripts(html::element&, bool);
// Throws om::type_error "operation disabled" where there is none.
html::element& changeable_content_of(html::element&);

// The element around another one, for changes beside that or in its place. Throws as well.
html::element& changeable_parent_of(const html::element&);

// The same for a node that can't go there.
void check_insertion(const html::node*, const html::element& where);
// Between a trusted page and those of strangers, nodes are copied and not moved: strangers may still listen at what
// they have made, and would read what the page has shown. Throws as well.
void check_crossing(const html::node&, const html::element& where);

// Who has to hear of a change: the view that shows the place, or the one that a node comes from. Null while a script
// works on what nobody sees yet.
html::view* view_of_change(const html::element& where, const html::node* coming = nullptr);

}  // namespace qjs
