/*
 * Answers by name which interfaces a native functor has, and refuses script objects by default.
 */
#include "foundation/native_function.h"

namespace tool {

bool script_expando_interface::get_script_object(void*, void*) { return false; }

bool native_functor_holder::query_interface(std::string_view name, void** out) {
    if (name == "native_functor_holder.tool" || name == class_name()) {
        if (out) *out = this;
        return true;
    }
    if (name != interface_name) return false;
    // The cast matters: this base has its own address within the object.
    if (out) *out = static_cast<script_expando_interface*>(this);
    return true;
}

}  // namespace tool
