// What Element.prototype has, in groups: `git grep 'box_members ='` finds the file of one.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const member_rows animation_members, attribute_members, box_members, command_members, component_members,
    content_members, context_members, geometry_members, listener_members, markup_and_text_members, navigation_members,
    popup_members, query_members, scrolling_members, selection_members, state_members, style_members,
    tree_change_members;

}  // namespace qjs
