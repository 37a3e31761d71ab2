// Runs each line of its input as a script of a page, so that these meet all classes that pages have.
// hostile_scripts.py --page builds it against the shared library, as hosts do.
#include "fenlow.h"

#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/resource.h>
#include <sys/time.h>
#include <unistd.h>

// Keeps one view for the whole run: it is created, given a size and a pixel buffer, loaded with
// the markup and shown for five frames. Then each line of standard input is evaluated in it and
// followed by a heartbeat and a render. The page is not loaded again in between, so what one
// script changes is still there for the next.
enum { width = 400, height = 300 };

static const char markup[] =
    "<body><style> #a { transition: all 5ms } .b { aspect: by_style } li:hover { color: red } </style>"
    "<p id=a title=a>a <b>b</b> <i>c</i></p><input value=a><input type=number><select><option>1<option>2</select>"
    "<textarea>a</textarea><ul "
    "class=b><li>1</li><li>2</li></ul><canvas></canvas><details><summary>a</summary>b</details>"
    "<htmlarea><p>a</p></htmlarea><iframe srcdoc='<p>a<input>'></iframe><table><tr><td>1<td>2</table>";

static const struct api_table* fenlow;
// Serves only to tell the view apart in the calls; nothing here reads through it.
static void* const view = &fenlow;  // any address of the host's

static void print(void* tag, uint32_t subsystem, uint32_t severity, const char16_t* text, uint32_t length) {
    (void)tag, (void)subsystem, (void)severity;
    // The length bounds the text, not a terminator. Units from 128 up become question marks, so
    // the output stays ASCII.
    for (uint32_t i = 0; i < length; ++i) fputc(text[i] < 128 ? text[i] : '?', stderr);
}

static void show_frame(void) {
    fenlow->FenlowProcX(view, &(struct fenlow_view_heartbeat){FENLOW_VIEW_HEARTBEAT});
    fenlow->FenlowProcX(view, &(struct fenlow_view_render){FENLOW_VIEW_RENDER, NULL, 1, {0, 0, width, height}});
}

int main(int count, char** words) {
    static uint32_t pixels[width * height];
    static char line[1 << 20];
    static char16_t wide[1 << 20];
    setrlimit(RLIMIT_CORE, &(struct rlimit){0, 0});
    fenlow = FenlowAPI();
    fenlow->FenlowSetupDebugOutput(NULL, NULL, print);
    fenlow->FenlowProcX(view, &(struct fenlow_view_create){FENLOW_VIEW_CREATE, 0, NULL});
    fenlow->FenlowProcX(view, &(struct fenlow_view_size){FENLOW_VIEW_SIZE, width, height, pixels, width * 4});
    fenlow->FenlowLoadHtml(view, markup, sizeof markup - 1, u"http://localhost/");
    for (int i = 0; i < 5; ++i) show_frame();
    // A line that does not fit continues as the next script, so wide, with as many units, cannot
    // overflow.
    while (fgets(line, sizeof line, stdin)) {
        uint32_t length = 0;
        // The cast keeps byte 0xE9 as unit 0x00E9 where char is signed; UTF-8 is not decoded.
        for (const char* c = line; *c && *c != '\n'; ++c) wide[length++] = (unsigned char)*c;
        const struct itimerval far_too_late = {.it_value = {10}};  // of processor time: SIGPROF ends the process
        // Armed anew for each line, so the ten seconds cover one script and its frame, not the
        // run.
        setitimer(ITIMER_PROF, &far_too_late, NULL);
        fenlow_value answer;
        fenlow->ValueInit(&answer);
        fenlow->FenlowEval(view, wide, length, &answer);
        fenlow->ValueClear(&answer);
        show_frame();
        // Written without a buffer, so the dot is out even if the next script ends the process.
        if (write(STDOUT_FILENO, ".", 1) < 0) return 1;  // so many are done
    }
    fenlow->FenlowProcX(view, &(struct fenlow_view_destroy){FENLOW_VIEW_DESTROY});
    return 0;
}
