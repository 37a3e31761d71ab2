/* Pages that nobody trusts. A trusted page may hand one of its objects to them, and each object leads to the class, the
   prototypes and the functions of the page that has made it. They don't lend that page's rights. */

void script_distrust(JSContext *ctx) {
    ctx->script_is_stranger = 1;
    /* Nobody can end a sine of a million digits: they get no precision of their choice. */
    const JSAtom precision = JS_NewAtom(ctx, "BigFloatEnv");
    JS_DeleteProperty(ctx, ctx->global_obj, precision, 0);
    JS_FreeAtom(ctx, precision);
}

/* A trusted script calls a stranger's native function by the name that the engine has given it, or reads and writes by it:
   it knows what that does. All else may have been put there, as a getter, a toString() or under another name. */
static int script_knows_what_it_calls(JSContext *ctx, const JSStackFrame *f) {
    const JSObject *p = JS_VALUE_GET_OBJ(f->cur_func);
    if (f->script_is_accessor) return 1;
    const JSAtom name = f->script_is_named && f->prev_frame ? script_called_name(ctx, f->prev_frame) : JS_ATOM_NULL;
    return f->script_is_named && (name == JS_ATOM_NULL || name == p->u.cfunc.script_name);
}

static int script_is_accessor_of(JSContext *ctx, const JSObject *p, JSAtom property) {
    char own[ATOM_GET_STR_BUF_SIZE], read[ATOM_GET_STR_BUF_SIZE];
    const size_t prefix = strlen("get "); /* or "set " */
    if (p->u.cfunc.cproto < JS_CFUNC_getter || p->u.cfunc.cproto > JS_CFUNC_setter_magic) return 0;
    return !strcmp(JS_AtomGetStr(ctx, own, sizeof own, p->u.cfunc.script_name) + prefix,
                   JS_AtomGetStr(ctx, read, sizeof read, property));
}

static JSValue script_call_accessor(JSContext *ctx, JSValue function, JSValueConst self, int count, JSValueConst *value,
                                    JSAtom property) {
    const JSObject *p = JS_VALUE_GET_OBJ(function);
    const int may_be_hung_there =
        p->class_id == JS_CLASS_C_FUNCTION && p->u.cfunc.realm->script_is_stranger && !ctx->script_is_stranger;
    const int is_own = may_be_hung_there && script_is_accessor_of(ctx, p, property) ? SCRIPT_READS_OR_WRITES : 0;
    const JSValue result = JS_CallInternal(ctx, function, self, JS_UNDEFINED, count, (JSValue *)value,
                                           JS_CALL_FLAG_COPY_ARGV | is_own);
    JS_FreeValue(ctx, function);
    return result;
}

JSContext *script_calling_stranger(JSRuntime *rt) {
    const JSStackFrame *f = rt->current_stack_frame;
    const JSObject *p = f ? JS_VALUE_GET_OBJ(f->cur_func) : NULL;
    if (!p) return NULL;
    if (js_class_has_bytecode(p->class_id)) {
        JSContext *own = p->u.func.function_bytecode->realm;
        return own->script_is_stranger ? own : NULL;
    }
    JSContext *caller = f->script_caller, *own = p->u.cfunc.realm;
    if (caller->script_is_stranger) return caller;
    return own->script_is_stranger && !script_knows_what_it_calls(caller, f) ? own : NULL;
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

/* The page in whose name a native function works when a stranger calls it; null with an exception. */
static JSContext *script_realm_for_stranger(JSContext *ctx, JSContext *own, JSValueConst self, int count,
                                            JSValueConst *arguments) {
    script_look_at_clock(ctx);
    int hidden = script_is_hidden(ctx, self);
    for (int i = 0; i < count && !hidden; i++) hidden = script_is_hidden(ctx, arguments[i]);
    if (hidden) return JS_ThrowTypeError(ctx, "the object belongs to another page"), NULL;
    return own->script_is_stranger ? own : ctx;
}

/* The classes' own hooks know what no function is called for: the behaviors of an element, and its attributes. */
static int script_ask_hook(JSContext *ctx, const JSClassExoticMethods *hooks, JSPropertyDescriptor *out,
                           JSValueConst object, JSAtom name) {
    if (unlikely(ctx->script_is_stranger) && script_is_hidden(ctx, object)) return 0;
    return hooks->get_own_property(ctx, out, object, name);
}

static int script_is_trusted_function(const JSObject *p) {
    const JSContext *realm = p->class_id == JS_CLASS_C_FUNCTION       ? p->u.cfunc.realm
                             : js_class_has_bytecode(p->class_id) ? p->u.func.function_bytecode->realm
                                                                  : NULL;
    return realm && !realm->script_is_stranger;
}

JSContext *script_maker_of(JSContext *ctx, JSValueConst object) {
    const JSObject *p = JS_VALUE_GET_TAG(object) == JS_TAG_OBJECT ? JS_VALUE_GET_OBJ(object) : NULL;
    for (; p; p = p->shape->proto) {
        const JSValue maker = script_own_value(ctx, JS_MKPTR(JS_TAG_OBJECT, (void *)p), JS_ATOM_constructor);
        JSContext *realm = JS_IsFunction(ctx, maker) ? JS_GetFunctionRealm(ctx, maker) : NULL;
        JS_FreeValue(ctx, maker);
        if (realm) return realm;
    }
    return NULL;
}

/* A prototype of a trusted page leads to its class. Those of iterators have none, but what loops call. */
static int script_is_trusted_prototype(JSObject *p) {
    static const JSAtom members[] = {JS_ATOM_constructor, JS_ATOM_next, JS_ATOM_Symbol_iterator,
                                     JS_ATOM_Symbol_asyncIterator};
    for (size_t i = 0; i < countof(members); i++) {
        JSProperty *member;
        const JSShapeProperty *found = find_own_property(&member, p, members[i]);
        const int kind = found ? found->flags & JS_PROP_TMASK : JS_PROP_GETSET;
        if (kind == JS_PROP_AUTOINIT && !js_autoinit_get_realm(member)->script_is_stranger) return 1;
        if (kind != JS_PROP_NORMAL || JS_VALUE_GET_TAG(member->u.value) != JS_TAG_OBJECT) continue;
        const JSObject *function = JS_VALUE_GET_OBJ(member->u.value);
        const int is_class = members[i] == JS_ATOM_constructor;
        if ((is_class || function->class_id == JS_CLASS_C_FUNCTION) && script_is_trusted_function(function)) return 1;
    }
    return 0;
}

/* Classes and prototypes reach everybody in their page, and so would a stranger's change of them. */
static int script_is_out_of_reach(JSContext *ctx, JSObject *p) {
    if (p->class_id == JS_CLASS_ARRAY && p->shape->prop_count == 1) return 0; /* its length: a list, and no prototype */
    return script_is_trusted_prototype(p) || script_is_trusted_function(p) ||
           script_is_hidden(ctx, JS_MKPTR(JS_TAG_OBJECT, p));
}
static int script_refuses_change(JSContext *ctx, JSObject *p) {
    if (!script_is_out_of_reach(ctx, p)) return 0;
    JS_ThrowTypeError(ctx, "the object belongs to another page");
    return 1;
}

/* A promise calls its handlers in the name of whoever settles it, but a stranger's native handlers work in his. */
static JSValue script_call_for_stranger(JSContext *ctx, JSValueConst self, int count, JSValueConst *arguments, int magic,
                                        JSValue *data) {
    return JS_Call(JS_VALUE_GET_OBJ(data[1])->u.cfunc.realm, data[0], self, count, arguments);
}
static JSValue script_made_for_stranger(JSContext *ctx, JSValueConst function) {
    JSValueConst data[] = {function, ctx->function_ctor};
    return JS_NewCFunctionData(ctx, script_call_for_stranger, 1, 0, countof(data), data);
}
static JSValue script_promise_handler(JSContext *ctx, JSValueConst handler) {
    const int is_native = JS_IsFunction(ctx, handler) && !js_class_has_bytecode(JS_VALUE_GET_OBJ(handler)->class_id);
    return ctx->script_is_stranger && is_native ? script_made_for_stranger(ctx, handler) : JS_DupValue(ctx, handler);
}

/* So do those that he binds: a trusted page may call them unawares, as getters for instance. */
static int script_bind_for_stranger(JSContext *ctx, JSBoundFunction *bound) {
    const JSObject *p = JS_VALUE_GET_OBJ(bound->func_obj);
    if (p->class_id != JS_CLASS_C_FUNCTION || (p->is_constructor && !script_is_trusted_function(p))) return 0;
    const JSValue made = script_made_for_stranger(ctx, bound->func_obj);
    if (JS_IsException(made)) return -1;
    JS_FreeValue(ctx, bound->func_obj);
    bound->func_obj = made;
    return 0;
}

/* Instead of a trusted page's constructor of functions, he finds his own: that page would compile for him. Its other
   functions do for him what he may, also where that page calls them unawares: he can put them anywhere. */
static JSValue script_value_for_stranger(JSContext *ctx, JSValueConst value) {
    if (likely(!ctx->script_is_stranger) || JS_VALUE_GET_TAG(value) != JS_TAG_OBJECT) return JS_DupValue(ctx, value);
    const JSObject *p = JS_VALUE_GET_OBJ(value);
    if (p->class_id != JS_CLASS_C_FUNCTION || !script_is_trusted_function(p)) return JS_DupValue(ctx, value);
    if (p->u.cfunc.c_function.generic_magic == js_function_constructor) return JS_DupValue(ctx, ctx->function_ctor);
    return p->is_constructor ? JS_DupValue(ctx, value) : script_made_for_stranger(ctx, value);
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
