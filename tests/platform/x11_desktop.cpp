/*
 * Gives tests a private X server, a simulated user and helper processes. The constructor starts
 * Xvfb, learns its display number through a pipe and puts it into DISPLAY, where the engine and
 * later child processes find it; then it opens a second connection for the user and, if wanted,
 * waits for openbox to manage windows. Input goes through the XTest extension, so it reaches the
 * engine as events from the server. Tests then let the engine handle them with wait_until() or
 * pump_for(), which run its event loop on the calling thread.
 */
#include "tests/platform/x11_desktop.h"

#include "foundation/dispatch.h"

#include <gtest/gtest.h>

#include <X11/extensions/XTest.h>

#include <fcntl.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <csignal>

namespace tests {

child_process::child_process(const std::vector<std::string>& command) {
    std::vector<char*> arguments;
    // The pointers refer to the caller's strings, which outlive the spawn call. The list must end
    // with a null pointer.
    for (const std::string& a : command) arguments.push_back(const_cast<char*>(a.c_str()));
    arguments.push_back(nullptr);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    for (int output : {1, 2}) posix_spawn_file_actions_addopen(&actions, output, "/dev/null", O_WRONLY, 0);
    EXPECT_EQ(posix_spawnp(&id_, arguments[0], &actions, nullptr, arguments.data(), environ), 0) << command[0];
    posix_spawn_file_actions_destroy(&actions);
}

child_process::~child_process() {
    // A window manager that is just starting may miss the first signal.
    constexpr int patience_ms = 2000;
    kill(id_, SIGTERM);
    for (int i = 0; i < patience_ms; ++i) {
        // The result is 0 while the child runs, its id once it has ended, and -1 on an error, so
        // anything but 0 ends the wait.
        if (waitpid(id_, nullptr, WNOHANG)) return;
        usleep(1000);
    }
    kill(id_, SIGKILL);
    waitpid(id_, nullptr, 0);
}

void child_process::send(int signal) const { kill(id_, signal); }
void child_process::limit_files(size_t size) const {
    // Sets the soft limit and leaves the hard one infinite, so that a later call can raise the
    // soft limit again.
    const rlimit limit{size, RLIM_INFINITY};
    EXPECT_EQ(prlimit(id_, RLIMIT_FSIZE, &limit, nullptr), 0);
}

x11_desktop::x11_desktop(bool with_window_manager) {
    int ends[2];
    EXPECT_EQ(pipe(ends), 0);
    // With -displayfd the server picks a free display number and writes it to the inherited end of
    // the pipe when it is ready.
    server_ = std::make_unique<child_process>(std::vector<std::string>{
        "Xvfb", "-noreset", "-screen", "0", "1280x800x24", "-displayfd", std::to_string(ends[1])});
    // With our writing end closed, read() returns 0 if the server dies; otherwise it would block
    // for good.
    close(ends[1]);
    char number[16] = ":";
    // The number may come in parts: "9" and then "9\n" give ":99". One byte is kept free for the
    // closing zero.
    for (ssize_t at = 1, count; (count = read(ends[0], number + at, sizeof number - size_t(at) - 1)) > 0;) {
        at += count;
        if (number[at - 1] != '\n') continue;
        number[at - 1] = 0;
        break;
    }
    close(ends[0]);
    wing::terminate();  // an earlier test may have copied something, without a display
    setenv("DISPLAY", number, 1);
    user_ = XOpenDisplay(number);
    if (!user_ || !with_window_manager) return;
    manager_ = std::make_unique<child_process>(std::vector<std::string>{"openbox", "--sm-disable"});
    // While it starts, it loses the first windows: it is there when it has taken care of one.
    const Atom state = XInternAtom(user_, "WM_STATE", false);
    const Window probe = XCreateSimpleWindow(user_, DefaultRootWindow(user_), 0, 0, 1, 1, 0, 0, 0);
    bool is_managed = false;
    // A window manager sets WM_STATE on windows that it manages. The probe is mapped anew every
    // 100 ms, since an earlier request may have been lost, for about five seconds in all.
    for (int i = 0; i < 500 && !is_managed; ++i) {
        if (i % 10 == 0) XUnmapWindow(user_, probe), XMapWindow(user_, probe);
        usleep(10'000);
        int count = 0;
        Atom* all = XListProperties(user_, probe, &count);
        is_managed = std::find(all, all + count, state) != all + count;
        if (all) XFree(all);
    }
    XDestroyWindow(user_, probe);
    XSync(user_, false);
    EXPECT_TRUE(is_managed) << "the window manager doesn't start";
}

x11_desktop::~x11_desktop() {
    // The engine must let go of the display first. After this body the members go in reverse
    // order: the window manager, then the server.
    wing::terminate();
    if (user_) XCloseDisplay(user_);
    unsetenv("DISPLAY");
}

void x11_desktop::move_mouse(int x, int y) {
    XTestFakeMotionEvent(user_, -1, x, y, 0);
    XFlush(user_);
}

void x11_desktop::push_mouse(int dx, int dy) {
    XTestFakeRelativeMotionEvent(user_, dx, dy, 0);
    XFlush(user_);
}

void x11_desktop::press(int button, bool down) {
    XTestFakeButtonEvent(user_, unsigned(button), down, 0);
    XFlush(user_);
}

void x11_desktop::click(int x, int y, int button) {
    move_mouse(x, y);
    press(button, true);
    press(button, false);
}

void x11_desktop::key(const char* name, bool down) {
    XTestFakeKeyEvent(user_, XKeysymToKeycode(user_, XStringToKeysym(name)), down, 0);
    XFlush(user_);
}

bool x11_desktop::has_free_pointer() {
    // The grab fails while another client holds the pointer. A successful one is given back at
    // once.
    const int answer =
        XGrabPointer(user_, DefaultRootWindow(user_), false, 0, GrabModeAsync, GrabModeAsync, None, None, CurrentTime);
    XUngrabPointer(user_, CurrentTime);
    XFlush(user_);
    return answer == GrabSuccess;
}

bool wait_until(const std::function<bool()>& condition) {
    // The condition is checked before the clock, so one that already holds succeeds without
    // handling events.
    for (const int64_t patience = tool::async::clock_ms() + 5000; !condition();) {
        if (tool::async::clock_ms() > patience) return false;
        wing::pump(tool::async::clock_ms() + 50);
    }
    return true;
}

void pump_for(int milliseconds) {
    const int64_t end = tool::async::clock_ms() + milliseconds;
    // Pumps at least once, even for 0 ms, and again if a call returns before the time is over.
    do wing::pump(end);
    while (tool::async::clock_ms() < end);
}

}  // namespace tests
