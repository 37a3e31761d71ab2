// What Element.prototype has: each group of members is a table in the file of its name.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const member_rows attribute_members, command_members, content_members, context_members, listener_members,
    markup_and_text_members, navigation_members, query_members, state_members, style_members, tree_change_members;

}  // namespace qjs
