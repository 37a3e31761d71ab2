// window PAGE: shows a page in a window until that is closed, and prints what its scripts write to the console.
#include "fenlow.h"

#include <stdio.h>

static void print(void* unused, uint32_t subsystem, uint32_t severity, const char16_t* text, uint32_t length) {
    (void)unused, (void)subsystem, (void)severity;
    for (uint32_t i = 0; i < length; ++i) putchar(text[i] < 128 ? (int)text[i] : '?');
    if (!length || text[length - 1] != u'\n') putchar('\n');
}

int main(int count, char** words) {
    char16_t page[4096] = {0};
    if (count != 2) return fputs("usage: window PAGE\n", stderr), 1;
    for (size_t i = 0; words[1][i] && i + 1 < sizeof page / sizeof *page; ++i) page[i] = (unsigned char)words[1][i];
    const struct api_table* const fenlow = FenlowAPI();
    fenlow->FenlowSetupDebugOutput(NULL, NULL, print);
    const fenlow_window window = fenlow->FenlowCreateWindow(FENLOW_MAIN_WINDOW, NULL, NULL, NULL, NULL);
    if (!window || !fenlow->FenlowLoadFile(window, page)) return 1;
    return (int)fenlow->FenlowExec(FENLOW_RUN, 0, 0);
}
