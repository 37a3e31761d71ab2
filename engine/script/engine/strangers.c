/* Pages that nobody trusts. They work on the thread of the program around them, which has to end what takes too much. */

/* What takes long in native code asks there, too. */
int script_is_over(JSContext *stranger) {
    JSRuntime *rt = stranger->rt;
    if (!rt->interrupt_handler || !rt->interrupt_handler(rt, rt->interrupt_opaque)) return 0;
    stranger->interrupt_counter = 0; /* its next step is the last one */
    return 1;
}

/* Every native function of theirs is called by it. Few of them may take long: whoever ends scripts is asked at the next step
   when the clock has gone on. */
static JSValue script_call_for_stranger(JSContext *ctx, JSValueConst function, JSValueConst self, int count,
                                        JSValueConst *arguments, int flags) {
    struct timespec now;
    clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
    if (now.tv_nsec != ctx->script_tick) ctx->interrupt_counter = 0;
    ctx->script_tick = now.tv_nsec;
    return js_call_c_function(ctx, function, self, count, arguments, flags);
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
