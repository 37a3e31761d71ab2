// A host in plain C: looks through the tables, then two of its threads show a view each and call each other's.
#include "fenlow.h"

#include <dlfcn.h>
#include <pthread.h>
#include <stdatomic.h>
#include <stdio.h>
#include <string.h>

static int faults;
// A failed check doesn't stop the run: it is printed and counted, and `main` turns the count into
// the exit status.
static void expect(int is_right, const char* what) {
    if (is_right) return;
    ++faults;
    fprintf(stderr, "wrong: %s\n", what);
}

// Reads one entry by its position, counted in pointers from the start of the table: with pointers
// of 8 bytes, index 2 is bytes 16 to 23. The bytes are copied because ISO C has no conversion
// between function pointers and `void*`.
static const void* slot(const void* table, size_t index) {
    const void* function;
    memcpy(&function, (const char*)table + index * sizeof function, sizeof function);
    return function;
}

// What is in a table is exported under the same name; what isn't built is neither.
static void look_through_tables(const struct api_table* fenlow) {
    expect(fenlow->version == 10, "version");
    expect(fenlow == FenlowAPI(), "another table");
    int empty = 0;
// The included list expands one of these three macros for each of its entries, so all three must
// be defined before it. This one adds 1 if the slot is really null.
#define FENLOW_EMPTY(index) empty += !slot(fenlow, index)
// These functions are reached through the table only, so looking up the exported name must find
// nothing.
#define FENLOW_TABLE_FUNCTION(index, result, name, arguments) expect(!dlsym(RTLD_DEFAULT, #name "Imp"), #name)
#define FENLOW_FUNCTION(index, result, name, arguments) \
    expect(slot(fenlow, index) == dlsym(RTLD_DEFAULT, #name "Imp"), #name)
#include "fenlow_functions.h"
    expect(empty == 15, "empty slots");
#undef FENLOW_FUNCTION
// The same macro again for the second list, now against the table that `FenlowRequestAPI` returns
// and with names that have no `Imp` at the end.
#define FENLOW_FUNCTION(index, result, name, arguments) \
    expect(slot(fenlow->FenlowRequestAPI(), index) == dlsym(RTLD_DEFAULT, #name), #name)
#include "fenlow_requests.h"
}

enum { calls = 10000 };
static const struct api_table* fenlow;
static char views[2];  // their addresses are their names
// Used twice by both threads: a barrier for two starts afresh once it has let both through.
static pthread_barrier_t both;
static atomic_int callers_left = 2;

static void* show_and_call(void* own) {
    void* other = own == &views[0] ? &views[1] : &views[0];
    const struct fenlow_view_create create = {.code = FENLOW_VIEW_CREATE};
    const struct fenlow_view_heartbeat heartbeat = {.code = FENLOW_VIEW_HEARTBEAT};
    const struct fenlow_view_destroy destroy = {.code = FENLOW_VIEW_DESTROY};
    expect(fenlow->FenlowProcX(own, &create) == 1, "a new view");
    // Neither thread may call the other's view before that view has been created.
    pthread_barrier_wait(&both);
    int answers = 0;
    for (int i = 0; i < calls; ++i) answers += fenlow->FenlowUpdateWindow(other) != 0;
    expect(answers == calls, "calls of the other thread's view");
    // The other thread may still be calling this view, so its heartbeats go on until both counts
    // are done.
    --callers_left;
    while (callers_left) fenlow->FenlowProcX(own, &heartbeat);
    // Both threads have left their heartbeat loops before either destroys its view.
    pthread_barrier_wait(&both);
    fenlow->FenlowProcX(own, &destroy);
    expect(!fenlow->FenlowUpdateWindow(own), "a view that is gone");
    return NULL;
}

int main(void) {
    // Set before the threads start, so they can read it without a lock.
    fenlow = FenlowAPI();
    look_through_tables(fenlow);
    pthread_barrier_init(&both, NULL, 2);
    pthread_t threads[2];
    for (int i = 0; i < 2; ++i) pthread_create(&threads[i], NULL, show_and_call, &views[i]);
    for (int i = 0; i < 2; ++i) pthread_join(threads[i], NULL);
    return faults != 0;
}
