// Somebody reads a mail hastily: presses keys, drags the mouse and writes, before anything is painted, while a script
// changes the mail. read.py builds and runs it.
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "fenlow.h"

enum { width = 700, height = 400 };
static uint32_t pixels[width * height];
// The library knows the view by this address; it is no window.
static void* const view = pixels;
static const struct api_table* fenlow;
// Must never be 0: shifting and mixing zeros gives zeros again, and each choice would be the same.
static unsigned state;

// Gives 0 to n - 1, so n must not be 0. The same seed leads to the same session, step by step. An
// additional call anywhere changes all that come after it, and old seeds then show something else.
static unsigned any(unsigned n) {
    state ^= state << 13, state ^= state >> 17, state ^= state << 5;
    return state % n;
}

// Sends no character, as `letter` does that by itself. So keys and text come in orders that no
// keyboard would give.
static void key(uint32_t code, uint32_t modifiers) {
    struct fenlow_view_key k = {FENLOW_VIEW_KEY, FENLOW_KEY_DOWN, code, modifiers};
    fenlow->FenlowProcX(view, &k);
    k.event = FENLOW_KEY_UP;
    fenlow->FenlowProcX(view, &k);
}
static void letter(uint32_t c) {
    const struct fenlow_view_key k = {FENLOW_VIEW_KEY, FENLOW_KEY_CHARACTER, c, 0};
    fenlow->FenlowProcX(view, &k);
}
static void mouse(uint32_t event, uint32_t buttons, int x, int y) {
    const struct fenlow_view_mouse m = {FENLOW_VIEW_MOUSE, event, buttons, 0, x, y};
    fenlow->FenlowProcX(view, &m);
}
// Half of them move with the button held, and x and y then follow, so that the button is released
// where the mouse is. Nothing is painted in between.
static void drag(void) {
    int x = (int)any(width), y = (int)any(height);
    mouse(FENLOW_MOUSE_MOVE, 0, x, y);
    mouse(FENLOW_MOUSE_DOWN, 1, x, y);
    if (any(2)) mouse(FENLOW_MOUSE_MOVE, 1, x = (int)any(width), y = (int)any(height));
    mouse(FENLOW_MOUSE_UP, 1, x, y);
    if (!any(4)) mouse(FENLOW_MOUSE_DOUBLE_CLICK, 1, x, y);
}
// The only place that gives the view a heartbeat or paints it. All other steps meet whatever the
// last ones have left undone.
static void paint(void) {
    const struct fenlow_view_heartbeat beat = {FENLOW_VIEW_HEARTBEAT};
    const struct fenlow_view_render render = {FENLOW_VIEW_RENDER, NULL, 1, {0, 0, width, height}};
    fenlow->FenlowProcX(view, &beat);
    fenlow->FenlowProcX(view, &render);
}
// The page gets the state as a number, so its own choices can follow from the seed, too. Names
// have to be ASCII and short: `change(4294967295)` takes 18 of the 64 places.
static void call(const char* function) {
    char text[64];
    char16_t wide[64];
    const int length = snprintf(text, sizeof text, "%s(%u)", function, state);
    for (int i = 0; i < length; ++i) wide[i] = (char16_t)text[i];
    fenlow_value answer;
    fenlow->ValueInit(&answer);
    fenlow->FenlowEval(view, wide, (uint32_t)length, &answer);
    fenlow->ValueClear(&answer);
}

int main(int count, char** words) {
    if (count != 4) return fprintf(stderr, "reader PAGE SEED STEPS\n"), 2;
    fenlow = FenlowAPI();
    // The factor spreads small seeds over all bits, and the last bit keeps the state from being 0.
    state = (unsigned)atoi(words[2]) * 2654435761u | 1;
    const struct fenlow_view_create create = {.code = FENLOW_VIEW_CREATE};
    const struct fenlow_view_size size = {FENLOW_VIEW_SIZE, width, height, pixels, width * 4};
    const struct fenlow_view_focus focus = {FENLOW_VIEW_FOCUS, 1};
    char16_t page[1000] = {0};
    // Stops at 999 so that a zero is left at the end. Only ASCII paths come through unchanged.
    for (size_t i = 0; i < strlen(words[1]) && i < 999; ++i) page[i] = (char16_t)words[1][i];
    fenlow->FenlowProcX(view, &create);
    fenlow->FenlowProcX(view, &size);
    fenlow->FenlowLoadFile(view, page);
    for (int i = 0; i < 9; ++i) paint();
    fenlow->FenlowProcX(view, &focus);
    call("write");
    paint();

    // Escape, enter, tab, backspace, delete, the arrows, page up and down, home and end; A, Z, C, V, X; shift and space
    static const uint32_t keys[] = {256, 257, 258, 259, 261, 262, 263, 264, 265, 266, 267, 268, 269, 65, 90, 67, 86, 88, 340, 32};
    static const uint32_t letters[] = {'a', ' ', '-', '<', '1', '.', '\t', 13, 0x301, 0x5D0, 0x4E2D, 0x200D, 0x202E, 0x1F600};
    for (int steps = atoi(words[3]); steps; --steps) {
        // Of 20 steps, about 10 are keys, 3 letters, 2 drags, 3 changes by the script and 1 a
        // painting. The last one calls `write` in one of ten cases, so once in 200 steps.
        const unsigned what = any(20);
        if (what < 10)
            key(keys[any(sizeof keys / sizeof *keys)], any(2) ? 0 : any(8));
        else if (what < 13)
            letter(letters[any(sizeof letters / sizeof *letters)]);
        else if (what < 15)
            drag();
        else if (what < 18)
            call("change");
        else if (what < 19)
            paint();
        else if (!any(10))
            call("write");
    }
    paint();
    const struct fenlow_view_destroy destroy = {FENLOW_VIEW_DESTROY};
    fenlow->FenlowProcX(view, &destroy);
}
