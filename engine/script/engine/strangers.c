/* Pages that nobody trusts. None of their objects leads to another page, nor one of theirs here. They work on the thread of
   the program around them, which has to end what takes too much. */

void script_distrust(JSContext *ctx) {
    ctx->script_is_stranger = 1;
    /* Nobody can end a sine of a million digits: they get no precision of their choice. */
    const JSAtom precision = JS_NewAtom(ctx, "BigFloatEnv");
    JS_DeleteProperty(ctx, ctx->global_obj, precision, 0);
    JS_FreeAtom(ctx, precision);
}

static JSContext *script_realm_of_function(const JSObject *p) {
    return js_class_has_bytecode(p->class_id) ? p->u.func.function_bytecode->realm
           : p->class_id == JS_CLASS_C_FUNCTION ? p->u.cfunc.realm
                                                : NULL;
}

JSContext *script_calling_stranger(JSRuntime *rt) {
    const JSStackFrame *f = rt->current_stack_frame;
    JSContext *own = f ? script_realm_of_function(JS_VALUE_GET_OBJ(f->cur_func)) : NULL;
    return own && own->script_is_stranger ? own : NULL;
}

JSContext *script_calling_page(JSRuntime *rt) {
    const JSStackFrame *f = rt->current_stack_frame;
    return f && !js_class_has_bytecode(JS_VALUE_GET_OBJ(f->cur_func)->class_id) ? f->script_caller : NULL;
}

int script_is_stranger_waiting(JSRuntime *rt) {
    for (const JSStackFrame *f = rt->current_stack_frame; f; f = f->prev_frame) {
        const JSObject *p = JS_VALUE_GET_OBJ(f->cur_func);
        if (js_class_has_bytecode(p->class_id) && p->u.func.function_bytecode->realm->script_is_stranger) return 1;
    }
    return 0;
}

/* What takes long in native code asks there, too. */
int script_is_over(JSRuntime *rt) {
    JSContext *stranger = script_calling_stranger(rt);
    if (!stranger || !rt->interrupt_handler || !rt->interrupt_handler(rt, rt->interrupt_opaque)) return 0;
    stranger->interrupt_counter = 0; /* its next step is the last one */
    return 1;
}

static int script_is_hidden(JSContext *ctx, JSValueConst value) {
    const ScriptRuntime *r = script_runtime(ctx);
    return JS_VALUE_GET_TAG(value) == JS_TAG_OBJECT && r->is_hidden && r->is_hidden(ctx, value);
}

/* Few native calls may take long. Whoever ends scripts is asked at the next step when the clock has gone on. */
static void script_look_at_clock(JSContext *ctx) {
    struct timespec now;
    clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
    if (now.tv_nsec != ctx->script_tick) ctx->interrupt_counter = 0;
    ctx->script_tick = now.tv_nsec;
}

/* An element that he has got to know may stand in another page by now. */
static int script_may_call(JSContext *ctx, JSValueConst self, int count, JSValueConst *arguments) {
    script_look_at_clock(ctx);
    int hidden = script_is_hidden(ctx, self);
    for (int i = 0; i < count && !hidden; i++) hidden = script_is_hidden(ctx, arguments[i]);
    if (hidden) JS_ThrowTypeError(ctx, "the object belongs to another page");
    return !hidden;
}

/* The classes' own hooks know what no function is called for: the behaviors of an element, and its attributes. */
static int script_ask_hook(JSContext *ctx, const JSClassExoticMethods *hooks, JSPropertyDescriptor *out,
                           JSValueConst object, JSAtom name) {
    if (unlikely(ctx->script_is_stranger) && script_is_hidden(ctx, object)) return 0;
    return hooks->get_own_property(ctx, out, object, name);
}

static int script_is_trusted_function(const JSObject *p) {
    const JSContext *realm = script_realm_of_function(p);
    return realm && !realm->script_is_stranger;
}

/* They get no more memory once the scripts of the thread have a gigabyte. */
static int script_takes_too_much(JSRuntime *rt, size_t bytes) {
    const size_t most = (size_t)1 << 30;
    if (bytes && rt->script_compiles) return 0;
    return unlikely(rt->malloc_state.malloc_size + bytes > most) && script_calling_stranger(rt);
}

/* The engine's regular expressions ask at each place to which they may come back, and when they have passed many letters
   in one step. */
int script_regexp_ends(void *opaque, int passed) {
    ((JSContext *)opaque)->interrupt_counter -= passed >> 10;
    return js_poll_interrupts(opaque);
}
