/* () => x = true: what a function gives that only assigns something isn't meant for its caller. */

static int script_ends_by_assigning(JSFunctionDef *fd) {
    switch (get_prev_opcode(fd)) {
        case OP_scope_put_var:
        case OP_put_field:
        case OP_scope_put_private_field:
        case OP_put_array_el:
        case OP_put_ref_value:
        case OP_put_super_value: return 1;
        default: return 0;
    }
}

int script_only_assigns(JSValueConst function) {
    const JSFunctionBytecode *b = JS_GetFunctionBytecode(function);
    return b && b->script_assigns;
}
