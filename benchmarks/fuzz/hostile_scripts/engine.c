// Runs each line of its input as a script, in the edited engine alone. hostile_scripts.py builds it with the
// sanitizers.
#include "script_engine.c"

#include <sys/resource.h>
#include <sys/time.h>
#include <unistd.h>

// ---- What the engine finds elsewhere

double script_read_number(const char* text) { return strtod(text, NULL); }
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
int script_utc_offset(long long time) { return 60; }
double script_time_of_clock(double shown) { return shown - 3600000; }

// ---- What scripts of the fuzzer call besides the language

typedef JSValue Native(JSContext*, JSValueConst self, int count, JSValueConst* arguments);

static JSValue collect(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    JS_RunGC(c->rt);
    return JS_UNDEFINED;
}
static JSValue detach(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    JS_DetachArrayBuffer(c, a[0]);
    return JS_UNDEFINED;
}
static JSValue print(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    const char* text = JS_ToCString(c, a[0]);
    if (!text) return JS_EXCEPTION;
    dprintf(STDERR_FILENO, "%s\n", text);
    JS_FreeCString(c, text);
    return JS_UNDEFINED;
}

// From now on, strangers get no more large pieces, as they do once they have a gigabyte.
static size_t pretended;
static JSValue use_up_memory(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    c->rt->malloc_state.malloc_size += (size_t)1 << 30;
    pretended += (size_t)1 << 30;
    return JS_UNDEFINED;
}
static void* get_memory(JSMallocState* s, size_t size) {
    const size_t most = 1 << 26;  // the sanitizer needs long for more
    return size > most ? NULL : js_def_malloc(s, size);
}

static JSValue pack(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    size_t size;
    uint8_t* bytes = JS_WriteObject(c, &size, a[0], JS_WRITE_OBJ_REFERENCE);
    if (!bytes) return JS_EXCEPTION;
    const JSValue buffer = JS_NewArrayBufferCopy(c, bytes, size);
    js_free(c, bytes);
    return buffer;
}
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

static JSValue show_markup_by(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    ScriptContext* const context = JS_GetContextOpaque(c);
    JS_FreeValue(c, context->markup_function);
    context->markup_function = JS_DupValue(c, a[0]);
    return JS_UNDEFINED;
}

// Called while a text is compiled.
static ScriptTranslation translation = {JS_UNDEFINED, JS_UNDEFINED, JS_UNDEFINED};
static JSValue translate_by(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    JSValue* const places[] = {&translation.translate_text, &translation.translate_node, &translation.translate_tags};
    for (int i = 0; i < 3; i++) {
        const JSValue before = *places[i];
        *places[i] = JS_DupValue(c, a[0]);
        JS_FreeValue(c, before);
    }
    return JS_UNDEFINED;
}

// Objects of a database that has the same in each: a text, and another object.
static int stored_count;
static JSValue stored_links;
static JSValue stored(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    return stored_object_new(c, stored_links, &stored_count, ++stored_count, count && JS_IsNumber(a[0]) ? 3 : -1);
}
static JSValue store(JSContext* c, JSValueConst self, int count, JSValueConst* a) {
    if (stored_kind_of(a[0]) == STORED_AS_NOTHING || stored_link_of(a[0], &stored_count)) return JS_UNDEFINED;
    const int failed = stored_object_link(c, stored_links, &stored_count, ++stored_count, a[0]);
    return failed ? JS_EXCEPTION : JS_DupValue(c, a[0]);
}
static int load(JSContext* c, StoredLink* link, JSValueConst object) {
    if (link->id % 7 == 6) return JS_ThrowInternalError(c, "damaged"), -1;
    for (int i = 0; i < 3; i++) {
        const JSValue value =
            i ? stored(c, JS_UNDEFINED, i - 1, (JSValueConst[]){JS_NewInt32(c, 1)}) : JS_NewString(c, "text");
        if (JS_IsException(value) ||
            JS_DefinePropertyValueUint32(c, object, i, value, JS_PROP_C_W_E | JS_PROP_THROW) < 0)
            return -1;
    }
    return 0;
}
static void changed(StoredLink* link, JSValueConst object) {
    if (link->object != JS_VALUE_GET_PTR(object)) abort();
}
static void ended(StoredLink* link) {}

// 5px and the like, with operators that ask the other operand.
static JSClassID quantity_class = 60, link_class = 61;
static JSValue make_quantity(JSContext* c, double number, int unit) {
    const JSValue made = JS_NewObjectClass(c, quantity_class);
    if (!JS_IsException(made)) JS_SetOpaque(made, (void*)(intptr_t)unit);
    return made;
}
static int operate(JSContext* c, JSValue* result, ScriptOperator op, JSValueConst a, JSValueConst b) {
    double number = 0;
    if (op == SCRIPT_OR) return 0;
    if (!JS_GetOpaque(b, quantity_class) && JS_ToFloat64(c, &number, b)) return -1;
    *result = op == SCRIPT_LESS || op == SCRIPT_EQUAL ? JS_NewBool(c, number < 1) : make_quantity(c, number, op);
    return JS_IsException(*result) ? -1 : 1;
}

// A module's text is a property of the global object `modules`.
static JSModuleDef* load_module(JSContext* c, const char* name, void* opaque) {
    const JSValue global = JS_GetGlobalObject(c), modules = JS_GetPropertyStr(c, global, "modules");
    const JSValue text = JS_GetPropertyStr(c, modules, name);
    JS_FreeValue(c, global);
    JS_FreeValue(c, modules);
    size_t length;
    const char* source = JS_IsString(text) ? JS_ToCStringLen(c, &length, text) : NULL;
    JS_FreeValue(c, text);
    if (!source) return JS_ThrowReferenceError(c, "no module"), NULL;
    const JSValue module = JS_Eval(c, source, length, name, JS_EVAL_TYPE_MODULE | JS_EVAL_FLAG_COMPILE_ONLY);
    JS_FreeCString(c, source);
    if (JS_IsException(module)) return NULL;
    JS_FreeValue(c, module);  // the context keeps it
    return JS_VALUE_GET_PTR(module);
}

// ---- Running them

static clock_t end;
static int is_late(JSRuntime* rt, void* opaque) { return clock() > end; }

static JSRuntime* runtime;
static ScriptRuntime hooks = {.make_quantity = make_quantity};
static ScriptContext records[2];

static JSContext* make_context(ScriptContext* record) {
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
                     {"translateBy", translate_by}};
    JSContext* const c = JS_NewContext(runtime);
    JS_AddIntrinsicBigFloat(c);
    JS_AddIntrinsicBigDecimal(c);
    JS_AddIntrinsicOperators(c);
    JS_EnableBignumExt(c, 1);
    *record = (ScriptContext){JS_UNDEFINED, &translation};
    JS_SetContextOpaque(c, record);
    c->random_state = 1;
    JS_SetClassProto(c, quantity_class, JS_NewObject(c));
    for (size_t i = 0; i < countof(functions); i++)
        JS_SetPropertyStr(c, c->global_obj, functions[i].name,
                          JS_NewCFunction(c, functions[i].call, functions[i].name, 1));
    return c;
}

static JSValue do_nothing(JSContext* c, int count, JSValueConst* a) { return JS_UNDEFINED; }

static void run(JSContext* c, const char* text, size_t length) {
    const int users = c->header.ref_count;
    JS_EnqueueJob(c, do_nothing, 0, NULL);
    const int are_held = c->header.ref_count > users;  // by their jobs: whoever runs these lets go of them
    end = clock() + CLOCKS_PER_SEC / 20;
    const struct itimerval far_too_late = {.it_value = {5}};  // of processor time: SIGPROF ends the process
    setitimer(ITIMER_PROF, &far_too_late, NULL);
    JS_FreeValue(c, JS_Eval(c, text, length, "script", 0));
    JS_FreeValue(c, JS_GetException(c));
    JSContext* of_job;
    for (int i = 0; i < 100 && JS_ExecutePendingJob(runtime, &of_job); i++) {
        if (are_held) JS_FreeContext(of_job);
    }
    runtime->malloc_state.malloc_size -= pretended;
    pretended = 0;
}

int main(int count, char** arguments) {
    static const JSMallocFunctions memory = {get_memory, js_def_free, js_def_realloc, js_def_malloc_usable_size};
    static const JSClassDef quantity = {"Quantity"};
    static const StoredObjects database = {load, changed, ended};
    setrlimit(RLIMIT_CORE, &(struct rlimit){0, 0});
    runtime = JS_NewRuntime2(&memory, NULL);
    JS_SetRuntimeOpaque(runtime, &hooks);
    JS_SetInterruptHandler(runtime, is_late, NULL);
    JS_SetModuleLoaderFunc(runtime, NULL, load_module, NULL);
    JS_NewClass(runtime, quantity_class, &quantity);
    script_set_operators(quantity_class, operate);
    stored_objects_set_up(link_class, &database);
    JSContext *const program = make_context(records), *const c = make_context(records + 1);
    JS_SetPropertyStr(c, c->global_obj, "program", JS_GetGlobalObject(program));
    stored_links = stored_links_new(program);

    char* line = NULL;
    size_t room = 0;
    const clock_t all = 20 * CLOCKS_PER_SEC;  // where millions of objects are left, each collection takes long
    for (ssize_t length; clock() < all && (length = getline(&line, &room, stdin)) > 0;) {
        if (!strcmp(line, "stranger\n"))
            script_distrust(c);
        else
            run(c, line, length);
        write(STDOUT_FILENO, ".", 1);  // so many are done
    }
    // All of it ends, too: what is freed twice, or never, is seen there.
    translate_by(c, JS_UNDEFINED, 1, (JSValueConst[]){JS_UNDEFINED});
    for (int i = 0; i < 2; i++) JS_FreeValue(c, records[i].markup_function);
    JS_FreeValue(c, stored_links);
    JS_FreeContext(c);
    JS_FreeContext(program);
    if (script_is_held(runtime)) {
        fputs("ERROR: something is never freed\n", stderr);
        abort();
    }
    JS_FreeRuntime(runtime);
}
