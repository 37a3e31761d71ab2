/* export const {a, b: [c]} = …: each name of the pattern is exported. */

/* As js_define_var, for the names in patterns. Functions within a pattern have names of their own. */
static int script_define_var(JSParseState *s, JSAtom name, int tok) {
    if (js_define_var(s, name, tok)) return -1;
    if (s->exporting != s->cur_func) return 0;
    return add_export_entry(s, s->cur_func->module, name, name, JS_EXPORT_TYPE_LOCAL) ? 0 : -1;
}

/* import {a as b} from "other"; export {b}: the export of a local variable becomes one of the other module's a. */
static void script_hand_export_on(JSContext *ctx, JSModuleDef *m, JSExportEntry *exported) {
    for (int i = 0; i < m->import_entries_count; i++) {
        const JSImportEntry *imported = &m->import_entries[i];
        if (imported->var_idx != exported->u.local.var_idx || imported->import_name == JS_ATOM__star_) continue;
        JS_FreeAtom(ctx, exported->local_name);
        exported->local_name = JS_DupAtom(ctx, imported->import_name);
        exported->export_type = JS_EXPORT_TYPE_INDIRECT;
        exported->u.req_module_idx = imported->req_module_idx;
        return;
    }
}
