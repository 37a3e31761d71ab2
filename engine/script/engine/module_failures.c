/* Modules that can't be loaded take along everything that was loaded with them: those refer to each other, also back to
   the one that failed. The engine alone would free only that one, and stumble over the others later. */

/* No script loads a module while another one is being loaded (script_import_waits), so none of these is in use. Those
   that are being compiled have no function yet: translations may load others meanwhile. */
static void script_drop_failed_modules(JSContext *ctx) {
    struct list_head *at, *next;
    if (script_runtime(ctx) && script_runtime(ctx)->loading_modules) return;
    list_for_each_safe(at, next, &ctx->loaded_modules) {
        JSModuleDef *m = list_entry(at, JSModuleDef, link);
        if (m->status == JS_MODULE_STATUS_UNLINKED && !m->init_func && !JS_IsUndefined(m->func_obj))
            js_free_module_def(ctx, m);
    }
}

/* Whoever is asked for the address or the text of a module may let other scripts go on. What these import into the same
   page comes afterwards. */
static void script_loads_module(JSContext *ctx, int change) {
    struct list_head *at, *next;
    ctx->loading_modules += change;
    if (script_runtime(ctx)) script_runtime(ctx)->loading_modules += change;
    if (ctx->loading_modules) return;
    list_for_each_safe(at, next, &ctx->rt->late_imports) {
        list_del(at);
        list_add_tail(at, &ctx->rt->job_list);
    }
}

/* Also says so: nobody may use a module that is still being compiled, or that never was. */
static int script_is_unusable(JSContext *ctx, const JSModuleDef *m) {
    char name[ATOM_GET_STR_BUF_SIZE];
    if (m->init_func || JS_VALUE_GET_TAG(m->func_obj) == JS_TAG_FUNCTION_BYTECODE) return 0;
    JS_ThrowReferenceError(ctx, "the module '%s' isn't loaded", JS_AtomGetStr(ctx, name, sizeof(name), m->module_name));
    return 1;
}

/* The body of a module is a function with a promise of its own, which nobody else ever sees. */
static void script_rejection_taken(JSContext *ctx, JSValueConst promise) {
    JSRuntime *rt = ctx->rt;
    if (rt->host_promise_rejection_tracker)
        rt->host_promise_rejection_tracker(ctx, promise, JS_UNDEFINED, 1, rt->host_promise_rejection_tracker_opaque);
}

/* Answers 1 when the job does it later, and below 0 for an exception. */
static int script_import_waits(JSContext *ctx, JSValueConst *arguments) {
    const ScriptRuntime *hooks = script_runtime(ctx);
    if (ctx->loading_modules) {
        struct list_head *jobs = &ctx->rt->job_list, *job;
        if (JS_EnqueueJob(ctx, js_dynamic_import_job, 4, arguments)) return -1;
        job = jobs->prev;
        list_del(job);
        list_add_tail(job, &ctx->rt->late_imports);
        return 1;
    }
    return hooks && hooks->import_waits && hooks->import_waits(ctx, js_dynamic_import_job, arguments);
}
