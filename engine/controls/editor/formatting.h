// What stands around the selected text of an editor, and what the commands for formats make of it.
#pragma once

#include "controls/editor/rich_text_editor.h"

#include <optional>

namespace html::behavior {

// Tags that mean the same, as "b|strong" names them. New spans get the first one.
using tag_list = tool::array<int>;
tag_list read_tags(tool::wchars names);
tag_list all_span_tags();

// The nearest element around one of the selected nodes that has one of the tags and all attributes.
element* find_span(view&, htmlarea_ctl&, tool::slice<int> tags, const attribute_bag& = {});
// Also what is typed next counts.
bool is_span_on(view&, htmlarea_ctl&, tool::slice<int> tags, const attribute_bag& = {});
// Where nothing is selected, for what is typed next.
bool toggle_span(view&, htmlarea_ctl&, tool::slice<int> tags, const attribute_bag&);
bool set_span(view&, htmlarea_ctl&, int tag, const attribute_bag&);  // in place of one with other attributes
bool remove_spans(view&, htmlarea_ctl&, tool::slice<int> tags);

bool is_in_list(view&, htmlarea_ctl&, int list_tag);
// Whether the selected blocks stand in an element of the kind; nothing when they have no container in common.
std::optional<bool> are_wrapped(view&, htmlarea_ctl&, int tag);

}  // namespace html::behavior
