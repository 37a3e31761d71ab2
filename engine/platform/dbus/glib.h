// GLib and GIO, loaded when the desktop is asked for something for the first time.
#pragma once

#include "foundation/shared_libraries.h"

#include <gio/gio.h>

namespace dbus {

// A table of the functions that the code calls as glib().name(...). The GIO header provides the
// types and signatures, while the functions are looked up in the library at run time. Check
// are_there() before the first call, as bus::open does.
struct glib_functions : tool::library_functions {
    glib_functions() : library_functions({"libgio-2.0.so.0"}) {}  // the others come with it
    // clang-format off
#define F FENLOW_LIBRARY_FUNCTION
    // A function must be listed here before it can be called through the table. The names come
    // from GLib, GObject and GIO alike, since libgio depends on the other two.
    F(g_bus_get) F(g_bus_get_finish) F(g_dbus_connection_call) F(g_dbus_connection_call_finish)
    F(g_dbus_connection_call_sync) F(g_dbus_connection_emit_signal) F(g_dbus_connection_get_unique_name)
    F(g_dbus_connection_register_object) F(g_dbus_method_invocation_return_value) F(g_dbus_node_info_new_for_xml)
    F(g_dbus_node_info_unref) F(g_dbus_connection_unregister_object) F(g_variant_builder_add) F(g_variant_builder_end) F(g_variant_builder_init)
    F(g_variant_new_fixed_array) F(g_variant_new_parsed)
    F(g_dbus_connection_new_for_address) F(g_dbus_connection_new_for_address_finish)
    F(g_content_type_get_icon) F(g_content_type_guess) F(g_free) F(g_themed_icon_get_names)
    F(g_dbus_connection_set_exit_on_close) F(g_dbus_connection_is_closed) F(g_dbus_connection_signal_subscribe)
    F(g_dbus_connection_signal_unsubscribe) F(g_error_free) F(g_main_context_acquire) F(g_main_context_default)
    F(g_main_context_iteration) F(g_main_context_prepare) F(g_main_context_query) F(g_main_context_release)
    F(g_main_depth) F(g_object_ref) F(g_object_unref) F(g_variant_get_child_value) F(g_variant_get_boolean)
    F(g_variant_get_double) F(g_variant_get_int32) F(g_variant_get_string) F(g_variant_get_type_string) F(g_variant_get_uint32)
    F(g_variant_get_variant) F(g_variant_n_children) F(g_variant_new) F(g_variant_ref) F(g_variant_take_ref) F(g_variant_unref)
#undef F
    // clang-format on
};

// One table for the whole process, bound on the first call and kept until exit; several threads
// may make that first call at once.
const glib_functions& glib();

}  // namespace dbus
