// What Element.prototype has: each group of members is a table in the file of its name.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const member_rows animation_members, attribute_members, box_members, command_members, component_members,
    content_members, context_members, geometry_members, listener_members, markup_and_text_members, navigation_members,
    popup_members, query_members, scrolling_members, selection_members, state_members, style_members,
    tree_change_members;

}  // namespace qjs
