/* The hooks of a class may run scripts, and these may take away the object that is asked, and what it inherits from. Whoever
   then looks on in its prototype holds that. */

/* Frees the object. Null when it has none. */
static JSValue script_next_prototype(JSContext *ctx, JSValue object) {
    JSObject *next = JS_VALUE_GET_OBJ(object)->shape->proto;
    const JSValue held = next ? JS_DupValue(ctx, JS_MKPTR(JS_TAG_OBJECT, next)) : JS_NULL;
    JS_FreeValue(ctx, object);
    return held;
}

/* The object, which is freed, doesn't have the property itself. */
static JSValue script_get_inherited(JSContext *ctx, JSValue object, JSAtom name, JSValueConst self, int must_be_there) {
    const JSValue next = script_next_prototype(ctx, object);
    if (JS_IsNull(next)) return must_be_there ? JS_ThrowReferenceErrorNotDefined(ctx, name) : JS_UNDEFINED;
    const JSValue found = js_check_stack_overflow(ctx->rt, 0)
                              ? JS_ThrowStackOverflow(ctx)
                              : JS_GetPropertyInternal(ctx, next, name, self, must_be_there);
    JS_FreeValue(ctx, next);
    return found;
}

/* Frees both objects. */
static int script_set_inherited(JSContext *ctx, JSValue next, JSAtom name, JSValue value, JSValueConst self, int flags) {
    int done = -1;
    if (!js_check_stack_overflow(ctx->rt, 0)) {
        done = JS_SetPropertyInternal(ctx, next, name, value, self, flags);
    } else {
        JS_FreeValue(ctx, value);
        JS_ThrowStackOverflow(ctx);
    }
    JS_FreeValue(ctx, next);
    return done;
}

static int script_has_by_hooks(JSContext *ctx, const JSClassExoticMethods *hooks, JSObject *p, JSAtom name) {
    const JSValue object = JS_DupValue(ctx, JS_MKPTR(JS_TAG_OBJECT, p));
    int found = hooks->has_property ? hooks->has_property(ctx, object, name) : SCRIPT_ORDINARY;
    const int is_answer = found != SCRIPT_ORDINARY;
    if (!is_answer) found = JS_GetOwnPropertyInternal(ctx, NULL, p, name);
    if (is_answer || found) return JS_FreeValue(ctx, object), found;
    const JSValue next = script_next_prototype(ctx, object);
    if (js_check_stack_overflow(ctx->rt, 0)) JS_ThrowStackOverflow(ctx), found = -1;
    else found = JS_HasProperty(ctx, next, name);
    JS_FreeValue(ctx, next);
    return found;
}
