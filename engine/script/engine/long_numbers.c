/* Numbers as long as somebody wants. */

/* Strangers get two million bits, and no memory for more steps once their time is over: that ends the work at once. */
static int script_is_long_number(JSRuntime *rt, size_t bytes) {
    enum { SHORT = 1 << 12, LONGEST = 1 << 18 };
    return unlikely(bytes > SHORT) && rt->script_number &&
           (bytes > LONGEST || (rt->interrupt_handler && rt->interrupt_handler(rt, rt->interrupt_opaque)));
}

/* What a function answers, once it is known whether there was memory for it. */
static JSValue script_made_number(JSContext *ctx, JSValue number, int *status) {
    if (likely(!(*status & BF_ST_MEM_ERROR))) return number;
    *status &= ~BF_ST_MEM_ERROR;
    JS_FreeValue(ctx, number);
    return JS_ThrowOutOfMemory(ctx);
}

/* The first and the last of a number's digits are never zero, and a whole number has none behind its point. */
static void script_correct_number(bf_t *number, int tag) {
    if (number->expn == BF_EXP_ZERO || number->expn == BF_EXP_INF || number->expn == BF_EXP_NAN) return;
    if (tag == BC_TAG_BIG_DECIMAL) bfdec_normalize_and_round((bfdec_t *)number, BF_PREC_INF, BF_RNDZ);
    else bf_normalize_and_round(number, BF_PREC_INF, BF_RNDZ);
    if (tag == BC_TAG_BIG_INT) bf_rint(number, BF_RNDZ);
}
