/* export const {a, b: [c]} = …: each name of the pattern is exported. */

/* As js_define_var, for the names in patterns. Functions within a pattern have names of their own. */
static int script_define_var(JSParseState *s, JSAtom name, int tok) {
    if (js_define_var(s, name, tok)) return -1;
    if (s->exporting != s->cur_func) return 0;
    return add_export_entry(s, s->cur_func->module, name, name, JS_EXPORT_TYPE_LOCAL) ? 0 : -1;
}
