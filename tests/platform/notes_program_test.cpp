// The application of examples/notes, and somebody who uses it.
#include "foundation/dispatch.h"
#include "platform/x11/libraries.h"
#include "tests/platform/drag_partner.h"
#include "tests/platform/x11_desktop.h"
#include "tests/script/script_page.h"

#include <X11/Xutil.h>

#include <sys/resource.h>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <optional>
#include <thread>

namespace {

// Runs the notes program as a child process on a test desktop and uses it as a person would, with
// keys and a dropped file, or kills it. Its state is read from outside: from the title and a pixel
// of the window that has the keyboard, and from its database once the program has ended. Each test
// has a fresh folder, which the program learns of through NOTES_FILE. The program answers in its
// own time, so the tests wait for titles between their steps.
class NotesProgram : public testing::Test {
protected:
    NotesProgram() {
        std::filesystem::remove_all(folder);
        std::filesystem::create_directory(folder);
        // Must come before start(), because the child inherits the environment as it is at that
        // moment.
        setenv("NOTES_FILE", (folder + "/notes.db").c_str(), 1);
        start();
    }
    ~NotesProgram() override {
        // The program ends before its folder is removed, so that it can't write there any more.
        program.reset();
        std::filesystem::remove_all(folder);
        unsetenv("NOTES_FILE");
        XSetErrorHandler(handler_before);
    }

    void start() {
        const std::string binaries = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        // An ignored signal stays ignored across exec, so ignoring it while the child starts is
        // enough, and the test itself gets its old handling back.
        const auto before = signal(SIGXFSZ, SIG_IGN);  // the program gets it so: a write beyond a limit only fails
        program.emplace(std::vector<std::string>{binaries + "/notes"});
        signal(SIGXFSZ, before);
    }
    void type(std::initializer_list<const char*> keys) {
        for (const char* key : keys) desktop.type(key);
    }
    // And waits, as people do, for what that shows.
    void type_with_control(const char* key) {
        desktop.key("Control_L", true);
        desktop.type(key);
        desktop.key("Control_L", false);
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
    }
    static bool wait_for(const std::function<bool()>& done) {
        // Looks at once and then about every 20 ms, for 20 seconds at most. The condition may run
        // many times, which matters when it has effects of its own.
        for (const int64_t end = tool::async::clock_ms() + 20'000; tool::async::clock_ms() < end;) {
            if (done()) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
        return false;
    }
    // The window that has the keyboard, as people read its title.
    Window focus() const {
        Window window = 0;
        int unused;
        XGetInputFocus(desktop.user(), &window, &unused);
        return window;
    }
    std::string title() const {
        // The focus can also be None or PointerRoot, 0 and 1, which are no windows to ask.
        if (focus() <= PointerRoot) return {};
        Atom type;
        int format;
        unsigned long count = 0, left;
        unsigned char* data = nullptr;
        // If the window vanishes between the calls, the error handler below swallows the error,
        // count stays 0 and the title is empty.
        XGetWindowProperty(desktop.user(), focus(), XInternAtom(desktop.user(), "_NET_WM_NAME", false), 0, 1000, false,
                           AnyPropertyType, &type, &format, &count, &left, &data);
        const std::string text(reinterpret_cast<char*>(data), count);
        if (data) XFree(data);
        return text;
    }
    bool is_dark() const {
        XImage* corner = XGetImage(desktop.user(), focus(), 2, 2, 1, 1, AllPlanes, ZPixmap);
        if (!corner) return false;
        // The lowest byte of the pixel is its blue; below 100 of 255 the background counts as
        // dark.
        const unsigned long blue = XGetPixel(corner, 0, 0) & 0xFF;
        XDestroyImage(corner);
        return blue < 100;
    }
    bool shows(const std::string& wanted) {
        return wait_for([&] { return title() == wanted; });
    }

    // What the file has, read by another program.
    std::string kept(const std::string& expression) const {
        tests::script_page page;
        const std::string open =
            "import('@storage').then(m => { globalThis.file = m.open('" + folder + "/notes.db') })";
        // The import ends later, so settle() has to run before the next script can use the file,
        // which is kept on globalThis for it.
        page.eval(open.c_str());
        page.settle();
        const std::string text = page.eval(("var { notes, settings } = file.root; " + expression).c_str());
        page.eval("file.close()");
        return text;
    }

    const std::string folder = testing::TempDir() + "notes-" + std::to_string(getpid());
    tests::x11_desktop desktop;
    std::optional<tests::child_process> program;
    // A window that is asked for its title may just be closing.
    const XErrorHandler handler_before = XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
};

TEST_F(NotesProgram, KeepsWhatPeopleWrite) {
    ASSERT_TRUE(shows("Welcome – Notes"));
    type_with_control("n");
    ASSERT_TRUE(shows("New note – Notes"));
    // Tab leads from the text to the tags: further down the note is read back as "tea" with the
    // tag "home".
    type({"t", "e", "a", "Tab", "h", "o", "m", "e"});
    ASSERT_TRUE(shows("tea – Notes"));

    // Found again by what is written in the other one.
    type_with_control("f");
    type({"k", "e", "p", "t", "Return"});
    EXPECT_TRUE(shows("Welcome – Notes"));

    type_with_control("comma");
    ASSERT_TRUE(shows("Settings"));
    // Each look presses Down once more, so the number of themes before the dark one doesn't
    // matter.
    EXPECT_TRUE(wait_for([&] { return type({"Down"}), is_dark(); }));  // the last of the themes
    type({"Escape"});
    ASSERT_TRUE(shows("Welcome – Notes"));

    // The temporary stream is closed at the end of this statement, so the file is complete before
    // it is dropped.
    std::ofstream(folder + "/draft.txt") << "Dropped\nby a file";
    const Window window = focus();
    int x = 0, y = 0;
    Window unused;
    XTranslateCoordinates(desktop.user(), window, DefaultRootWindow(desktop.user()), 100, 300, &x, &y, &unused);
    EXPECT_EQ(tests::other_program().drop(window, x, y, "file://" + folder + "/draft.txt\r\n"), "XdndActionCopy");
    EXPECT_TRUE(shows("Dropped – Notes"));

    type_with_control("q");
    ASSERT_TRUE(wait_for([&] { return focus() != window; }));
    program.reset();
    // The newest note comes first. Tags and theme are appended without a separator, hence
    // "teahome" and "Welcomedark".
    EXPECT_EQ(kept("notes.map(n => n.text.split('\\n')[0] + n.tags).join() + settings.theme"),
              "Dropped,teahome,Welcomedark");
    start();
    EXPECT_TRUE(shows("Dropped – Notes"));
}

// In the middle of writing: what was shown as saved is there.
TEST_F(NotesProgram, LosesNothingWhenItIsKilled) {
    ASSERT_TRUE(shows("Welcome – Notes"));
    type_with_control("n");
    ASSERT_TRUE(shows("New note – Notes"));
    type({"a", "b", "c"});
    ASSERT_TRUE(wait_for([&] { return title() == "abc – Notes"; }));
    // Gives the program time to save "abc". Whether "de" gets to the disk before the kill is open,
    // so only the beginning is compared.
    std::this_thread::sleep_for(std::chrono::seconds(1));
    type({"d", "e"});
    program->send(SIGKILL);
    program.reset();
    EXPECT_EQ(kept("notes[0].text.startsWith('abc')"), "true");
}

// Files may not grow for a while, as on a full disk.
TEST_F(NotesProgram, TellsWhatItCannotSaveAndGoesOnTrying) {
    ASSERT_TRUE(shows("Welcome – Notes"));
    type_with_control("n");
    ASSERT_TRUE(shows("New note – Notes"));
    type({"a"});
    ASSERT_TRUE(shows("a – Notes"));
    // Writing beyond 4096 bytes now fails with an error and doesn't end the program, as start()
    // has made it ignore SIGXFSZ.
    program->limit_files(4096);
    type({"b"});
    EXPECT_TRUE(wait_for([&] { return title() == "Not saved: ab – Notes"; }));
    const Window window = focus();
    type_with_control("q");
    ASSERT_TRUE(wait_for([&] { return focus() != window && title() == "Notes"; }));  // which asks
    type({"Return"});
    // No key follows, so the title loses its "Not saved" only if the program tries again by
    // itself. The kill then leaves it no chance to save on leaving.
    program->limit_files(RLIM_INFINITY);
    EXPECT_TRUE(shows("ab – Notes"));
    program->send(SIGKILL);
    program.reset();
    EXPECT_EQ(kept("notes[0].text"), "ab");
}

TEST_F(NotesProgram, SaysThatItIsOpenAlready) {
    ASSERT_TRUE(shows("Welcome – Notes"));
    // It inherits NOTES_FILE and so wants the file that the first one has open. Its message takes
    // the focus, which returns to the first program once that is answered.
    tests::child_process second({std::filesystem::read_symlink("/proc/self/exe").parent_path() / "notes"});
    ASSERT_TRUE(shows("Notes"));
    type({"Return"});
    EXPECT_TRUE(shows("Welcome – Notes"));
}

}  // namespace
