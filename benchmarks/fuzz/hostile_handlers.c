// Handlers that destroy what they are called for: every event with every deed, in a view without a window, each in a
// process of its own. Prints those that crash or hang.
//   ninja -C build/release hostile_handlers && build/release/bin/hostile_handlers [CORES]
//   gdb --args build/release/bin/hostile_handlers EVENT DEED     one of them, by its numbers, with what the page prints
#include "fenlow.h"

#include <malloc.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

// `row` is the height that the page's style gives to the children of the body, so the two have to
// change together. `height` is 17 of them.
enum { width = 400, height = 340, row = 20, seconds = 20 };
// Escape has the smallest number here. `press` relies on it to tell keys that write a character
// from those that do not.
enum { escape = 256, enter = 257, tab = 258, down = 264, menu = 348 };  // keys

// clang-format off
static const char* const events[] = {
    "mousedown", "mouseup", "click", "dblclick", "mousemove", "mouseenter", "mouseleave", "mouseidle", "wheel",
    "mousedragrequest", "focus", "focusin", "focusout", "blur", "keydown", "keypress", "keyup", "scroll",
    "scrollanimationend", "popupready", "popupdismissing", "popupdismissed", "tooltiprequest", "change", "input",
    "submit", "expand", "collapse", "contentchange", "statechange", "visualstatechange", "sizechange", "animationstart",
    "animationend", "transitionend", "load",
    // Functions that their elements are asked by:
    "onsizechanging", "paintBackground", "paintContent", "paintOutline", "isPointInside"};
// clang-format on

static const char* const deeds[] = {
    "target.remove()",
    "target.detach()",
    "target.parentElement.remove()",
    "target.outerHTML = '<b>new</b>'",
    "target.innerHTML = ''",
    "target.value = 'new'",
    "target.replaceWith(document.createElement('p'))",
    "target.setAttribute('type', 'checkbox')",
    "target.setAttribute('style', 'behavior: none; display: inline')",
    "target.setAttribute('style', 'behavior: edit')",
    "target.setAttribute('contenteditable', 'true')",
    "target.state.disabled = true",
    "target.state.capture(true)",
    "target.takeOff({x: 9, y: 9})",
    "target.closest('form, div, body').setAttribute('style', 'display: none')",
    "document.body.append(target)",
    "document.body.innerHTML = ''",
    "document.body.remove()",
    "document.head.innerHTML = '<style>* { behavior: none; overflow: visible; position: static }</style>'",
    "document.querySelectorAll('input, select, textarea, frame').forEach(e => e.remove())",
    "document.querySelectorAll('*').forEach(e => e.style.display = 'none')",
    "document.querySelector('#menu').remove()",
    "document.querySelector('#first').popup(document.querySelector('#menu'))",
    "document.querySelector('select').innerHTML = '<option>new'",
    "Window.this.load('data:text/html,<p>new')",
    "Window.this.focus = document.querySelector('#second')",
    "Window.this.focus = null",
    "Window.this.eventsRoot = target",
    "Window.this.update()"};

// A format with three places: the deed, then the event twice. Any percent sign in it would have to
// be doubled. Each element gets the handler as a listener and as a function of the same name, so
// that what is asked and not sent is reached, too. Many deeds cause their own event again; the
// count of three for the whole page ends that.
static const char page[] =
    "<html><head><style>"
    "  body { margin: 0 } body > * { display: block; height: 20px; overflow: auto } menu { display: none }"
    "  #first { transition: all 10ms } #first:hover { width: 300px }"
    "  @keyframes fade { from { opacity: 0 } } #first:active { animation: fade 10ms }"
    "</style></head><body>"
    "<div id=first title=tip><span>one</span></div><input><input id=second><input type=checkbox><input type=number>"
    "<select><option>1<option>2</select><select size=3><option>1<option>2</select><div><p>1<p>2<p>3</div>"
    "<details><summary>more</summary>text</details>"
    "<textarea>text</textarea><htmlarea>text</htmlarea><plaintext>text</plaintext>"
    "<frame src='data:text/html,<input>'></frame><menu class=popup id=menu><li>1</li><li>2</li></menu>"
    "<form><button type=submit>send</button></form>"
    "<script>"
    "  let calls = 0;"
    "  const handler = ({target}) => { if (target && calls++ < 3) { %s } };"
    "  for (const e of [document, ...document.querySelectorAll('body *')]) {"
    "    e.on('%s', handler); e['%s'] = () => handler({target: e}) }"
    "</script>";

static const struct api_table* fenlow;
static void* const view = &fenlow;  // any address of the host's
static int is_quiet = 1;

// Goes to the error output, which is not buffered, so what the page said last is seen even if the
// process dies right after it.
static void print(void* tag, uint32_t subsystem, uint32_t severity, const char16_t* text, uint32_t length) {
    (void)tag, (void)subsystem, (void)severity;
    for (uint32_t i = 0; i < length && !is_quiet; ++i) fputc(text[i] < 128 ? text[i] : '?', stderr);
}

// Each frame gives timers and animations two more milliseconds: 250 of them are at least half a
// second, and a transition of 10 ms is over after a few.
static void show_frames(int count) {
    while (count--) {
        fenlow->FenlowProcX(view, &(struct fenlow_view_heartbeat){FENLOW_VIEW_HEARTBEAT});
        fenlow->FenlowProcX(view, &(struct fenlow_view_render){FENLOW_VIEW_RENDER, NULL, 1, {0, 0, width, height}});
        usleep(2000);
    }
}

// A frame follows each event, so that what a handler has destroyed is met by layout and painting
// before the next event comes.
static void mouse(uint32_t event, uint32_t buttons, int x, int y) {
    fenlow->FenlowProcX(view, &(struct fenlow_view_mouse){FENLOW_VIEW_MOUSE, event, buttons, 0, x, y});
    show_frames(1);
}

// An `a` is pressed, written and released; an arrow or escape only pressed and released.
static void press(uint32_t key) {
    fenlow->FenlowProcX(view, &(struct fenlow_view_key){FENLOW_VIEW_KEY, FENLOW_KEY_DOWN, key, 0});
    if (key < escape)
        fenlow->FenlowProcX(view, &(struct fenlow_view_key){FENLOW_VIEW_KEY, FENLOW_KEY_CHARACTER, key, 0});
    fenlow->FenlowProcX(view, &(struct fenlow_view_key){FENLOW_VIEW_KEY, FENLOW_KEY_UP, key, 0});
    show_frames(1);
}

// Goes down the page and does the same in each row, whatever the handlers have left there. It
// never asks the page where something is.
static void use_page(void) {
    mouse(FENLOW_MOUSE_MOVE, 0, 10, row / 2);
    mouse(FENLOW_MOUSE_MOVE, 0, 12, row / 2);
    show_frames(250);  // long enough for a tooltip
    // The middle of each row: 10, 30 and so on to 330.
    for (int y = row / 2; y < height; y += row) {
        mouse(FENLOW_MOUSE_MOVE, 0, 10, y);
        mouse(FENLOW_MOUSE_DOWN, 1, 10, y);
        // Drags into the next row and comes back to release the button, so this can be a drag as
        // well as a click. A plain click and a double click follow.
        mouse(FENLOW_MOUSE_MOVE, 1, 60, y + row);
        mouse(FENLOW_MOUSE_UP, 1, 10, y);
        mouse(FENLOW_MOUSE_DOWN, 1, 10, y);
        mouse(FENLOW_MOUSE_UP, 1, 10, y);
        mouse(FENLOW_MOUSE_DOUBLE_CLICK, 1, 10, y);
        press('a');
        press(down);
        mouse(FENLOW_MOUSE_WHEEL, 0xff88, 10, y);
        // In turns: y = 10 is row 0 and gets escape, y = 30 is row 1 and gets enter.
        press(y / row % 2 ? enter : escape);
        press(tab);
    }
    show_frames(20);
}

// One event with one deed from creation to destruction. It changes limits and the allocator of the
// whole process, so it is meant to be called once in each.
static void run(int event, int deed) {
    static uint32_t pixels[width * height];
    // The deed and twice the event have to fit into these 200: `length` is what snprintf wanted to
    // write, not what it had room for. The longest deeds have about a hundred characters.
    char text[sizeof page + 200];
    const int length = snprintf(text, sizeof text, page, deeds[deed], events[event], events[event]);
    // Ends who computes without end. The alarm in the next line ends who sleeps or waits without
    // end, which takes no processor time. Both do it by a signal, which the parent sees.
    setrlimit(RLIMIT_CPU, &(struct rlimit){seconds, seconds});
    alarm(10 * seconds);      // others may be at work, too
    // The C library then fills freed memory with this byte, so that a pointer read from there
    // leads nowhere. It has to come before the engine allocates anything.
    mallopt(M_PERTURB, 165);  // whoever uses freed memory is seen
    fenlow = FenlowAPI();
    fenlow->FenlowSetupDebugOutput(NULL, NULL, print);
    fenlow->FenlowProcX(view, &(struct fenlow_view_create){FENLOW_VIEW_CREATE, 0, NULL});
    fenlow->FenlowProcX(view, &(struct fenlow_view_size){FENLOW_VIEW_SIZE, width, height, pixels, width * 4});
    fenlow->FenlowLoadHtml(view, text, (uint32_t)length, u"http://localhost/");
    fenlow->FenlowProcX(view, &(struct fenlow_view_focus){FENLOW_VIEW_FOCUS, 1});
    use_page();
    // The handlers for losing the focus get a last turn while the view still exists.
    fenlow->FenlowProcX(view, &(struct fenlow_view_focus){FENLOW_VIEW_FOCUS, 0});
    fenlow->FenlowProcX(view, &(struct fenlow_view_destroy){FENLOW_VIEW_DESTROY});
}

int main(int count, char** words) {
    enum { event_count = sizeof events / sizeof *events, deed_count = sizeof deeds / sizeof *deeds };
    // The place of a process is its event times the number of deeds plus its deed. With 29 deeds,
    // place 100 is event 3, `dblclick`, with deed 13, `takeOff`. These are the numbers that are
    // printed and that the command line takes.
    static pid_t processes[event_count * deed_count];
    if (count > 2) {
        is_quiet = 0;
        // In this process itself, so that a debugger is there when it crashes.
        run(atoi(words[1]) % event_count, atoi(words[2]) % deed_count);
        return 0;
    }
    const long cores = count > 1 ? atoi(words[1]) : sysconf(_SC_NPROCESSORS_ONLN);
    int failed = 0;
    // Starts processes while there are cores for them, and waits for one only when all are taken
    // or nothing is left to start. It ends when the last of them has ended.
    for (int i = 0, running = 0; i < event_count * deed_count || running;) {
        if (i < event_count * deed_count && running < cores) {
            if (!(processes[i] = fork())) {
                run(i / deed_count, i % deed_count);
                // The child must not go on with the loop, or it would start processes of its own.
                _exit(0);
            }
            ++i, ++running;
            continue;
        }
        int status, which = 0;
        const pid_t ended = wait(&status);
        --running;
        // Zero means that it came to its end. Anything else is a signal, from a crash or from a
        // limit, or an exit of its own, as a sanitizer may do.
        if (!status) continue;
        while (processes[which] != ended) ++which;
        printf("%d %d  %s: %s: %s\n", which / deed_count, which % deed_count, events[which / deed_count],
               deeds[which % deed_count], WIFSIGNALED(status) ? strsignal(WTERMSIG(status)) : "error");
        fflush(stdout);
        ++failed;
    }
    printf("%d of %d fail\n", failed, event_count * deed_count);
    // Not the number itself, as a shell sees only the lowest eight bits of it: 256 failures would
    // look like none.
    return failed != 0;
}
