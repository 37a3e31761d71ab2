// A small application for notes. Its pages hold all that people see and do; this program opens the window, says where
// the notes lie, and reports what goes wrong. With the name of a PNG file it needs no display: it draws the first
// picture of the window.
#include "fenlow.h"

#include <iconv.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

static const struct api_table* fenlow;

// ---- Where the notes lie: in the file that NOTES_FILE names, or else where the desktop wants the data of programs.

static int find_notes(char* path, size_t size) {
    const char *named = getenv("NOTES_FILE"), *data = getenv("XDG_DATA_HOME"), *home = getenv("HOME");
    int length = -1;
    if (named)
        length = snprintf(path, size, "%s", named);
    else if (data && *data == '/')
        length = snprintf(path, size, "%s/fenlow-notes/notes.db", data);
    else if (home)
        length = snprintf(path, size, "%s/.local/share/fenlow-notes/notes.db", home);
    return length > 0 && (size_t)length < size;
}

// Scripts read it as the variable `notesFile`. It must be UTF-8, as all texts that the engine gets.
static int tell_scripts(const char* path) {
    char16_t text[4096];
    char *from = (char*)path, *to = (char*)text;
    size_t left = strlen(path), room = sizeof text;
    const iconv_t converter = iconv_open("UTF-16LE", "UTF-8");
    const int is_whole = iconv(converter, &from, &left, &to, &room) != (size_t)-1;
    iconv_close(converter);
    if (!is_whole) return 0;
    fenlow_value value;
    fenlow->ValueInit(&value);
    fenlow->ValueStringDataSet(&value, text, (uint32_t)((char16_t*)to - text), 0);
    fenlow->FenlowSetVariable(NULL, "notesFile", &value);
    fenlow->ValueClear(&value);
    return 1;
}

// ---- Messages of the engine and of scripts

static void print_message(void* unused, uint32_t subsystem, uint32_t severity, const char16_t* text, uint32_t length) {
    (void)unused, (void)subsystem;
    static const char* const kinds[] = {"", "warning: ", "error: "};
    fputs(kinds[severity < 3 ? severity : 2], stderr);
    for (uint32_t i = 0; i < length; ++i) fputc(text[i] < 128 ? (int)text[i] : '?', stderr);
    if (!length || text[length - 1] != u'\n') fputc('\n', stderr);
}

// ---- Without a display

static void write_file(void* file, const uint8_t* bytes, uint32_t size) { fwrite(bytes, 1, size, file); }

static int draw_into(const char* name) {
    enum { width = 900, height = 560 };
    static uint32_t pixels[width * height];
    const fenlow_window window = pixels;  // any address names a view without a window
    const struct fenlow_view_create create = {.code = FENLOW_VIEW_CREATE};
    const struct fenlow_view_size size = {FENLOW_VIEW_SIZE, width, height, pixels, width * 4};
    const struct fenlow_view_heartbeat heartbeat = {FENLOW_VIEW_HEARTBEAT};
    const struct fenlow_view_render render = {FENLOW_VIEW_RENDER, NULL, 0, {0, 0, width, height}};
    const struct fenlow_view_destroy destroy = {FENLOW_VIEW_DESTROY};
    fenlow->FenlowProcX(window, &create);
    fenlow->FenlowProcX(window, &size);
    int is_written = fenlow->FenlowLoadFile(window, u"" PAGES "/index.html");
    fenlow->FenlowProcX(window, &heartbeat);
    fenlow->FenlowProcX(window, &render);

    const struct graphics_api_table* drawing = fenlow->FenlowGraphicsAPI();
    fenlow_image* image = NULL;
    FILE* file = fopen(name, "wb");
    is_written = is_written && file && drawing->ImageCreateFromPixmap(&image, width, height, 0, pixels) == 0 &&
                 drawing->ImageSave(image, write_file, file, 1, 0) == 0;
    if (image) drawing->ImageRelease(image);
    if (file && fclose(file)) is_written = 0;
    fenlow->FenlowProcX(window, &destroy);
    return is_written;
}

int main(int count, char** arguments) {
    char path[4096];
    fenlow = FenlowAPI();
    fenlow->FenlowSetupDebugOutput(NULL, NULL, print_message);
    if (!find_notes(path, sizeof path)) return fprintf(stderr, "There is no folder for the notes.\n"), 1;
    if (!tell_scripts(path)) return fprintf(stderr, "The name of the folder for the notes isn't UTF-8.\n"), 1;
    fenlow->FenlowSetOption(NULL, FENLOW_SCRIPT_FEATURES, 1);  // files that people drop into the window
    if (count > 1) return draw_into(arguments[1]) ? 0 : 1;

    const fenlow_window window = fenlow->FenlowCreateWindow(FENLOW_MAIN_WINDOW, NULL, NULL, NULL, NULL);
    if (!window || !fenlow->FenlowLoadFile(window, u"" PAGES "/index.html"))
        return fprintf(stderr, "The window can't be opened.\n"), 1;
    return (int)fenlow->FenlowExec(FENLOW_RUN, 0, 0);
}
