// A C program that shows a form, and prints what people have filled in as soon as the page's script is content with it.
#include "fenlow.h"

#include <limits.h>
#include <locale.h>
#include <stdio.h>
#include <uchar.h>

static const struct api_table* fenlow;

// Lists and numbers have a text, too.
static void print(const fenlow_value* value) {
    fenlow_value text;
    const char16_t* c = NULL;
    uint32_t length = 0;
    fenlow->ValueInit(&text);
    fenlow->ValueCopy(&text, value);
    fenlow->ValueToString(&text, 0);
    fenlow->ValueStringData(&text, &c, &length);
    mbstate_t state = {0};
    for (uint32_t i = 0; i < length; ++i) {
        char bytes[MB_LEN_MAX];
        const size_t count = c16rtomb(bytes, c[i], &state);
        if (count != (size_t)-1) fwrite(bytes, 1, count, stdout);
    }
    fenlow->ValueClear(&text);
}

static fenlow_bool print_field(void* unused, const fenlow_value* name, const fenlow_value* value) {
    (void)unused;
    print(name), printf(": "), print(value), printf("\n");
    return 1;
}

// A script that isn't content has marked the event: its code is another one then.
static fenlow_bool on_form(void* unused, fenlow_element* form, uint32_t group, void* record) {
    (void)unused, (void)form;
    // The form isn't a stop of the tab key: that is who hears of the focus.
    if (group == FENLOW_SUBSCRIPTION) return *(uint32_t*)record = FENLOW_BEHAVIOR_EVENT, 1;
    const struct fenlow_behavior_event* event = record;
    if (group != FENLOW_BEHAVIOR_EVENT || event->code != FENLOW_SUBMIT) return 0;
    fenlow->ValueEnumElements(&event->data, print_field, NULL);
    fflush(stdout);
    return 1;
}

static fenlow_bool listen(fenlow_element* form, void* unused) {
    (void)unused;
    return fenlow->FenlowAttachEventHandler(form, on_form, NULL) == FENLOW_OK;
}

int main(void) {
    setlocale(LC_CTYPE, "C.UTF-8");
    fenlow = FenlowAPI();
    const fenlow_rect frame = {100, 100, 560, 480};
    const fenlow_window window = fenlow->FenlowCreateWindow(FENLOW_MAIN_WINDOW, &frame, NULL, NULL, NULL);
    fenlow_element* page = NULL;
    if (!window || !fenlow->FenlowLoadFile(window, u"" PAGE))
        return fprintf(stderr, "The window can't be opened.\n"), 1;
    fenlow->FenlowGetRootElement(window, &page);
    fenlow->FenlowSelectElements(page, "form", listen, NULL);
    return (int)fenlow->FenlowExec(FENLOW_RUN, 0, 0);
}
