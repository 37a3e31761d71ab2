/* A value of a weak map is needed as long as both its map and its key are, though it may lead to either. A collection takes
   one from the count of all that an object holds, gives it back for the objects that are still needed, and at last for the
   others. So each value must be counted once each time, by its map or by its key. */

enum { NEEDED_BY_MAP = 1, NEEDED_BY_KEY = 2 };

/* The second of both that turns out to be needed gives the value back. */
static void script_mark_needed(JSRuntime *rt, JSMapRecord *r, int by, JS_MarkFunc *mark) {
    r->script_needed |= by;
    if (r->script_needed == (NEEDED_BY_MAP | NEEDED_BY_KEY)) JS_MarkValue(rt, r->value, mark);
}

static void script_mark_values_of_map(JSRuntime *rt, JSMapState *map, JS_MarkFunc *mark) {
    struct list_head *at;
    list_for_each(at, &map->records) {
        JSMapRecord *r = list_entry(at, JSMapRecord, link);
        if (mark == gc_decref_child) r->script_needed = 0;
        if (mark == gc_scan_incref_child) script_mark_needed(rt, r, NEEDED_BY_MAP, mark);
        else JS_MarkValue(rt, r->value, mark);
    }
}

static void script_mark_values_of_key(JSRuntime *rt, JSObject *key, JS_MarkFunc *mark) {
    for (JSMapRecord *r = key->first_weak_ref; r; r = r->next_weak_ref) {
        if (mark == gc_scan_incref_child) script_mark_needed(rt, r, NEEDED_BY_KEY, mark);
        if (mark == gc_scan_incref_child2 && r->script_needed == NEEDED_BY_MAP) JS_MarkValue(rt, r->value, mark);
    }
}
