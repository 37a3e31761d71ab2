// ATK and its bridge to assistive programs, loaded when one of them runs.
#pragma once

#include "foundation/shared_libraries.h"

#include <atk-bridge.h>
#include <atk/atk.h>

#undef g_object_ref  // a macro of this name

namespace atk {

struct library : tool::library_functions {
    library() : library_functions({"libatk-bridge-2.0.so.0"}) {}  // the others come with it
    // clang-format off
#define F FENLOW_LIBRARY_FUNCTION
    F(atk_bridge_adaptor_init) F(atk_get_root) F(atk_object_get_type) F(atk_util_get_type) F(atk_component_get_type)
    F(atk_action_get_type) F(atk_text_get_type) F(atk_editable_text_get_type) F(atk_value_get_type)
    F(atk_window_get_type) F(atk_hypertext_get_type) F(atk_hyperlink_get_type) F(atk_table_get_type)
    F(atk_table_cell_get_type) F(atk_selection_get_type) F(atk_relation_set_new)
    F(atk_relation_set_add_relation_by_type)
    F(atk_state_set_new) F(atk_state_set_add_state) F(atk_object_notify_state_change)
    F(atk_object_get_n_accessible_children)
    F(atk_range_new) F(g_type_register_static) F(g_type_add_interface_static) F(g_type_class_ref)
    F(g_type_class_peek_parent) F(g_object_new) F(g_object_ref) F(g_object_unref) F(g_object_notify)
    F(g_signal_emit_by_name) F(g_strdup) F(g_malloc0) F(g_slist_append) F(g_ptr_array_new_with_free_func) F(g_ptr_array_add) F(g_main_context_default) F(g_main_context_iteration)
#undef F
    // clang-format on
};

const library& functions();

}  // namespace atk
