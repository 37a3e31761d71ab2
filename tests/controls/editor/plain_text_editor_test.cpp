// Lines of plain text that people and scripts edit, and the files they are kept in.
#include "controls/editor/plain_text_editor.h"
#include "foundation/encodings.h"
#include "platform/engine_options.h"
#include "tests/controls/control_page.h"
#include "tests/script/script_page.h"

#include <sys/resource.h>
#include <sys/stat.h>

#include <csignal>
#include <filesystem>
#include <fstream>

namespace html::behavior {
namespace {

// Binary mode keeps line ends, marks and zero bytes as they are on disk, so files can be compared
// byte by byte. A path that can't be opened gives an empty string.
std::string read(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST(PlainTextEditor, ListensToScripts) {
    tests::script_page page("<plaintext id=e></plaintext>");
    page.eval("globalThis.e = document.getElementById('e'); globalThis.p = e.plaintext");
    page.expect({
        {"p.lines", "1"},
        {"p.content = 'a\\r\\nb\\n', p.lines", "3"},
        {"JSON.stringify(p.content)", "\"a\\r\\nb\\r\\n\""},
        {"p.insertLine(1, ['x', 'y']), p.removeLine(0, 0), p.appendLine('z'), [...p].join()", "x,y,b,,z"},
        {"p[1] = 'Y', p[9] = 'no', p.lines + p[1] + p[9]", "5Yundefined"},
        {"p.selectRange(0, 1, 1, 9), p.selectionStart.join() + ' ' + p.selectionEnd.join()", "0,1 1,1"},
        {"p.selectRange(0, 0, 7, 0)", "false"},
        {"for (let i = 0; i < 4; ++i) e.execCommand('edit:undo'); [...p].join()", "a,b,"},
        {"p.isModified", "false"},
        {"var names = []; for (const name in p) names.push(name); names.includes('save') && {...p}.lines", "3"},
        {"p.save('file:///tmp/x')", "TypeError: file I/O is disabled"},
        {"e.value = 12345678.9, p.content", "12345678.9"},
    });
}

TEST(PlainTextEditor, MakesOneStepOfAScriptsUpdate) {
    tests::script_page page("<plaintext id=e></plaintext>");
    // In "one" the n is selected. The function takes it out (oe), puts X before the rest (Xoe) and
    // has a command write Y at the caret (XYoe). The undo that it tries meanwhile is refused, and
    // the inner update, which returns false, takes back its own line only.
    page.eval(
        "globalThis.e = document.getElementById('e'); globalThis.p = e.plaintext; p.content = 'one\\ntwo';"
        "p.selectRange(0, 1, 0, 2);"
        "globalThis.change = answer => p.update(t => {"
        "  t.deleteSelection(); t.insertText(e.firstChild.firstChild, 0, 'X');"
        "  e.execCommand('edit:insert-text', 'Y'); globalThis.inner = e.execCommand('edit:undo');"
        "  p.update(() => { p.appendLine('gone'); return false });"
        "  if (answer == 'throw') throw Error('no'); return answer }, 'mine')");
    // False and an exception both bring back the text, the selection and the unmodified state, and
    // the exception still reaches the script. After true, one undo takes back X, Y and the
    // deletion together, and a second one finds nothing.
    page.expect({
        {"change(false) + ' ' + inner + [...p].join()", "false falseone,two"},
        {"try { change('throw') } catch (e) { e.message.split('\\n')[0] + [...p].join() }", "Error: noone,two"},
        {"p.selectionText + p.isModified", "nfalse"},
        {"change(true) + [...p].join()", "trueXYoe,two"},
        {"e.execCommand('edit:undo'), [...p].join() + p.selectionText", "one,twon"},
        {"e.execCommand('edit:undo')", "false"},
    });
}

TEST(PlainTextEditor, TakesTheTabKeyForLinesAndLetsPeopleOut) {
    constexpr unsigned shift = 0x1, ctrl = 0x40;
    tests::control_page page("<input id=a><plaintext id=e>one\n\ntwo</plaintext>");
    element& e = *page.find(u"#e");
    auto lines = [&] {
        tool::value value;
        return e.get_value(page.view.get(), value), value.to_string();
    };
    page.view->set_focus(&e);
    page.key('A', ctrl);
    // A tab goes before each selected line that has text; the empty one between them stays empty.
    page.key(key::tab);
    EXPECT_EQ(lines(), u"\tone\r\n\r\n\ttwo");
    page.key(key::tab, shift);
    EXPECT_EQ(lines(), u"one\r\n\r\ntwo");
    // Tab alone belongs to the text, so Ctrl+Tab is what moves the focus on to the other control.
    page.key(key::tab, ctrl);
    EXPECT_EQ(page.view->focus_element(), page.find(u"#a"));
}

// Starts with the caret at the first place of the text and with the focus on the element, so that
// tests can type at once. The lookups aren't checked for null, so markup passed here must hold a
// plaintext with the id e.
struct editor_page : tests::control_page {
    explicit editor_page(const char* markup = "<plaintext id=e></plaintext>") : control_page(markup) {
        view->update();
        editor().select(*view, editor().find_first_place(*view));
        view->set_focus(&element());
    }
    html::element& element() { return *find(u"#e"); }
    plaintext_ctl& editor() { return static_cast<plaintext_ctl&>(*element().find_behavior("plaintext")); }
    std::string text() {
        tool::ustring all;
        editor().get_text(element(), all);
        return tool::utf8::from_wchars(all).c_str();
    }
};

TEST(PlainTextEditor, TakesWhatIsTyped) {
    editor_page page;
    page.write(u"abc");
    // Letters typed one after another join into a single step.
    EXPECT_EQ(page.editor().history.size(), 1);
    page.write(u"{Home}{ArrowRight}");
    // A text written at once may hold breaks and is one step as well; its \n comes back as \r\n.
    EXPECT_TRUE(page.editor().write(*page.view, u"x\ny"));
    EXPECT_EQ(page.text(), "ax\r\nybc");
    EXPECT_TRUE(page.editor().undo(*page.view));
    EXPECT_EQ(page.text(), "abc");
    EXPECT_TRUE(page.editor().redo(*page.view));
    EXPECT_EQ(page.text(), "ax\r\nybc");
    // The caret stands behind y, so Home leads to the start of ybc. Ctrl+B adds nothing to plain
    // text. The four backspaces then take back a break, two spaces and a break.
    page.write(u"{Home}{Enter}  {Ctrl+KeyB}{Enter}");
    EXPECT_EQ(page.text(), "ax\r\n\r\n  \r\nybc");
    page.write(u"{Backspace}{Backspace}{Backspace}{Backspace}");
    EXPECT_EQ(page.text(), "ax\r\nybc");
    page.write(u"{Ctrl+KeyA}{Delete}z{Enter}");
    EXPECT_EQ(page.text(), "z\r\n");

    // Lines come back as they were cut, with their breaks and the empty ones.
    for (const char16_t* selected : {u"{Ctrl+Home}{End}{Shift+ArrowDown}", u"{Ctrl+Home}{End}{Shift+ArrowRight}",
                                     u"{Ctrl+Home}{ArrowRight}{Shift+Ctrl+End}"}) {
        // The first two selections hold only the break behind "one", reached once downwards and
        // once to the right. The third runs from behind the o to the end, over all the breaks.
        editor_page moved("<plaintext id=e>one\n\ntwo\nthree\n</plaintext>");
        const std::string before = moved.text();
        moved.write(selected);
        moved.write(u"{Ctrl+KeyX}");
        // Without this, a cut and a paste that both do nothing would pass for a round trip.
        EXPECT_NE(moved.text(), before);
        moved.write(u"{Ctrl+KeyV}");
        EXPECT_EQ(moved.text(), before);
    }
}

// Nobody has looked at its last lines before.
TEST(PlainTextEditor, IsWrittenAtTheEndOfALongText) {
    editor_page page;
    std::u16string lines;
    for (int i = 0; i < 2000; ++i) lines += u"one line\n";
    page.editor().set_text(*page.view, page.element(), lines);
    page.write(u"{Ctrl+End}x{ArrowUp}{End}y{ArrowUp}{ArrowUp}{Home}z");
    // With its \r\n each line takes ten characters, so 19970 is the start of the third line from
    // the end of the 2000. There stands z, two lines further down y, and x in the empty line
    // behind the last break.
    EXPECT_EQ(page.text().substr(19970), "zone line\r\none line\r\none liney\r\nx");
}

TEST(PlainTextEditor, KeepsFilesAsTheyAre) {
    // The process id in the name keeps test runs at the same time apart.
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("fenlow-lines-" + std::to_string(getpid()));
    const std::string url = "file://" + path.string();
    // The options outlive the page, so this is set back to 0 at the end.
    platform::options().script_features = platform::engine_options::files;
    editor_page page;
    // The X must be the only change, whether breaks are plain or mixed, with a mark at the front
    // or without. In UTF-16 it takes two bytes, so 6 become 8. Literals are parted behind a mark
    // where an a follows, because it would be read as another hex digit, and have a length where
    // they hold zeros.
    const struct {
        std::string content, changed;
    } files[] = {
        {"a\nb\n", "Xa\nb\n"},
        {"\xEF\xBB\xBF"
         "a\r\nb\nc\r\n",
         "\xEF\xBB\xBFXa\r\nb\nc\r\n"},
        {"gr\xFC\xDF\n", "Xgr\xFC\xDF\n"},
        {std::string("\xFF\xFE"
                     "a\0\n\0",
                     6),
         std::string("\xFF\xFEX\0a\0\n\0", 8)},
        {std::string(60'000, 'a'), "X" + std::string(60'000, 'a')},
    };
    struct stat as_before{}, as_saved{};
    for (const auto& file : files) {
        std::ofstream(path, std::ios::binary) << file.content;
        // Only root may give a file away. For anybody else the owner stays the one who runs the
        // test, and is compared all the same.
        if (geteuid() == 0) EXPECT_EQ(chown(path.c_str(), 1234, 1234), 0);
        EXPECT_EQ(chmod(path.c_str(), 0640), 0);
        EXPECT_EQ(stat(path.c_str(), &as_before), 0);
        EXPECT_TRUE(page.editor().load(*page.view, page.element(), url.c_str()));
        // The caret is set anew after each load, so that the X comes before the first character.
        page.editor().select(*page.view, page.editor().find_first_place(*page.view));
        page.write(u"X");
        EXPECT_TRUE(page.editor().history.is_modified());
        EXPECT_EQ(page.editor().save(*page.view, page.element(), url.c_str()), tool::value(true));
        EXPECT_EQ(read(path), file.changed);
        EXPECT_EQ(stat(path.c_str(), &as_saved), 0);
        EXPECT_EQ(as_saved.st_mode, as_before.st_mode);
        EXPECT_EQ(as_saved.st_uid, as_before.st_uid);
        EXPECT_FALSE(page.editor().history.is_modified());
    }

    // What fails leaves the text and the file alone.
    EXPECT_FALSE(page.editor().load(*page.view, page.element(), "file:///none/such"));
    EXPECT_EQ(page.text(), files[4].changed);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit is lowered, so that it can be raised again. Saving more than 60,000
    // bytes must then fail at 4096. SIGXFSZ is ignored because by default it ends the process
    // instead of letting the write fail.
    const rlimit small{4096, before.rlim_max};
    const auto old = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    page.write(u"Y");
    EXPECT_EQ(page.editor().save(*page.view, page.element(), url.c_str()), tool::value(false));
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, old);
    EXPECT_EQ(read(path), files[4].changed);
    platform::options().script_features = 0;
    std::filesystem::remove(path);
}

}  // namespace
}  // namespace html::behavior
