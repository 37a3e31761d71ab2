/* A page that nobody trusts has a runtime of its own, and a thread's other pages share one. Values know theirs by its
   number: native code lets go of them wherever it is. */

int script_runtime_of(JSValueConst v) {
    void *p = JS_VALUE_GET_PTR(v);
    switch (JS_VALUE_GET_TAG(v)) {
        /* Garbage that is being freed has no shape any more, and goes with the rest of it. */
        case JS_TAG_OBJECT: return ((JSObject *)p)->shape ? ((JSObject *)p)->shape->header.dummy2 : -1;
        case JS_TAG_STRING:
        case JS_TAG_SYMBOL: return ((JSString *)p)->script_number;
        case JS_TAG_FUNCTION_BYTECODE: return ((JSGCObjectHeader *)p)->dummy2;
        case JS_TAG_MODULE: return ((JSModuleDef *)p)->script_number;
        default: return container_of(((JSBigFloat *)p)->num.ctx, JSRuntime, bf_ctx)->script_number;
    }
}

/* Whether that is where the value belongs. */
int script_may_have(const JSRuntime *rt, JSValueConst v) {
    const int own = JS_VALUE_HAS_REF_COUNT(v) ? script_runtime_of(v) : -1;
    return own < 0 || own == rt->script_number;
}
static int script_is_of(const JSRuntime *rt, JSGCObjectHeader *p) {
    return p->gc_obj_type != JS_GC_OBJ_TYPE_JS_OBJECT || script_may_have(rt, JS_MKPTR(JS_TAG_OBJECT, p));
}

JSRuntime *script_new_runtime(int number, size_t most_memory) {
    static const JSMallocFunctions limited = {script_limited_malloc, js_def_free, script_limited_realloc,
                                              js_def_malloc_usable_size};
    JSRuntime *rt = number ? JS_NewRuntime2(&limited, NULL) : JS_NewRuntime();
    if (!rt || !number) return rt;
    rt->malloc_state.malloc_limit = most_memory;
    rt->class_array[JS_CLASS_C_FUNCTION].call = script_call_for_stranger;
    rt->script_number = number;
    for (int i = 0; i < rt->atom_size; i++) {
        if (!atom_is_free(rt->atom_array[i])) rt->atom_array[i]->script_number = number;
    }
    return rt;
}

size_t script_memory_of(const JSRuntime *rt) { return rt->malloc_state.malloc_size; }

const void *script_runs_at(JSRuntime *rt) {
    const JSStackFrame *f = rt->current_stack_frame;
    if (!f) return NULL;
    const JSFunctionBytecode *b = JS_GetFunctionBytecode(f->cur_func);
    return b && b->func_kind != JS_FUNC_NORMAL ? f->script_place : f;
}

JSContext *script_any_context(JSRuntime *rt) {
    return list_empty(&rt->context_list) ? NULL : list_entry(rt->context_list.next, JSContext, link);
}
