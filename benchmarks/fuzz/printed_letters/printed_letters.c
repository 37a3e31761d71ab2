// printed_letters PAGE: shows the page, without a window, until it says "end". Meanwhile another thread calls it.
#include "fenlow.h"

#include <stdatomic.h>
#include <stdio.h>
#include <string.h>
#include <threads.h>
#include <time.h>
#include <uchar.h>

// Set in main before the second thread starts; from then on both threads only read it.
static const struct api_table* fenlow;
// Atomic because print sets it while the loops of two threads poll it.
static atomic_int is_over;

static void print(void* unused, uint32_t subsystem, uint32_t severity, const char16_t* text, uint32_t length) {
    (void)unused, (void)subsystem, (void)severity;
    // The length counts, not a closing zero. Only ASCII goes out as it is: "é" becomes "?".
    for (uint32_t i = 0; i < length; ++i) putchar(text[i] < 128 ? text[i] : '?');
    if (!length || text[length - 1] != '\n') putchar('\n');
    fflush(stdout);
    // A message need only begin with "end". Or-ing keeps the flag set when other messages follow.
    is_over |= length >= 3 && text[0] == 'e' && text[1] == 'n' && text[2] == 'd';
}

static int call_page(void* view) {
    while (!is_over) {
        fenlow_value answer;
        fenlow->ValueInit(&answer);
        fenlow->FenlowCall(view, "showAnother", 0, NULL, &answer);
        fenlow->ValueClear(&answer);
        thrd_sleep(&(struct timespec){0, 5000000}, NULL);
    }
    return 0;
}

int main(int count, char** words) {
    enum { WIDTH = 800, HEIGHT = 600 };
    static uint32_t pixels[WIDTH * HEIGHT];
    static char16_t page[4096];
    if (count < 2) return fputs("printed_letters PAGE\n", stderr), 2;
    // Going through unsigned char keeps bytes above 127 from turning into large sign-extended
    // units. Stopping at 4095 leaves the last element of the static, hence zeroed, array to end
    // the string.
    for (size_t i = 0; words[1][i] && i < 4095; ++i) page[i] = (unsigned char)words[1][i];
    fenlow = FenlowAPI();
    const struct fenlow_view_create create = {.code = FENLOW_VIEW_CREATE};
    const struct fenlow_view_size size = {FENLOW_VIEW_SIZE, WIDTH, HEIGHT, pixels, WIDTH * 4};
    const struct fenlow_view_heartbeat heartbeat = {FENLOW_VIEW_HEARTBEAT};
    const struct fenlow_view_render render = {FENLOW_VIEW_RENDER, NULL, 1, {0, 0, WIDTH, HEIGHT}};
    // There is no window, so the address of the pixels serves as the handle of the view.
    void* const view = pixels;
    // Set before the page loads, so that what it says while loading is heard too.
    fenlow->FenlowSetupDebugOutput(NULL, NULL, print);
    fenlow->FenlowSetOption(NULL, FENLOW_SCRIPT_FEATURES, 15);
    fenlow->FenlowProcX(view, &create);
    fenlow->FenlowProcX(view, &size);
    if (!fenlow->FenlowLoadFile(view, page)) return 1;
    thrd_t caller;
    if (thrd_create(&caller, call_page, view) != thrd_success) return 1;
    while (!is_over) {
        fenlow->FenlowProcX(view, &heartbeat);
        fenlow->FenlowProcX(view, &render);
        thrd_sleep(&(struct timespec){0, 1000000}, NULL);
    }
    return 0;
}
