/* Texts that grow piece by piece, as `text += more` makes them. Who copies all that is there for each piece never comes to
   an end, so long texts have room behind them, and what is added goes there. */

enum { SCRIPT_LONG_TEXT = 1 << 10 };

/* The letters to make room for. Steps of twice the size let the allocator use the same blocks again. */
static uint32_t script_text_room(uint32_t length) {
    return length < SCRIPT_LONG_TEXT || length > JS_STRING_LEN_MAX / 4 ? length : 2u << (31 - clz32(length));
}

/* Whether the second text can be written behind the first, which the caller gives away. */
static int script_has_room(JSContext *ctx, const JSString *text, const JSString *more) {
    return text->header.ref_count == 1 && !text->atom_type && text->is_wide_char >= more->is_wide_char &&
           js_malloc_usable_size(ctx, text) >= sizeof *text + ((text->len + more->len) << text->is_wide_char) + 1;
}

/* What the next instruction writes to, if it does nothing else. The owner is that of a field, where there may be one. */
static JSValue *script_next_place(JSContext *ctx, const uint8_t **pc, const JSValue *owner, JSValue *variables,
                                  JSValue *arguments, JSVarRef **outer) {
    const uint8_t *at = *pc + (**pc == OP_dup);
    *pc = at + short_opcode_info(*at).size;
    JSObject *object;
    switch (*at) {
    case OP_put_loc: case OP_set_loc: case OP_put_loc_check: return &variables[get_u16(at + 1)];
    case OP_put_loc8: case OP_set_loc8: return &variables[at[1]];
    case OP_put_loc0 ... OP_put_loc3: return &variables[*at - OP_put_loc0];
    case OP_set_loc0 ... OP_set_loc3: return &variables[*at - OP_set_loc0];
    case OP_put_arg: return &arguments[get_u16(at + 1)];
    case OP_put_arg0 ... OP_put_arg3: return &arguments[*at - OP_put_arg0];
    case OP_put_var_ref: case OP_put_var_ref_check: return outer[get_u16(at + 1)]->pvalue;
    case OP_put_var_ref0 ... OP_put_var_ref3: return outer[*at - OP_put_var_ref0]->pvalue;
    case OP_put_var: object = JS_VALUE_GET_OBJ(ctx->global_var_obj); break;
    case OP_put_field:
        if (!owner || JS_VALUE_GET_TAG(*owner) != JS_TAG_OBJECT) return NULL;
        object = JS_VALUE_GET_OBJ(*owner);
        if (object->first_weak_ref) return NULL;  /* it may be a stored one, which can refuse the change */
        break;
    default: return NULL;
    }
    JSProperty *property;
    const JSAtom name = get_u32(at + 1);
    const JSShapeProperty *kind = find_own_property(&property, object, name);
    if (!kind && *at == OP_put_var) kind = find_own_property(&property, JS_VALUE_GET_OBJ(ctx->global_obj), name);
    return kind && (kind->flags & (JS_PROP_TMASK | JS_PROP_WRITABLE)) == JS_PROP_WRITABLE ? &property->u.value : NULL;
}

/* Called before sp[-2] + sp[-1]. A variable that gets the sum lets go of its old text, so that this can grow in place. */
static void script_text_grows(JSContext *ctx, const uint8_t *pc, JSValue *sp, JSValue *variables, JSValue *arguments,
                              JSVarRef **outer) {
    if (JS_VALUE_GET_TAG(sp[-2]) != JS_TAG_STRING || JS_VALUE_GET_STRING(sp[-2])->len < SCRIPT_LONG_TEXT) return;
    if (JS_VALUE_GET_TAG(sp[-1]) == JS_TAG_INT) sp[-1] = JS_ToStringFree(ctx, sp[-1]);
    if (JS_VALUE_GET_TAG(sp[-1]) != JS_TAG_STRING) return;

    JSString *text = JS_VALUE_GET_STRING(sp[-2]);
    JSValue *places[2], *place;  /* the second one has the result of a whole script */
    int count = 0;
    while (count < 2 && (place = script_next_place(ctx, &pc, count ? NULL : sp - 3, variables, arguments, outer))) {
        if (JS_VALUE_GET_TAG(*place) != JS_TAG_STRING || JS_VALUE_GET_STRING(*place) != text) break;
        *place = JS_UNDEFINED;
        --text->header.ref_count;
        places[count++] = place;
    }
    if (script_has_room(ctx, text, JS_VALUE_GET_STRING(sp[-1]))) return;
    while (count) *places[--count] = JS_DupValue(ctx, sp[-2]);
}

/* For `text += more`, where the text is a variable and more is at hand. */
static JSValue script_add_to_variable(JSContext *ctx, JSValue *text, JSValue more) {
    more = JS_ToStringFree(ctx, more);
    if (JS_IsException(more)) return more;
    const JSValue old = *text;
    if (script_has_room(ctx, JS_VALUE_GET_STRING(old), JS_VALUE_GET_STRING(more))) *text = JS_UNDEFINED;
    else JS_DupValue(ctx, old);
    return JS_ConcatString(ctx, old, more);
}
