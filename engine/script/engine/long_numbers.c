/* Numbers as long as somebody wants. */

/* Strangers get two million bits, and no memory for more steps once their time is over: that ends the work at once. */
static int script_is_long_number(JSRuntime *rt, size_t bytes) {
    enum { SHORT = 1 << 12, LONGEST = 1 << 18 };
    return unlikely(bytes > SHORT) && script_calling_stranger(rt) &&
           (bytes > LONGEST || (rt->interrupt_handler && rt->interrupt_handler(rt, rt->interrupt_opaque)));
}

/* What a function answers, once it is known whether there was memory for it. */
static JSValue script_made_number(JSContext *ctx, JSValue number, int *status) {
    if (likely(!(*status & BF_ST_MEM_ERROR))) return number;
    *status &= ~BF_ST_MEM_ERROR;
    JS_FreeValue(ctx, number);
    return JS_ThrowOutOfMemory(ctx);
}
