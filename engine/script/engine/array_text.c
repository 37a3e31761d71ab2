/* The text of an array. One that is met again inside of itself adds nothing, as there would be no end to it. */

typedef struct JoinedArray {
    const void *array;
    const struct JoinedArray *around;
} JoinedArray;

static _Thread_local const JoinedArray *innermost_joined;

static JSValue script_join_array(JSContext *ctx, JSValueConst array, int argc, JSValueConst *argv, int localized) {
    if (JS_VALUE_GET_TAG(array) != JS_TAG_OBJECT) return js_array_join(ctx, array, argc, argv, localized);
    const JSObject *p = JS_VALUE_GET_OBJ(array);
    uint32_t length = 0;
    if (p->class_id == JS_CLASS_ARRAY) JS_ToUint32(ctx, &length, p->prop[0].u.value);
    if (length > JS_STRING_LEN_MAX && (!argc || JS_IsUndefined(argv[0]))) /* by its commas alone */
        return JS_ThrowInternalError(ctx, "string too long");
    const JoinedArray here = {p, innermost_joined};
    for (const JoinedArray *outer = here.around; outer; outer = outer->around) {
        if (outer->array == here.array) return JS_AtomToString(ctx, JS_ATOM_empty_string);
    }
    innermost_joined = &here;
    const JSValue text = js_array_join(ctx, array, argc, argv, localized);
    innermost_joined = here.around;
    return text;
}
