/* Modules that can't be loaded take along everything that was loaded with them: those refer to each other, also back to
   the one that failed. The engine alone would free only that one, and stumble over the others later. */

/* No script loads a module while another one is being loaded, so none of these is in use. Those that are being compiled
   have no function yet: translations may load others meanwhile. */
static void script_drop_failed_modules(JSContext *ctx) {
    struct list_head *at, *next;
    if (script_runtime(ctx) && script_runtime(ctx)->loading_modules) return;
    list_for_each_safe(at, next, &ctx->loaded_modules) {
        JSModuleDef *m = list_entry(at, JSModuleDef, link);
        if (m->status == JS_MODULE_STATUS_UNLINKED && !m->init_func && !JS_IsUndefined(m->func_obj))
            js_free_module_def(ctx, m);
    }
}

static void script_loads_module(JSContext *ctx, int change) {
    if (script_runtime(ctx)) script_runtime(ctx)->loading_modules += change;
}

/* The body of a module is a function with a promise of its own, which nobody else ever sees. */
static void script_rejection_taken(JSContext *ctx, JSValueConst promise) {
    JSRuntime *rt = ctx->rt;
    if (rt->host_promise_rejection_tracker)
        rt->host_promise_rejection_tracker(ctx, promise, JS_UNDEFINED, 1, rt->host_promise_rejection_tracker_opaque);
}

static int script_import_waits(JSContext *ctx, JSValueConst *arguments) {
    const ScriptRuntime *hooks = script_runtime(ctx);
    return hooks && hooks->import_waits && hooks->import_waits(ctx, js_dynamic_import_job, arguments);
}
