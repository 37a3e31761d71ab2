// Runs each line of its input as a script, in the edited engine alone. hostile_scripts.py builds it with the
// sanitizers.
#include "script_engine.c"

#include <sys/resource.h>
#include <sys/time.h>
#include <unistd.h>

// ---- What the engine finds elsewhere

double script_read_number(const char* text) { return strtod(text, NULL); }
// Writes digits without point, sign or zero at the end, and returns how many. With `wanted` 0 it
// takes the fewest that read back as the same number: for 125, `1e+02` and `1.2e+02` do not,
// `1.25e+02` does, so the digits are 125 and the point comes after 3. 17 digits are enough for any
// double. The number must not be negative, as its sign would be taken for a digit.
int script_write_digits(double number, int wanted, char* digits, int* point) {
    char text[400];
    for (int count = wanted ? wanted : 1;; count++) {
        snprintf(text, sizeof text, "%.*e", count - 1, number);
        if (!wanted && count < 17 && strtod(text, NULL) != number) continue;
        digits[0] = text[0];
        memcpy(digits + 1, text + 2, count - 1);
        *point = atoi(strchr(text, 'e') + 1) + 1;
        return count;
    }
}
void script_write_fixed(double number, int decimals, char* text, int room) {
    snprintf(text, room, "%.*f", decimals, number);
}
void script_write_in_radix(double number, int radix, char* text) { snprintf(text, script_radix_room, "%g", number); }
// One hour before universal time's clock, in minutes here and in milliseconds in the next
// function. The two have to agree, and being fixed they give the same results on each machine.
int script_utc_offset(long long time) { return 60; }
double script_time_of_clock(double shown) { return shown - 3600000; }

// ---- What scripts of the fuzzer call besides the language

typedef JSValue Native(JSContext*, JSValueConst self, int count, JSValueConst* arguments);

// A script is over by then. Jobs that collect garbage and run each other would take hours.
static clock_t end;
// Asked by the engine while scripts run, and by what goes on after them. It counts processor time,
// so a busy machine does not cut scripts short.
static int is_late(JSRuntime* rt, void* opaque) { return clock() > end; }

static JSValue collect(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    if (!is_late(c->rt, NULL)) JS_RunGC(c->rt);
    return JS_UNDEFINED;
}
static JSValue detach(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    JS_DetachArrayBuffer(c, a[0]);
    return JS_UNDEFINED;
}
// Turning a value into text may call a function of the script, which may throw. It writes to the
// error output, as the other one carries the dots that count lines.
static JSValue print(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    const char* text = JS_ToCString(c, a[0]);
    if (!text) return JS_EXCEPTION;
    dprintf(STDERR_FILENO, "%s\n", text);
    JS_FreeCString(c, text);
    return JS_UNDEFINED;
}

// From now on, strangers get no more large pieces, as they do once they have had theirs. What is large begins early here,
// so that short scripts come to all places that ask for some.
static size_t pretended;
static JSRuntime* runtime;
// Only raises the engine's count by a gigabyte and allocates nothing. `pretended` keeps the sum of
// all calls, so that `run` can take off exactly as much.
static JSValue use_up_memory(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    c->rt->malloc_state.malloc_size += (size_t)1 << 30;
    pretended += (size_t)1 << 30;
    return JS_UNDEFINED;
}
// Above 64 MB, everybody is refused. From 4097 bytes on, a script is refused only after it has
// called useUpMemory, and never while something is compiled: then 5000 bytes fail and 4096 do not.
static int is_refused(size_t size) {
    const size_t most = 1 << 26, little = 1 << 12;  // the sanitizer needs long for more
    return size > most || (size > little && pretended && !runtime->script_compiles && runtime->script_number);
}
// A refusal looks to the engine as if memory had run out, so its ways out of that are tried.
// Whatever passes here still has to pass the engine's own limit.
static void* get_memory(JSMallocState* s, size_t size) { return is_refused(size) ? NULL : script_limited_malloc(s, size); }
// As with realloc, a refused piece stays as it was and still belongs to the caller.
static void* get_more_memory(JSMallocState* s, void* piece, size_t size) {
    return is_refused(size) ? NULL : script_limited_realloc(s, piece, size);
}

// The flag allows objects that refer to each other or to themselves. The bytes are copied into the
// buffer, so they are freed here whether that works or not.
static JSValue pack(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    size_t size;
    uint8_t* bytes = JS_WriteObject(c, &size, a[0], JS_WRITE_OBJ_REFERENCE);
    if (!bytes) return JS_EXCEPTION;
    const JSValue buffer = JS_NewArrayBufferCopy(c, bytes, size);
    js_free(c, bytes);
    return buffer;
}
// Takes whatever bytes a script gives, not only those that `pack` has made, so the reader meets
// damaged ones, too.
static JSValue unpack(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    ScriptBytes bytes;
    if (!script_bytes_of(a[0], &bytes)) return JS_ThrowTypeError(c, "no bytes");
    uint8_t* const copy = js_malloc(c, bytes.length);  // nothing behind it: the sanitizer sees who reads on
    if (!copy) return JS_EXCEPTION;
    memcpy(copy, bytes.data, bytes.length);
    const JSValue value = JS_ReadObject(c, copy, bytes.length, JS_READ_OBJ_REFERENCE);
    js_free(c, copy);
    return value;
}

// The record of the context owns a reference to the function, which forget_markup gives back.
static JSValue show_markup_by(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    ScriptContext* const context = JS_GetContextOpaque(c);
    JS_FreeValue(c, context->markup_function);
    context->markup_function = JS_DupValue(c, a[0]);
    return JS_UNDEFINED;
}

// Called while a text is compiled.
static ScriptTranslation translation = {JS_UNDEFINED, JS_UNDEFINED, JS_UNDEFINED};
// Puts one function into three places, each with a reference of its own. All contexts share them,
// as make_context gives each the same `translation`. Undefined clears them, which `main` does at
// the end.
static JSValue translate_by(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    JSValue* const places[] = {&translation.translate_text, &translation.translate_node, &translation.translate_tags};
    for (int i = 0; i < 3; i++) {
        // The old function is freed only when the new one is in its place, so the place never
        // holds something freed.
        const JSValue before = *places[i];
        *places[i] = JS_DupValue(c, a[0]);
        JS_FreeValue(c, before);
    }
    return JS_UNDEFINED;
}

// Objects of a database that has the same in each: a text, and another object.
static int stored_count;
// Made in the program's context and held until the end of `main`, while scripts of another context
// use what it links.
static JSValue stored_links;
// Gives each object the next number, starting with 1. `load` calls it directly with a count of 0
// or 1, which is why it looks at the count before it reads an argument.
static JSValue stored(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    return stored_object_new(c, stored_links, &stored_count, ++stored_count, count && JS_IsNumber(a[0]) ? 3 : -1);
}
// Makes an object of the script itself a stored one. What cannot be stored, or is stored already,
// is left alone and gives undefined; otherwise the same object comes back with a new reference.
static JSValue store(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    if (stored_kind_of(a[0]) == STORED_AS_NOTHING || stored_link_of(a[0], &stored_count)) return JS_UNDEFINED;
    const int failed = stored_object_link(c, stored_links, &stored_count, ++stored_count, a[0]);
    return failed ? JS_EXCEPTION : JS_DupValue(c, a[0]);
}
// Fills an object when the engine wants its content. Numbers 6, 13, 20 and so on fail, so that
// scripts come to the ways out of a failed load. Each of the others brings two new objects with
// numbers of their own, so that a script can go on from one to the next.
static int load(JSContext* c, StoredLink* link, JSValueConst object) {
    if (link->id % 7 == 6) return JS_ThrowInternalError(c, "damaged"), -1;
    for (int i = 0; i < 3; i++) {
        // Member 0 is a text. For member 1 the count is 0, and for member 2 it is 1, so the two
        // differ in the last argument that `stored` hands on: -1 and 3. Defining the member takes
        // the value over.
        const JSValue value =
            i ? stored(c, JS_UNDEFINED, i - 1, (JSValueConst[]){JS_NewInt32(c, 1)}) : JS_NewString(c, "text");
        if (JS_IsException(value) ||
            JS_DefinePropertyValueUint32(c, object, i, value, JS_PROP_C_W_E | JS_PROP_THROW) < 0)
            return -1;
    }
    return 0;
}
// Link and object have to point to each other. The abort makes a mismatch count as a crash.
static void changed(StoredLink* link, JSValueConst object) {
    if (link->object != JS_VALUE_GET_PTR(object)) abort();
}
static void unlinked(StoredLink* link) {}

// 5px and the like, with operators that ask the other operand.
static JSClassID quantity_class = 60, link_class = 61;
// Keeps the unit in place of a pointer and drops the number, as no one here calculates with it.
// There is nothing to free, so the class needs no finalizer.
static JSValue make_quantity(JSContext* c, double number, int unit) {
    const JSValue made = JS_NewObjectClass(c, quantity_class);
    if (!JS_IsException(made)) JS_SetOpaque(made, (void*)(intptr_t)unit);
    return made;
}
// Returns 1 with a result, -1 with an exception, and 0 where it has no answer. Comparing tells
// whether the other operand is below 1: 0.5 gives true, 2 false, and another quantity true, as its
// number stays 0.
static int operate(JSContext* c, JSValue* result, ScriptOperator op, JSValueConst a, JSValueConst b) {
    double number = 0;
    if (op == SCRIPT_OR) return 0;
    // May call valueOf of a script in the middle of an operator, and that function may do anything
    // to the operands.
    if (!JS_GetOpaque(b, quantity_class) && JS_ToFloat64(c, &number, b)) return -1;
    *result = op == SCRIPT_LESS || op == SCRIPT_EQUAL ? JS_NewBool(c, number < 1) : make_quantity(c, number, op);
    return JS_IsException(*result) ? -1 : 1;
}

// Classes whose hooks ask a script, as those of pages may by what they touch: one like elements, whose other members
// are found in the ordinary way, and one like the objects of hosts, which answer for all.
static JSClassID element_class = 62, host_class = 63;
// Holds one reference to the script's function. mark_hooked shows it to the collector, and
// free_hooked gives it back.
typedef struct Hooked {
    JSValue ask;
} Hooked;
// Null for an object that has got no function yet, so marking and freeing ask for that first.
static Hooked* hooked(JSValueConst object) {
    Hooked* const found = JS_GetOpaque(object, element_class);
    return found ? found : JS_GetOpaque(object, host_class);
}
// What the script answers; undefined for what it leaves to others.
static JSValue ask_hook(JSContext* c, JSValueConst object, JSAtom name, JSValueConst given) {
    // A reference of its own, as the function may drop the last one to the object it is asked for,
    // and with it itself, while it runs.
    const JSValue ask = JS_DupValue(c, hooked(object)->ask), key = JS_AtomToValue(c, name);
    const JSValue answer = JS_Call(c, ask, object, 2, (JSValueConst[]){key, given});
    JS_FreeValue(c, ask);
    JS_FreeValue(c, key);
    return answer;
}
// Returns -1 for an exception, 0 for no such property and 1 for one. Without `out`, the caller
// only wants to know whether it is there, and the value is freed; otherwise it passes to the
// caller.
static int get_own(JSContext* c, JSPropertyDescriptor* out, JSValueConst object, JSAtom name) {
    const JSValue found = ask_hook(c, object, name, JS_UNDEFINED);
    if (JS_IsException(found)) return -1;
    if (JS_IsUndefined(found)) return 0;
    if (out)
        *out = (JSPropertyDescriptor){JS_PROP_C_W_E, found, JS_UNDEFINED, JS_UNDEFINED};
    else
        JS_FreeValue(c, found);
    return 1;
}
// The script sees the value and may throw or change things, but its answer does not count: the
// engine then goes on to define the property in the ordinary way.
static int define_own(JSContext* c, JSValueConst object, JSAtom name, JSValueConst value, JSValueConst getter,
                      JSValueConst setter, int flags) {
    const JSValue answer = ask_hook(c, object, name, value);
    if (JS_IsException(answer)) return -1;
    JS_FreeValue(c, answer);
    return SCRIPT_ORDINARY;
}
// Undefined leaves the question to the engine; any other answer counts as true or false, as in a
// condition.
static int has(JSContext* c, JSValueConst object, JSAtom name) {
    const JSValue answer = ask_hook(c, object, name, JS_UNDEFINED);
    if (JS_IsException(answer)) return -1;
    return JS_IsUndefined(answer) ? SCRIPT_ORDINARY : JS_ToBoolFree(c, answer);
}
static JSValue get(JSContext* c, JSValueConst object, JSAtom name, JSValueConst receiver) {
    return ask_hook(c, object, name, receiver);
}
static int set(JSContext* c, JSValueConst object, JSAtom name, JSValueConst value, JSValueConst receiver, int flags) {
    const JSValue answer = ask_hook(c, object, name, value);
    return JS_IsException(answer) ? -1 : JS_ToBoolFree(c, answer);
}
static int list_names(JSContext* c, JSPropertyEnum** names, uint32_t* count, JSValueConst object) {
    // Only gives the script a chance to run or throw while names are being listed. The list does
    // not depend on the answer.
    const JSValue answer = ask_hook(c, object, JS_ATOM_length, JS_UNDEFINED);
    if (JS_IsException(answer)) return -1;
    JS_FreeValue(c, answer);
    *names = js_malloc(c, sizeof **names);
    **names = (JSPropertyEnum){.atom = JS_DupAtom(c, JS_ATOM_name)};
    *count = 1;
    return 0;
}
// An object and its function often refer to each other. Without this, the collector could not see
// such a ring and would never free it.
static void mark_hooked(JSRuntime* rt, JSValueConst object, JS_MarkFunc* mark) {
    if (hooked(object)) JS_MarkValue(rt, hooked(object)->ask, mark);
}
static void free_hooked(JSRuntime* rt, JSValue object) {
    Hooked* const h = hooked(object);
    if (h) JS_FreeValueRT(rt, h->ask);
    js_free_rt(rt, h);
}
// `id` is the number that make_context has tied to the function: one function makes both classes.
static JSValue make_hooked(JSContext* c, JSValueConst self, int count, JSValueConst* a, int id) {
    const JSValue made = JS_NewObjectClass(c, id);
    Hooked* const h = JS_IsException(made) ? NULL : js_malloc(c, sizeof *h);
    if (!h) return made;
    h->ask = JS_DupValue(c, a[0]);
    JS_SetOpaque(made, h);
    return made;
}
static void add_hooked_classes(void) {
    // Static, as the engine keeps pointers to these tables, while the definitions around them are
    // needed only during the call. The second is filled by position, and its two nulls leave
    // deleting and defining to the engine.
    static JSClassExoticMethods of_element = {.get_own_property = get_own,
                                              .define_own_property = define_own,
                                              .has_property = has},
                                of_host = {get_own, list_names, NULL, NULL, has, get, set};
    JS_NewClass(runtime, element_class, &(JSClassDef){"Element", free_hooked, mark_hooked, NULL, &of_element});
    JS_NewClass(runtime, host_class, &(JSClassDef){"Host", free_hooked, mark_hooked, NULL, &of_host});
}

// Whoever waits for a dialog or a file in the middle of something lets everything else go on, and so does what loads
// modules.
static void run_jobs(int most) {
    JSContext* of_job;
    // A job may add another, so an empty queue alone might never come. The count and the time end
    // it as well.
    while (most-- > 0 && JS_IsJobPending(runtime) && !is_late(runtime, NULL)) {
        JS_ExecutePendingJob(runtime, &of_job);
        JS_FreeContext(of_job);
    }
}
// Runs jobs while the script that calls it is still on the stack. Such a job may call it again, so
// they can be nested.
static JSValue wait_meanwhile(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    run_jobs(10);
    return JS_UNDEFINED;
}

// What a page asks for the address of a module.
static JSValue resolver = JS_UNDEFINED;
static JSValue resolve_by(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    const JSValue before = resolver;
    resolver = JS_DupValue(c, a[0]);
    JS_FreeValue(c, before);
    return JS_UNDEFINED;
}
static char* resolve(JSContext* c, const char* base, const char* name, void* opaque) {
    // A reference of its own, since the function may call resolveBy and replace itself while it
    // runs.
    const JSValue ask = JS_DupValue(c, resolver);
    if (JS_IsFunction(c, ask)) JS_FreeValue(c, JS_Call(c, ask, JS_UNDEFINED, 0, NULL));
    // An exception must not stay behind, as this function succeeds whatever the script has done.
    JS_FreeValue(c, JS_GetException(c));
    JS_FreeValue(c, ask);
    // The name stays as it is, whatever module asks for it. The copy belongs to the engine.
    return js_strdup(c, name);
}

// A module's text is a property of the global object `modules`.
static JSModuleDef* load_module(JSContext* c, const char* name, void* opaque) {
    // Reading these properties may run getters of the script, in the middle of loading.
    const JSValue global = JS_GetGlobalObject(c), modules = JS_GetPropertyStr(c, global, "modules");
    const JSValue text = JS_GetPropertyStr(c, modules, name);
    JS_FreeValue(c, global);
    JS_FreeValue(c, modules);
    size_t length;
    // Only a string counts; other values are not converted, and give the same error as a missing
    // one.
    const char* source = JS_IsString(text) ? JS_ToCStringLen(c, &length, text) : NULL;
    JS_FreeValue(c, text);
    if (!source) return JS_ThrowReferenceError(c, "no module"), NULL;
    // Only compiles it. The engine links and runs it once it has all modules that it asks for.
    const JSValue module = JS_Eval(c, source, length, name, JS_EVAL_TYPE_MODULE | JS_EVAL_FLAG_COMPILE_ONLY);
    JS_FreeCString(c, source);
    if (JS_IsException(module)) return NULL;
    JS_FreeValue(c, module);  // the context keeps it
    return JS_VALUE_GET_PTR(module);
}

// ---- Running them

static ScriptRuntime hooks = {.make_quantity = make_quantity};

// Pages of frames, which close while their functions are known elsewhere.
static JSContext* make_context(void);
// Three pages may be open at once. Closed ones wait in a list of their own until no script runs.
enum { most_pages = 3 };
static JSContext *frames[most_pages], *closed[100];
static int closed_count;
// Gives the script the global object of another context in the same runtime, so that functions and
// objects of both get mixed. When all places are taken, it gives the first page once more.
static JSValue open_page(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    int i = 0;
    while (i < most_pages && frames[i]) i++;
    if (i == most_pages) return JS_GetGlobalObject(frames[0]);
    frames[i] = make_context();
    return JS_GetGlobalObject(frames[i]);
}
// The place is emptied before the function is freed, so nothing finds it there. It has to come
// before the context goes, as `ended` frees the record without a look at the function.
static void forget_markup(JSContext* c) {
    ScriptContext* const record = JS_GetContextOpaque(c);
    const JSValue function = record->markup_function;
    record->markup_function = JS_UNDEFINED;
    JS_FreeValue(c, function);
}
// The engine hears of it when no script runs any more.
static JSValue close_pages(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    for (int i = 0; i < most_pages; i++) {
        // When the list is full, a page stays open and keeps its place.
        if (!frames[i] || closed_count == countof(closed)) continue;
        forget_markup(frames[i]);
        closed[closed_count++] = frames[i];
        frames[i] = NULL;
    }
    return JS_UNDEFINED;
}

// The counterpart of the allocation in make_context. Both use the runtime, as there may be no
// context left here.
static void ended(ScriptContext* record) { js_free_rt(runtime, record); }
// Makes the program's context, that of the scripts, and one for each opened page. The classes have
// to be registered before, as each context gets prototypes of its own for them.
static JSContext* make_context(void) {
    static const struct {
        const char* name;
        Native* call;
    } functions[] = {{"collect", collect},
                     {"detach", detach},
                     {"print", print},
                     {"useUpMemory", use_up_memory},
                     {"pack", pack},
                     {"unpack", unpack},
                     {"showMarkupBy", show_markup_by},
                     {"stored", stored},
                     {"store", store},
                     {"runJobs", wait_meanwhile},
                     {"resolveBy", resolve_by},
                     {"openPage", open_page},
                     {"closePages", close_pages},
                     {"translateBy", translate_by}};
    JSContext* const c = JS_NewContext(runtime);
    JS_AddIntrinsicBigFloat(c);
    JS_AddIntrinsicBigDecimal(c);
    JS_AddIntrinsicOperators(c);
    JS_EnableBignumExt(c, 1);
    ScriptContext* const record = js_malloc_rt(runtime, sizeof *record);
    *record = (ScriptContext){JS_UNDEFINED, &translation, .ended = ended};
    JS_SetContextOpaque(c, record);
    // Math.random then gives the same numbers in each run, so a script that crashed does so again.
    c->random_state = 1;
    JS_SetClassProto(c, quantity_class, JS_NewObject(c));
    for (size_t i = 0; i < countof(functions); i++)
        JS_SetPropertyStr(c, c->global_obj, functions[i].name,
                          JS_NewCFunction(c, functions[i].call, functions[i].name, 1));
    // Relies on the two class numbers being neighbours. Each goes along with its function and
    // comes back as the `id` of make_hooked.
    for (JSClassID id = element_class; id <= host_class; id++) {
        JS_SetClassProto(c, id, JS_NewObject(c));
        JS_SetPropertyStr(c, c->global_obj, id == element_class ? "element" : "host",
                          JS_NewCFunctionMagic(c, make_hooked, "hooked", 1, JS_CFUNC_generic_magic, id));
    }
    return c;
}

static void free_closed(void) {
    while (closed_count) JS_FreeContext(closed[--closed_count]);
}

// Order matters at the end: first the jobs that the script has left, then the closed pages, as
// jobs may still use their functions, and last the count of memory, so that the next script starts
// with its full share.
static void run(JSContext* c, const char* text, size_t length) {
    // 50 ms of processor time for the script and its jobs together.
    end = clock() + CLOCKS_PER_SEC / 20;
    // Started anew for each script. It is for loops inside the engine that never ask is_late.
    const struct itimerval far_too_late = {.it_value = {30}};  // of processor time: SIGPROF ends the process
    setitimer(ITIMER_PROF, &far_too_late, NULL);
    JS_FreeValue(c, JS_Eval(c, text, length, "script", 0));
    // Taken out and dropped, so that the next script does not start with an exception of this one.
    JS_FreeValue(c, JS_GetException(c));
    run_jobs(100);
    free_closed();
    runtime->malloc_state.malloc_size -= pretended;
    pretended = 0;
}

int main(int count, char** arguments) {
    static const JSMallocFunctions memory = {get_memory, js_def_free, get_more_memory, js_def_malloc_usable_size};
    static const JSClassDef quantity = {"Quantity"};
    static const StoredObjects database = {load, changed, unlinked};
    // A process that crashes leaves no core file behind.
    setrlimit(RLIMIT_CORE, &(struct rlimit){0, 0});
    char* line = NULL;
    size_t room = 0;
    ssize_t length = getline(&line, &room, stdin);
    // The first line may only choose the kind of runtime. With empty input there may be no line at
    // all, so the length is asked first.
    const int is_stranger = length > 0 && !strcmp(line, "stranger\n");
    runtime = script_new_runtime(is_stranger, -1);
    runtime->mf = memory;  // which refuses large pieces by itself
    JS_SetRuntimeOpaque(runtime, &hooks);
    JS_SetInterruptHandler(runtime, is_late, NULL);
    JS_SetModuleLoaderFunc(runtime, resolve, load_module, NULL);
    JS_NewClass(runtime, quantity_class, &quantity);
    script_set_operators(quantity_class, operate);
    // Has to come before the first make_context, which sets prototypes for these classes.
    add_hooked_classes();
    stored_objects_set_up(link_class, &database);
    // One runtime with two contexts: scripts run in `c`, while `program` stands for the host's own
    // page and owns the stored objects.
    JSContext *const program = make_context(), *const c = make_context();
    // No stranger ever meets one.
    JS_SetPropertyStr(c, c->global_obj, "program", JS_GetGlobalObject(is_stranger ? c : program));
    stored_links = stored_links_new(program);

    const clock_t all = 20 * CLOCKS_PER_SEC;  // where millions of objects are left, each collection takes long
    for (int is_first = 1; length > 0 && clock() < all; length = getline(&line, &room, stdin)) {
        // A first line that says `stranger` is not run, but any other first line is a script like
        // the rest.
        if (!is_first || !is_stranger) run(c, line, length);
        is_first = 0;
        // Written at once and not buffered, so the dots are there even after a crash, and their
        // number tells which line was running. The line that chooses the kind gets one, too.
        write(STDOUT_FILENO, ".", 1);  // so many are done
    }
    // All of it ends, too: what is freed twice, or never, is seen there.
    translate_by(c, JS_UNDEFINED, 1, (JSValueConst[]){JS_UNDEFINED});
    resolve_by(c, JS_UNDEFINED, 1, (JSValueConst[]){JS_UNDEFINED});
    JS_FreeValue(c, stored_links);
    // The list of closed pages was emptied after the last script, so all open ones find room in
    // it.
    close_pages(c, JS_UNDEFINED, 0, NULL);
    free_closed();
    forget_markup(c);
    forget_markup(program);
    JS_FreeContext(c);
    JS_FreeContext(program);
    // By now each reference that was taken here has been given back, so whatever the runtime still
    // holds was lost by the engine or by one of the functions above. The abort lets that count as
    // a crash.
    if (script_is_held(runtime)) {
        fputs("ERROR: something is never freed\n", stderr);
        abort();
    }
    JS_FreeRuntime(runtime);
}
