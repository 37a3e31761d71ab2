/* Texts that grow piece by piece, as `text += more` makes them. Who copies all that is there for each piece never comes to
   an end, so long texts have room behind them, and what is added goes there. */

enum { SCRIPT_LONG_TEXT = 1 << 10 };

/* The letters to make room for. Steps of twice the size let the allocator use the same blocks again. */
static uint32_t script_text_room(uint32_t length) {
    return length < SCRIPT_LONG_TEXT || length > JS_STRING_LEN_MAX / 4 ? length : 2u << (31 - clz32(length));
}

static int script_has_room_for(JSContext *ctx, const JSString *text, size_t more) {
    return text->header.ref_count == 1 && !text->atom_type &&
           js_malloc_usable_size(ctx, text) >= sizeof *text + ((text->len + more) << text->is_wide_char) + 1;
}

/* Whether the second text can be written behind the first, which the caller gives away. */
static int script_has_room(JSContext *ctx, const JSString *text, const JSString *more) {
    return text->is_wide_char >= more->is_wide_char && script_has_room_for(ctx, text, more->len);
}

static int script_is_number(JSValueConst v) {
    const int tag = JS_VALUE_GET_NORM_TAG(v);
    return tag == JS_TAG_INT || tag == JS_TAG_FLOAT64;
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

/* What an instruction puts on the stack, if that is at hand and calls no script. `top` is the last of what those before it
   have put there. */
static int script_read_ahead(JSContext *ctx, const uint8_t *at, const JSFunctionBytecode *function, const JSValue *top,
                             JSValue *variables, JSValue *arguments, JSVarRef **outer, JSValue *value) {
    switch (*at) {
    case OP_push_minus1 ... OP_push_7: case OP_push_i8: case OP_push_i16: case OP_push_i32:
        return *value = JS_MKVAL(JS_TAG_INT, 0), TRUE; /* whichever: it is short */
    case OP_push_atom_value:
        *value = __JS_AtomIsTaggedInt(get_u32(at + 1)) ? JS_MKVAL(JS_TAG_INT, 0)
                                                       : JS_MKPTR(JS_TAG_STRING, ctx->rt->atom_array[get_u32(at + 1)]);
        return TRUE;
    case OP_push_const: return *value = function->cpool[get_u32(at + 1)], TRUE;
    case OP_push_const8: return *value = function->cpool[at[1]], TRUE;
    case OP_get_loc: case OP_get_loc_check: return *value = variables[get_u16(at + 1)], TRUE;
    case OP_get_loc8: return *value = variables[at[1]], TRUE;
    case OP_get_loc0 ... OP_get_loc3: return *value = variables[*at - OP_get_loc0], TRUE;
    case OP_get_arg: return *value = arguments[get_u16(at + 1)], TRUE;
    case OP_get_arg0 ... OP_get_arg3: return *value = arguments[*at - OP_get_arg0], TRUE;
    case OP_get_var_ref: case OP_get_var_ref_check: return *value = *outer[get_u16(at + 1)]->pvalue, TRUE;
    case OP_get_var_ref0 ... OP_get_var_ref3: return *value = *outer[*at - OP_get_var_ref0]->pvalue, TRUE;
    case OP_get_field: case OP_get_array_el: break;
    default: return FALSE;
    }
    const JSValue owner = *at == OP_get_field ? top[0] : top[-1];
    if (JS_VALUE_GET_TAG(owner) != JS_TAG_OBJECT) return FALSE;
    JSObject *object = JS_VALUE_GET_OBJ(owner);
    if (object->first_weak_ref) return FALSE; /* it may be a stored one, which is filled when somebody reads it */
    if (*at == OP_get_field) {
        JSProperty *property;
        const JSShapeProperty *kind = find_own_property(&property, object, get_u32(at + 1));
        return kind && !(kind->flags & JS_PROP_TMASK) && (*value = property->u.value, TRUE);
    }
    return object->class_id == JS_CLASS_ARRAY && object->fast_array && JS_VALUE_GET_TAG(top[0]) == JS_TAG_INT &&
           (uint32_t)JS_VALUE_GET_INT(top[0]) < object->u.array.count &&
           (*value = object->u.array.u.values[JS_VALUE_GET_INT(top[0])], TRUE);
}

/* `text + a + b` goes on before anybody gets the sum. Passes the pieces that nobody can see being added, and answers how
   long they are at most. */
static size_t script_pass_pieces(JSContext *ctx, const uint8_t **pc, const JSFunctionBytecode *function,
                                 const JSString *text, JSValue *variables, JSValue *arguments, JSVarRef **outer) {
    enum { most = 64, longest_number = 32 };
    JSValue read[4] = {JS_UNDEFINED, JS_UNDEFINED};  /* behind two that are never there */
    JSValue *top = read + 1;
    size_t length = 0;
    const uint8_t *at = *pc;
    for (int i = 0; i < most; i++) {
        if (*at == OP_add) {
            if (top != read + 2) break;
            const int is_text = JS_VALUE_GET_TAG(*top) == JS_TAG_STRING;
            const JSString *piece = is_text ? JS_VALUE_GET_STRING(*top) : NULL;
            if (is_text ? piece == text || piece->is_wide_char > text->is_wide_char : !script_is_number(*top)) break;
            length += is_text ? piece->len : longest_number;
            --top;
            *pc = ++at;
            continue;
        }
        JSValue value;
        if (!script_read_ahead(ctx, at, function, top, variables, arguments, outer, &value)) break;
        top += *at == OP_get_field ? 0 : *at == OP_get_array_el ? -1 : 1;
        if (top == read + countof(read)) break;
        *top = value;
        at += short_opcode_info(*at).size;
    }
    return length;
}

/* Called before sp[-2] + sp[-1]. A variable that gets the sum lets go of its old text, so that this can grow in place. */
static void script_text_grows(JSContext *ctx, const uint8_t *pc, const JSFunctionBytecode *function, JSValue *sp,
                              JSValue *variables, JSValue *arguments, JSVarRef **outer) {
    if (JS_VALUE_GET_TAG(sp[-2]) != JS_TAG_STRING || JS_VALUE_GET_STRING(sp[-2])->len < SCRIPT_LONG_TEXT) return;
    if (script_is_number(sp[-1])) sp[-1] = JS_ToStringFree(ctx, sp[-1]);
    if (JS_VALUE_GET_TAG(sp[-1]) != JS_TAG_STRING) return;

    JSString *text = JS_VALUE_GET_STRING(sp[-2]);
    if (text->header.ref_count == 1) return;  /* it grows already */
    const JSString *more = JS_VALUE_GET_STRING(sp[-1]);
    const size_t length = more->len + script_pass_pieces(ctx, &pc, function, text, variables, arguments, outer);
    JSValue *places[2], *place;  /* the second one has the result of a whole script */
    int count = 0;
    while (count < 2 && (place = script_next_place(ctx, &pc, count ? NULL : sp - 3, variables, arguments, outer))) {
        if (JS_VALUE_GET_TAG(*place) != JS_TAG_STRING || JS_VALUE_GET_STRING(*place) != text) break;
        *place = JS_UNDEFINED;
        --text->header.ref_count;
        places[count++] = place;
    }
    if (text->is_wide_char >= more->is_wide_char && script_has_room_for(ctx, text, length)) return;
    while (count) *places[--count] = JS_DupValue(ctx, sp[-2]);
}

/* For `text += more`, where the text is a variable. */
static JSValue script_add_to_variable(JSContext *ctx, JSValue *text, JSValue more) {
    const JSValue old = JS_DupValue(ctx, *text); /* an object's toString() may give the variable another value */
    more = JS_ToPrimitiveFree(ctx, more, HINT_NONE);
    if (!JS_IsException(more)) more = JS_ToStringFree(ctx, more);
    if (JS_IsException(more)) return JS_FreeValue(ctx, old), more;
    if (JS_VALUE_GET_TAG(*text) == JS_TAG_STRING && JS_VALUE_GET_PTR(*text) == JS_VALUE_GET_PTR(old)) {
        JSString *p = JS_VALUE_GET_STRING(old);
        --p->header.ref_count;
        if (script_has_room(ctx, p, JS_VALUE_GET_STRING(more))) *text = JS_UNDEFINED;
        else ++p->header.ref_count;
    }
    return JS_ConcatString(ctx, old, more);
}
