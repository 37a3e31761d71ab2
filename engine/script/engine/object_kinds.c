/* What native code wants to know of objects, without running any script. */

int script_date_of(JSValueConst value, double *milliseconds) {
    /* The tag comes first, since only an object has a class to read. On 0, `milliseconds` stays as
       it was. */
    if (JS_VALUE_GET_TAG(value) != JS_TAG_OBJECT || JS_VALUE_GET_OBJ(value)->class_id != JS_CLASS_DATE) return 0;
    /* The engine may keep a whole number as an int, whose bits would be misread as a double. */
    JSValueConst time = JS_VALUE_GET_OBJ(value)->u.object_data;
    *milliseconds = JS_VALUE_GET_TAG(time) == JS_TAG_INT ? JS_VALUE_GET_INT(time) : JS_VALUE_GET_FLOAT64(time);
    return 1;
}

JSValue script_new_date(JSContext *ctx, double milliseconds) {
    JSValue date = JS_NewObjectClass(ctx, JS_CLASS_DATE);
    if (!JS_IsException(date)) JS_SetObjectData(ctx, date, JS_NewFloat64(ctx, milliseconds));
    return date;
}

int script_bytes_of(JSValueConst value, ScriptBytes *out) {
    /* Indexed by the class id less JS_CLASS_UINT8C_ARRAY, so the rows must follow the engine's
       order of classes: Int16 is 3 further on and gets {2, 1, 0}. */
    static const struct { uint8_t size, is_signed, is_floating; } kinds[] = {
        /* Uint8Clamped, Int8, Uint8, Int16, Uint16, Int32, Uint32, BigInt64, BigUint64, Float32, Float64, DataView */
        {1, 0, 0}, {1, 1, 0}, {1, 0, 0}, {2, 1, 0}, {2, 0, 0}, {4, 1, 0}, {4, 0, 0}, {8, 1, 0}, {8, 0, 0}, {4, 1, 1}, {8, 1, 1}, {1, 0, 0}};
    if (JS_VALUE_GET_TAG(value) != JS_TAG_OBJECT) return 0;
    const JSObject *p = JS_VALUE_GET_OBJ(value), *buffer = p;
    const int id = p->class_id;
    if (id < JS_CLASS_ARRAY_BUFFER || id > JS_CLASS_DATAVIEW) return 0;
    const int is_view = id >= JS_CLASS_UINT8C_ARRAY;
    if (is_view) buffer = p->u.typed_array->buffer;
    const JSArrayBuffer *bytes = buffer->u.array_buffer;
    /* A detached buffer has no bytes left to point at; `out` isn't written then. */
    if (!bytes || bytes->detached) return 0;
    *out = (ScriptBytes){bytes->data, bytes->byte_length, 1, 0, 0};
    if (!is_view) return 1;
    const JSTypedArray *view = p->u.typed_array;
    /* Everything here counts bytes, not elements. The view is cut to what its buffer holds: with
       offset 8 and length 16 over 12 bytes, start is 8, rest is 4 and the length becomes 4. */
    const size_t start = min_int(view->offset, bytes->byte_length), rest = bytes->byte_length - start;
    out->data += start;
    out->length = view->length < rest ? view->length : rest;
    out->element_size = kinds[id - JS_CLASS_UINT8C_ARRAY].size;
    out->is_signed = kinds[id - JS_CLASS_UINT8C_ARRAY].is_signed;
    out->is_floating = kinds[id - JS_CLASS_UINT8C_ARRAY].is_floating;
    return 1;
}

/* The atom still belongs to the class: no reference is added, so the caller must not free it. */
JSAtom script_class_name(JSContext *ctx, JSValueConst object) {
    return ctx->rt->class_array[JS_VALUE_GET_OBJ(object)->class_id].class_name;
}

JSValue script_module_exports(JSContext *ctx, JSValueConst module) {
    return js_get_module_ns(ctx, JS_VALUE_GET_PTR(module));
}

/* Also what `let`, `const` and `class` declare, which the global object doesn't have. */
JSValue script_find_global(JSContext *ctx, JSAtom name) { return JS_GetGlobalVar(ctx, name, 0); }

/* Each call makes a different key, even for the same description. The symbol's reference passes to
   the atom returned, which the caller has to free; JS_ATOM_NULL means failure. */
JSAtom script_new_key(JSContext *ctx, const char *description) {
    JSAtom text = JS_NewAtom(ctx, description);
    JSValue symbol = JS_NewSymbolFromAtom(ctx, text, JS_ATOM_TYPE_PRIVATE);
    JS_FreeAtom(ctx, text);
    return JS_IsException(symbol) ? JS_ATOM_NULL : js_get_atom_index(ctx->rt, JS_VALUE_GET_PTR(symbol));
}

JSValue script_new_array(JSContext *ctx, int count, JSValueConst *items) { return js_create_array(ctx, count, items); }

/* Tells whether objects outlive a last cleanup. Pending jobs are dropped without being run, so
   this belongs at the end of a runtime. Their arguments and the last exception have to go before
   the collection, or what they refer to would count as held. */
int script_is_held(JSRuntime *rt) {
    struct list_head *at, *next;
    list_for_each_safe(at, next, &rt->job_list) {
        JSJobEntry *job = list_entry(at, JSJobEntry, link);
        list_del(&job->link);
        for (int i = 0; i < job->argc; i++) JS_FreeValueRT(rt, job->argv[i]);
        JS_FreeContext(job->ctx);
        js_free_rt(rt, job);
    }
    JSValue thrown = rt->current_exception;
    /* Cleared before the value is freed, so that the runtime never points at a freed exception. */
    rt->current_exception = JS_NULL;
    JS_FreeValueRT(rt, thrown);
    JS_RunGC(rt);
    return !list_empty(&rt->gc_obj_list);
}

/* Walks the prototypes without calling anything. A proxy counts as having the name, because only
   its script could tell. */
int script_has_ordinary(JSValueConst object, JSAtom name) {
    if (JS_VALUE_GET_TAG(object) != JS_TAG_OBJECT) return 0;
    for (JSObject *p = JS_VALUE_GET_OBJ(object); p; p = p->shape->proto) {
        JSProperty *found;
        if (p->class_id == JS_CLASS_PROXY || find_own_property(&found, p, name)) return 1;
    }
    return 0;
}

/* Getters and other special properties answer undefined, just as a missing name does, since
   reading them could run code. A value that is found comes with a reference of its own, for the
   caller to free. */
JSValue script_own_value(JSContext *ctx, JSValueConst object, JSAtom name) {
    JSProperty *found;
    if (JS_VALUE_GET_TAG(object) != JS_TAG_OBJECT) return JS_UNDEFINED;
    const JSShapeProperty *shape = find_own_property(&found, JS_VALUE_GET_OBJ(object), name);
    return shape && (shape->flags & JS_PROP_TMASK) == JS_PROP_NORMAL ? JS_DupValue(ctx, found->u.value) : JS_UNDEFINED;
}

/* Unlike ===, this takes NaN as equal to itself, and 0 as different from -0. */
int script_is_same(JSContext *ctx, JSValueConst a, JSValueConst b) { return js_same_value(ctx, a, b); }

int script_has_capitals(JSRuntime *rt, JSValueConst object) {
    JSShape *shape = JS_VALUE_GET_OBJ(object)->shape;
    const JSShapeProperty *property = get_shape_prop(shape);
    for (int i = 0; i < shape->prop_count; i++) {
        const JSAtom name = property[i].atom;
        /* Deleted properties leave an empty name behind, and integer names carry their number in
           the atom itself: neither has a text in atom_array. */
        if (name == JS_ATOM_NULL || __JS_AtomIsTaggedInt(name)) continue;
        const JSString *text = rt->atom_array[name];
        for (int at = 0; at < (int)text->len; at++) {
            const int c = text->is_wide_char ? text->u.str16[at] : text->u.str8[at];
            if (c >= 'A' && c <= 'Z') return 1;
        }
    }
    return 0;
}

/* The object gets a value, by a name that a script spells out or by any other. */
static inline void script_note_name(JSObject *object, int flags) {
    /* One name that isn't spelled out is enough to clear the mark, and later ones that are don't
       bring it back. */
    if (!(flags & SCRIPT_NAME_IS_WRITTEN)) object->header.script_is_written = 0;
}
/* For those that are copied from there. */
static int script_names_of(JSValueConst object) { return script_is_written(object) ? SCRIPT_NAME_IS_WRITTEN : 0; }
int script_is_written(JSValueConst object) { return JS_VALUE_GET_OBJ(object)->header.script_is_written; }

/* Whether the name in a["b"] is spelled out, as in a.b: then what has pushed it reads the field. */
static int script_take_written_name(JSFunctionDef *fd) {
    const DynBuf *code = &fd->byte_code;
    uint8_t *last = fd->last_opcode_pos < 0 ? NULL : code->buf + fd->last_opcode_pos;
    /* The instruction must be the very last: one byte of opcode and four of atom. OP_get_field is
       laid out alike, so changing the first byte keeps the atom and its reference in place. */
    if (!last || *last != OP_push_atom_value || last + 5 != code->buf + code->size) return 0;
    *last = OP_get_field;
    return 1;
}
static void script_note_text(JSContext *ctx, JSAtom text) { ctx->rt->atom_array[text]->script_is_written = 1; }
/* The mark sits on the string itself, so another string with equal letters may lack it. */
int script_is_written_text(JSValueConst text) {
    return JS_VALUE_GET_TAG(text) == JS_TAG_STRING && JS_VALUE_GET_STRING(text)->script_is_written;
}

JSValue script_new_object(JSContext *ctx) {
    JSValue made = JS_NewObject(ctx);
    /* Without any names yet, it counts as written until script_note_name clears that. */
    if (!JS_IsException(made)) JS_VALUE_GET_OBJ(made)->header.script_is_written = 1;
    return made;
}

/* The engine may change an unshared shape in place, so the pointer alone doesn't show a new
   property; the hash and the counts help to. No reference is taken: the pointer is good for
   comparing, not for keeping. */
ScriptShape script_shape_of(JSValueConst object) {
    const JSShape *shape = JS_VALUE_GET_OBJ(object)->shape;
    return (ScriptShape){shape, shape->is_hashed ? shape->hash : 0, shape->prop_count, shape->deleted_prop_count};
}

static void script_name_made(JSRuntime *rt, const JSString *name) {
    /* At least one letter must follow "on": "onclick" is reported, "on" isn't. Width is checked
       first, as str8 holds the letters of narrow strings only. */
    if (name->is_wide_char || name->len < 3 || name->u.str8[0] != 'o' || name->u.str8[1] != 'n') return;
    ScriptRuntime *r = JS_GetRuntimeOpaque(rt);
    if (r && r->handler_named) r->handler_named(r, (const char *)name->u.str8, (int)name->len);
}
