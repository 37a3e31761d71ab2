// Copying from one program to another.
#include "foundation/dispatch.h"
#include "graphics/bitmap.h"
#include "platform/exchange/html_clipboard.h"
#include "platform/exchange/system_clipboard.h"
#include "platform/windowless/records.h"
#include "tests/platform/x11_desktop.h"

#include <gtest/gtest.h>

#include <X11/Xlib.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <future>

namespace html::clipboard {
namespace {

// Runs each test on an X server of its own, with xclip as the other program. offer() makes xclip
// own the clipboard so that the engine can read it, and paste() has xclip read what the engine
// owns. The folder name holds the process id, so test processes running at the same time don't
// share files.
class X11Clipboard : public testing::Test {
protected:
    X11Clipboard() { std::filesystem::create_directory(folder); }
    ~X11Clipboard() override { std::filesystem::remove_all(folder); }

    // Another program copies this, and owns it as long as it runs.
    std::unique_ptr<tests::child_process> offer(const std::string& type, const std::string& data) {
        const std::string file = folder + "/offered";
        // The temporary stream is closed at the end of this statement, so the file is complete
        // before xclip opens it. Zero bytes in the data are written too.
        std::ofstream(file) << data;
        // Read before xclip starts: the wait below ends when the owner differs from this one and
        // isn't None.
        const Window before = owner();
        // With -quiet xclip stays in the foreground, so the process held here is the one that owns
        // the selection. Callers must keep the returned pointer, because its destructor ends xclip
        // and with it the offer.
        auto program = std::make_unique<tests::child_process>(
            std::vector<std::string>{"xclip", "-selection", "clipboard", "-quiet", "-t", type, file});
        EXPECT_TRUE(tests::wait_until([&] { return owner() != before && owner(); }));
        return program;
    }
    // What another program pastes, while this one answers.
    std::string paste(
        const std::string& type, const std::function<void()>& answer = [] { tests::pump_for(5); },
        const std::string& selection = "clipboard") {
        // xclip blocks until the owner of the selection answers, and the owner is this process. So
        // it is read on a second thread while the calling thread handles events. Its error output
        // is merged into the result, where a failed paste shows up in the comparison.
        auto pasted = std::async(std::launch::async, [=] {
            std::string all;
            FILE* program = popen(("xclip -o -selection " + selection + " -t '" + type + "' 2>&1").c_str(), "r");
            for (char part[4096]; const size_t count = fread(part, 1, sizeof part, program);) all.append(part, count);
            pclose(program);
            return all;
        });
        // Up to 1000 rounds of 5 ms waiting plus the time of one answer, by default another 5 ms:
        // about ten seconds.
        for (int i = 0; i < 1000 && pasted.wait_for(std::chrono::milliseconds(5)) != std::future_status::ready; ++i)
            answer();
        return pasted.get();
    }
    Window owner() { return XGetSelectionOwner(desktop.user(), XInternAtom(desktop.user(), "CLIPBOARD", false)); }

    // Needs no window manager. It sets DISPLAY, which xclip inherits, so it must exist before
    // offer() or paste() is called.
    tests::x11_desktop desktop{false};
    const std::string folder = std::filesystem::temp_directory_path() / ("clipboard." + std::to_string(getpid()));
};

tool::ustring text_on_clipboard() {
    // Stays as it is when get_text() finds no text, which tells a clipboard without text from one
    // with an empty string.
    tool::ustring text = u"(none)";
    get_text(text);
    return text;
}

TEST_F(X11Clipboard, GivesOtherProgramsWhatWasCopied) {
    const tool::handle<data> copied = new data;
    copied->add_item(new text_item(u"Grüße"));
    copied->add_item(new html_item(cf_html_from_fragment("<b>ü</b>", "http://h/")));
    copied->add_item(new link_item(u"a", u"http://h/"));
    copied->add_item(new image_item(new gool::bitmap({2, 1}, false)));
    copied->add_item(new file_item({u"/tmp/a b", u"file:///c"}));
    ASSERT_TRUE(put(*copied));
    EXPECT_EQ(paste("UTF8_STRING"), "Grüße");
    EXPECT_EQ(paste("text/html"),
              "<meta http-equiv=\"content-type\" content=\"text/html; charset=utf-8\">"
              "<html><!--StartFragment--><b>ü</b><!--EndFragment--></html>");
    EXPECT_EQ(paste("image/png").substr(0, 4), "\x89PNG");
    // A plain path becomes a URL with its space escaped, one that is a URL already passes
    // unchanged, and each line ends in CR LF.
    EXPECT_EQ(paste("text/uri-list"), "file:///tmp/a%20b\r\nfile:///c\r\n");
    EXPECT_EQ(paste("TARGETS"),
              "text/html\ntext/uri-list\ntext/x-moz-url\nUTF8_STRING\ntext/plain;charset=utf-8\ntext/plain\nimage/png\n"
              "TARGETS\nTIMESTAMP\nMULTIPLE\n");
    // Reading back its own data gives the five items that were put, not the longer list of targets
    // derived from them.
    EXPECT_EQ(get()->size(), 5);
    // The text is UTF-16 with the low byte first: 11 units for the address, a line feed and the
    // caption make 22 bytes. The length is given because the zeros would otherwise end the string.
    EXPECT_EQ(paste("text/x-moz-url"), std::string("h\0t\0t\0p\0:\0/\0/\0h\0/\0\n\0a\0", 22));

    // The primary selection is separate: marking text must leave the copied text in place.
    mark_text(u"marked");
    EXPECT_EQ(paste("UTF8_STRING", [] { tests::pump_for(5); }, "primary"), "marked");
    EXPECT_EQ(paste("UTF8_STRING"), "Grüße");

    // Data without items still counts as a copy: get() returns an object of size 0, unlike the
    // null handle on a display where nothing was copied.
    ASSERT_TRUE(put(*new data));
    EXPECT_EQ(get()->size(), 0);
    EXPECT_EQ(text_on_clipboard(), u"(none)");
}

TEST_F(X11Clipboard, TakesWhatOtherProgramsCopy) {
    EXPECT_FALSE(get());
    // The byte FC is ü in Latin-1, the encoding of STRING, and has to arrive as UTF-8. In the list
    // of files the line with # is a comment, and both files together make one item. The comparison
    // ends at the first zero byte.
    const struct {
        const char *type, *offered;
        clipboard_format format;
        const char* bytes;
    } rows[] = {
        {"UTF8_STRING", "ü", clipboard_format::text, "ü"},
        {"STRING", "\xFC", clipboard_format::text, "ü"},
        {"application/json", "[1]", clipboard_format::json, "[1]"},
        {"text/uri-list", "#\r\nfile:///a\r\nfile:///b\r\n", clipboard_format::file, "file:///a"},
    };
    for (const auto& row : rows) {
        const auto program = offer(row.type, row.offered);
        const tool::handle<data> taken = get();
        ASSERT_TRUE(taken) << row.type;
        ASSERT_EQ(taken->size(), 1) << row.type;
        const tool::handle<item> item = taken->resolve_item(row.format);
        ASSERT_TRUE(item) << row.type;
        EXPECT_STREQ(std::string(item->bytes().begin(), item->bytes().end()).c_str(), row.bytes) << row.type;
    }
    {
        // Four UTF-16 units: the address "h:", a line feed, and the caption "a".
        const auto browser = offer("text/x-moz-url", std::string("h\0:\0\n\0a\0", 8));
        EXPECT_EQ(get()->resolve_item(clipboard_format::link)->value().get_item("caption"), tool::value(u"a"));
    }
    const auto program = offer("text/html", "<b>ü</b>");
    const tool::value html = get()->resolve_item(clipboard_format::html)->value();
    EXPECT_EQ(html.get_item("content").get_string(), u"<html><!--StartFragment--><b>ü</b><!--EndFragment--></html>");
}

// In pieces, both ways.
TEST_F(X11Clipboard, HandlesLongText) {
    // Each line holds the offset at which it begins: 0, 2, 4, 6, 8, 10, 13 and so on. A piece that
    // is lost, doubled or swapped therefore changes the text.
    std::string lines;
    while (lines.size() < 5'000'000) lines += std::to_string(lines.size()) + "\n";
    {
        const auto program = offer("UTF8_STRING", lines);
        const tool::ustring taken = text_on_clipboard();
        ASSERT_EQ(size_t(taken.length()), lines.size());
        EXPECT_TRUE(tool::equals_ascii(taken, lines));
        put_text(taken);
    }
    // Compared inside EXPECT_TRUE, so that a failure doesn't print two texts of five megabytes.
    EXPECT_TRUE(paste("UTF8_STRING") == lines);
}

TEST_F(X11Clipboard, IsServedByTheHeartbeatOfAHostWithoutWindows) {
    int host;
    const fenlow_view_create create{.code = FENLOW_VIEW_CREATE};
    const fenlow_view_heartbeat heartbeat{FENLOW_VIEW_HEARTBEAT};
    const fenlow_view_destroy destroy{FENLOW_VIEW_DESTROY};
    ASSERT_TRUE(api::dispatch_proc_x(&host, &create));
    put_text(u"copied");
    // The heartbeat replaces the usual pumping, so xclip gets its answer from nothing but these
    // calls.
    EXPECT_EQ(paste("UTF8_STRING", [&] { api::dispatch_proc_x(&host, &heartbeat); }), "copied");
    api::dispatch_proc_x(&host, &destroy);
}

TEST_F(X11Clipboard, WaitsTwoSecondsForAProgramThatHangs) {
    const auto program = offer("UTF8_STRING", "late");
    const tool::handle<data> held = get();
    ASSERT_TRUE(held);
    // A stopped process keeps its connection and so remains the owner, but answers no request. The
    // data was fetched before, so the wait falls into find_text().
    program->send(SIGSTOP);
    const int64_t start = tool::async::clock_ms();
    EXPECT_FALSE(held->find_text());
    const int64_t waited = tool::async::clock_ms() - start;
    EXPECT_GE(waited, 2000);
    EXPECT_LT(waited, 4000);
    // Once the program runs again the same object delivers the text: the failed attempt must not
    // be remembered as "no text".
    program->send(SIGCONT);
    EXPECT_EQ(held->find_text()->text, u"late");
}

}  // namespace
}  // namespace html::clipboard
