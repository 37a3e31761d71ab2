// picture PAGE OUTPUT.png --size WxH [--timings]: draws a page into a picture, by the C interface alone and without
// anything that an embedding program wouldn't do. With --timings it prints lines "name milliseconds": the processor
// time of each step when everything is warm, the middle one of 15 runs or of as many as a number behind it says.
#include "fenlow.h"

#include <fcntl.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

enum { warming_runs = 2, most_runs = 15 };

static const struct api_table* fenlow;
static const char view_name;  // any address names a view without a window
static const fenlow_window view = (fenlow_window)&view_name;
static int width, height, timed_runs = most_runs;
static uint32_t* pixels;
static void* markup;
static size_t markup_size;

static void handle_changes(void) {
    const struct fenlow_view_heartbeat heartbeat = {FENLOW_VIEW_HEARTBEAT};
    fenlow->FenlowProcX(view, &heartbeat);
}

static void load(int run) {
    (void)run;
    if (!fenlow->FenlowLoadHtml(view, markup, (uint32_t)markup_size, NULL)) exit(1);
    handle_changes();
}

static void paint(int run) {
    (void)run;
    const struct fenlow_view_render render = {FENLOW_VIEW_RENDER, NULL, 0, {0, 0, width, height}};
    fenlow->FenlowProcX(view, &render);
}

static void set_width(int new_width) {
    const struct fenlow_view_size size = {FENLOW_VIEW_SIZE, new_width, height, pixels, width * 4};
    fenlow->FenlowProcX(view, &size);
    handle_changes();
}

static void change_width(int run) { set_width(705 + run * 7 % 60); }

static fenlow_bool keep_first(fenlow_element* found, void* out) {
    *(fenlow_element**)out = found;
    return 1;
}

static void change_text(int run) {
    static fenlow_element *root, *text;
    if (!text) {
        fenlow->FenlowGetRootElement(view, &root);
        fenlow->FenlowSelectElements(root, "#bench-text", keep_first, &text);
        if (!text || fenlow->Fenlow_UseElement(text)) exit(1);
    }
    const char16_t* const words = run % 2 ? u"A changed text of another length" : u"Short";
    fenlow->FenlowSetElementText(text, words, run % 2 ? 32 : 5);
    handle_changes();
}

// A function of its own: who counts instructions tells the steps apart by its calls.
static __attribute__((noinline)) double processor_ms(void) {
    struct timespec t;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
    return (double)t.tv_sec * 1e3 + (double)t.tv_nsec / 1e6;
}

static int compare(const void* a, const void* b) {
    const double difference = *(const double*)a - *(const double*)b;
    return (difference > 0) - (difference < 0);
}

static void measure(const char* name, void (*step)(int run)) {
    double times[most_runs];
    for (int run = -warming_runs; run < timed_runs; ++run) {
        const double start = processor_ms();
        step(run + warming_runs);
        if (run >= 0) times[run] = processor_ms() - start;
    }
    qsort(times, (size_t)timed_runs, sizeof *times, compare);
    printf("%s %.3f\n", name, times[timed_runs / 2]);
}

static int map_page(const char* name) {
    const int file = open(name, O_RDONLY | O_CLOEXEC);
    struct stat page;
    if (file < 0 || fstat(file, &page)) return 0;
    markup_size = (size_t)page.st_size;
    markup = mmap(NULL, markup_size, PROT_READ, MAP_PRIVATE | MAP_POPULATE, file, 0);
    close(file);
    return markup != MAP_FAILED;
}

static void write_file(void* file, const uint8_t* bytes, uint32_t size) { fwrite(bytes, 1, size, file); }

// The page is drawn there at once: it needs no pixels of ours, and no copy of them.
static int save(const char* name) {
    const struct graphics_api_table* drawing = fenlow->FenlowGraphicsAPI();
    fenlow_element* page;
    fenlow_image* image = NULL;
    FILE* file = fopen(name, "wb");
    if (!file || fenlow->FenlowGetRootElement(view, &page) || drawing->ImageCreateFromElement(&image, page)) return 0;
    const int is_saved = !drawing->ImageSave(image, write_file, file, 1, 0);
    drawing->ImageRelease(image);
    return !fclose(file) && is_saved;
}

int main(int count, char** words) {
    if (count < 5 || sscanf(words[4], "%dx%d", &width, &height) != 2 || !map_page(words[1])) {
        fputs("usage: picture PAGE OUTPUT.png --size WxH [--timings [RUNS]]\n", stderr);
        return 1;
    }
    fenlow = FenlowAPI();
    const struct fenlow_view_create create = {.code = FENLOW_VIEW_CREATE};
    fenlow->FenlowProcX(view, &create);
    set_width(width);
    const int is_timed = count > 5;
    if (count > 6) timed_runs = atoi(words[6]);
    if (timed_runs < 1 || timed_runs > most_runs) return 1;
    load(0);
    if (!is_timed) munmap(markup, markup_size);
    if (!save(words[2])) return 1;
    if (!is_timed) return 0;

    pixels = calloc((size_t)width * (size_t)height, sizeof *pixels);
    set_width(width);
    measure("load", load);
    measure("paint", paint);
    measure("relayout_width", change_width);
    set_width(width);
    measure("relayout_text", change_text);
    return 0;
}
