/* Pages that nobody trusts. They work on the thread of the program around them, which has to end what takes too much. */

/* What takes long in native code asks there, too. */
int script_is_over(JSContext *stranger) {
    JSRuntime *rt = stranger->rt;
    if (!rt->interrupt_handler || !rt->interrupt_handler(rt, rt->interrupt_opaque)) return 0;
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

/* Every native function of theirs is called by it. An element that they have got to know may stand in another page by
   now. */
static JSValue script_call_for_stranger(JSContext *ctx, JSValueConst function, JSValueConst self, int count,
                                        JSValueConst *arguments, int flags) {
    script_look_at_clock(ctx);
    int hidden = script_is_hidden(ctx, self);
    for (int i = 0; i < count && !hidden; i++) hidden = script_is_hidden(ctx, arguments[i]);
    if (hidden) return JS_ThrowTypeError(ctx, "the object belongs to another page");
    return js_call_c_function(ctx, function, self, count, arguments, flags);
}

/* The classes' own hooks know what no function is called for: the behaviors of an element, and its attributes. */
static int script_ask_hook(JSContext *ctx, const JSClassExoticMethods *hooks, JSPropertyDescriptor *out,
                           JSValueConst object, JSAtom name) {
    if (unlikely(ctx->rt->script_number) && script_is_hidden(ctx, object)) return 0;
    return hooks->get_own_property(ctx, out, object, name);
}

/* ---- Memory. Beyond their limit, they get no large blocks, and end at the next step. The engine doesn't get along without
   small ones, nor the compiler without any: that asks at each token instead. */

enum { SCRIPT_LARGE = 1 << 20 }; /* bytes */

static int script_refuses(const JSMallocState *s, size_t bytes) {
    return unlikely(bytes > SCRIPT_LARGE) && s->malloc_size + bytes > s->malloc_limit &&
           !container_of(s, JSRuntime, malloc_state)->script_compiles;
}

static void *script_limited_realloc(JSMallocState *s, void *block, size_t bytes) {
    if (script_refuses(s, bytes)) return NULL;
    const size_t limit = s->malloc_limit;
    s->malloc_limit = -1;
    block = js_def_realloc(s, block, bytes);
    s->malloc_limit = limit;
    return block;
}
static void *script_limited_malloc(JSMallocState *s, size_t bytes) { return script_limited_realloc(s, NULL, bytes); }

int script_is_full(JSRuntime *rt) {
    const JSMallocState *s = &rt->malloc_state;
    if (likely(s->malloc_size <= s->malloc_limit)) return 0;
    JS_RunGC(rt);
    return s->malloc_size > s->malloc_limit;
}

/* The compiler looks for each name among all variables around it: in steps of the interpreter. */
static int script_lookup_cost(const struct JSFunctionDef *function) {
    int variables = 0;
    for (const JSFunctionDef *f = function; f; f = f->parent) variables += f->var_count + f->closure_var_count;
    return variables / 64;
}

/* The engine's regular expressions ask at each place to which they may come back, and when they have passed many letters
   in one step. */
int script_regexp_ends(void *opaque, int passed) {
    ((JSContext *)opaque)->interrupt_counter -= passed >> 10;
    return js_poll_interrupts(opaque);
}

/* Long lists of numbers are sorted within one call. Once it is over, all are equal to each other, which ends it soon. */
struct script_sort {
    int (*compare)(const void *, const void *, void *);
    JSContext *ctx;
    int is_over;
};
static int script_compare_numbers(const void *a, const void *b, void *opaque) {
    struct script_sort *s = opaque;
    s->is_over = s->is_over || js_poll_interrupts(s->ctx);
    return s->is_over ? 0 : s->compare(a, b, NULL);
}
static int script_sort_numbers(JSContext *ctx, void *list, size_t count, size_t size,
                               int (*compare)(const void *, const void *, void *)) {
    struct script_sort s = {compare, ctx, 0};
    if (ctx->rt->script_number)
        rqsort(list, count, size, script_compare_numbers, &s);
    else
        rqsort(list, count, size, compare, NULL);
    return s.is_over;
}
