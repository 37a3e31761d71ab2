// A C program with a page for its interface. With the name of a PNG file, it needs no display: it clicks by itself, and
// writes the last frame into that file.
#include "fenlow.h"

#include <stdio.h>

static const struct api_table* fenlow;
static fenlow_element* found;  // by `find`

static fenlow_bool take_first(fenlow_element* element, void* parameter) {
    (void)parameter;
    found = element;
    return 1;
}

static fenlow_element* find(fenlow_window window, const char* selector) {
    fenlow_element* page = NULL;
    found = NULL;
    fenlow->FenlowGetRootElement(window, &page);
    fenlow->FenlowSelectElements(page, selector, take_first, NULL);
    return found;
}

// The page's script calls this function by the name "greet".
static void greet(void* tag, uint32_t count, const fenlow_value* arguments, fenlow_value* out) {
    (void)tag, (void)count, (void)arguments;
    static const char16_t text[] = u"Hello from C!";
    fenlow->ValueStringDataSet(out, text, sizeof text / sizeof *text - 1, 0);
}

// Everything that happens to the button comes here first.
static fenlow_bool on_button(void* window, fenlow_element* button, uint32_t group, void* record) {
    static unsigned clicks;
    (void)button;
    if (group != FENLOW_MOUSE || ((struct fenlow_mouse_event*)record)->code != FENLOW_MOUSE_CLICK) return 0;
    char text[40];
    const int length = snprintf(text, sizeof text, "Clicks that C has counted: %u", ++clicks);
    fenlow->FenlowSetElementHtml(find(window, "#clicks"), text, (uint32_t)length, FENLOW_REPLACE_CONTENT);
    return 1;
}

static int load_page(fenlow_window window) {
    fenlow_value function;
    fenlow->ValueInit(&function);
    fenlow->ValueNativeFunctorSet(&function, greet, NULL, NULL);
    fenlow->FenlowSetVariable(NULL, "greet", &function);
    fenlow->ValueClear(&function);
    if (!fenlow->FenlowLoadFile(window, u"" PAGE)) return 0;
    return fenlow->FenlowAttachEventHandler(find(window, "#count"), on_button, window) == FENLOW_OK;
}

static void write_file(void* file, const uint8_t* bytes, uint32_t size) { fwrite(bytes, 1, size, file); }

static int draw_into(const char* name) {
    enum { width = 480, height = 300 };
    static uint32_t pixels[width * height];
    const fenlow_window window = pixels;  // any address names a view without a window
    const struct fenlow_view_create create = {.code = FENLOW_VIEW_CREATE};
    const struct fenlow_view_size size = {FENLOW_VIEW_SIZE, width, height, pixels, width * 4};
    const struct fenlow_view_heartbeat heartbeat = {FENLOW_VIEW_HEARTBEAT};
    fenlow->FenlowProcX(window, &create);
    fenlow->FenlowProcX(window, &size);
    if (!load_page(window)) return 0;

    fenlow_rect button;
    fenlow->FenlowGetElementLocation(find(window, "#count"), &button, FENLOW_BORDER_BOX | FENLOW_FROM_VIEW);
    struct fenlow_view_mouse mouse = {.code = FENLOW_VIEW_MOUSE, .buttons = 1, .x = button.left + 9, .y = button.top + 9};
    for (int i = 0; i < 3; ++i) {
        static const uint32_t events[] = {FENLOW_MOUSE_MOVE, FENLOW_MOUSE_DOWN, FENLOW_MOUSE_UP};
        mouse.event = events[i];
        fenlow->FenlowProcX(window, &mouse);
    }
    fenlow->FenlowProcX(window, &heartbeat);
    const struct fenlow_view_render render = {FENLOW_VIEW_RENDER, NULL, 0, {0, 0, width, height}};
    fenlow->FenlowProcX(window, &render);

    const struct graphics_api_table* drawing = fenlow->FenlowGraphicsAPI();
    fenlow_image* image = NULL;
    FILE* file = fopen(name, "wb");
    const int is_written = file && drawing->ImageCreateFromPixmap(&image, width, height, 0, pixels) == 0 &&
                           drawing->ImageSave(image, write_file, file, 1, 0) == 0;
    if (image) drawing->ImageRelease(image);
    if (file) fclose(file);
    const struct fenlow_view_destroy destroy = {FENLOW_VIEW_DESTROY};
    fenlow->FenlowProcX(window, &destroy);
    return is_written;
}

int main(int count, char** arguments) {
    fenlow = FenlowAPI();
    if (count > 1) return draw_into(arguments[1]) ? 0 : 1;
    const fenlow_rect frame = {100, 100, 580, 400};
    const fenlow_window window = fenlow->FenlowCreateWindow(FENLOW_MAIN_WINDOW, &frame, NULL, NULL, NULL);
    if (!window || !load_page(window)) return fprintf(stderr, "The window can't be opened.\n"), 1;
    return (int)fenlow->FenlowExec(FENLOW_RUN, 0, 0);
}
