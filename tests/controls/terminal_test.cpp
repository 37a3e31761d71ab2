// Terminals show what programs write.
#include "controls/terminal/escape_parser.h"
#include "style/style_bag.h"
#include "tests/script/script_page.h"

#include <gtest/gtest.h>

namespace {

using html::behavior::escape_parser;
using html::behavior::terminal_screen;

// Feeds bytes, escape sequences among them, to a parser and compares what its screen then holds
// with a short written form. small_terminal joins the two: write() hands bytes to the parser,
// which changes the screen, and now() turns the rows and the cursor back into a string. The first
// two tests work on that pair without a page. The later ones load a terminal element, write to it
// from script, and let the page settle before they look at its line elements or its scrolling.
struct small_terminal {
    explicit small_terminal(int rows = 4, int columns = 10) { screen.resize(rows, columns); }
    void write(std::string_view text) { parser.read({reinterpret_cast<const uint8_t*>(text.data()), text.size()}); }
    // The lines with "/" between them, without what is empty behind them, and the cursor.
    std::string now() {
        std::string all;
        for (int row = 0; row < screen.rows(); ++row) {
            std::string line;
            // A cell with character 0 becomes "_", as the second half of a wide letter does, and
            // what isn't ASCII becomes "?". So a wide letter at the start of a row reads "?_".
            for (const terminal_screen::cell& c : screen.at(row).cells)
                line += !c.character ? '_' : c.character < 128 ? char(c.character) : '?';
            // For a row of blanks nothing is found, and npos + 1 wraps to 0, which leaves an empty
            // line.
            line.resize(line.find_last_not_of(' ') + 1);
            all += line + '/';
        }
        all.resize(all.find_last_not_of('/') + 1);
        return all + " " + std::to_string(screen.cursor.row) + "," + std::to_string(screen.cursor.column);
    }
    terminal_screen screen;
    // Has to stay below the screen: members are made in the order of their declaration, and the
    // parser is given the screen.
    escape_parser parser{screen};
};

TEST(Terminal, FollowsControlSequences) {
    // A bare line feed keeps the column, so "1\n2" puts the 2 at column 1. The huge repeat count
    // has to be cut down: 40 repeats, one full screen, make 42 characters with the "ab" and leave
    // "bb" before the c, while the full count would leave nine.
    const struct {
        const char *written, *shown;
    } cases[] = {
        {"ab\r\nc", "ab/c 1,1"},
        {"0123456789ab", "0123456789/ab 1,2"},
        {"1\n2\n3\n4\n5", " 2/  3/   4/    5 3,5"},
        {"abc\b\bX", "aXc 0,2"},
        {"a\tb\x1b[Zc", "a       c 0,9"},
        {"abc\x1b[2D\x1b[Kx", "ax 0,2"},
        {"one\r\ntwo\x1b[1;2H\x1b[Jx", "ox 0,2"},
        {"1\r\n2\r\n3\x1b[2;1H\x1b[Lx", "1/x/2/3 1,1"},
        {"1\r\n2\r\n3\x1b[1;1H\x1b[M", "2/3 0,0"},
        {"1\r\n2\x1bM\x1bMx", " x/1/2 0,2"},
        {"1\r\n2\r\n3\r\n4\x1b[2;1H\x1b[2L", "1///2 1,0"},
        {"1\r\n2\r\n3\r\n4\x1b[2;1H\x1b[2M", "1/4 1,0"},
        {"1\r\n2\r\n3\r\n4\x1b[1;3r\x1b[2S", "3///4 0,0"},
        {"abcdef\x1b[1;2H\x1b[2P\x1b[1@", "a def 0,1"},
        {"ab\x1b[2147483647bc", "bbbbbbbbbb/bbbbbbbbbb/bbbbbbbbbb/bbc 3,3"},
        {"a\x1b]0;a title\x07"
         "b\x1b]8;;http://x\x1b\\c",
         "abc 0,3"},
        {"a\x1b(B\x1b[?2004h\x1b[>4;1m\x1b=\x1bP1$r\x1b\\b\x1b[!p", "ab 0,2"},
        {"\x1b[9;99Hx\x1b[Ay\x1b[5A\x1b[9Dz", "z//         y/         x 0,1"},
        {"\xC3\xA9\xF0\x9F\x98\x80\x80x", "??_?x 0,5"},
        // A full line waits for the next letter.
        {"0123456789\rX", "X123456789 0,1"},
        {"0123456789\x1b[K\r\nb", "0123456789/b 1,1"},
        {"012345678\xE6\x97\xA5", "012345678/?_ 1,2"},
        {"\xE6\x97\xA5\xE6\x97\xA5\x1b[2Gx\x1b[4G\x1b[P", " x 0,3"},
        {"e\xCC\x81x", "?x 0,2"},
        // Editors move a part of the screen, and leave what was there before.
        {"1\r\n2\r\n3\r\n4\x1b[2;3r\x1b[3;1H\nx\x1b[r", "1/3/x/4 0,0"},
        {"a\r\nb\x1b[?1049h\x1b[Hvi\r\n\n\n\n\n\x1b[?1049lc", "a/bc 1,2"},
    };
    for (const auto& c : cases) {
        small_terminal whole, in_pieces;
        whole.write(c.written);
        EXPECT_EQ(whole.now(), c.shown) << c.written;
        // The parser has to keep its state between calls, because here each escape sequence and
        // each UTF-8 letter arrives one byte at a time. The loop ends at a zero byte, so no case
        // can contain one.
        for (const char* at = c.written; *at; ++at) in_pieces.write({at, 1});
        EXPECT_EQ(in_pieces.now(), c.shown) << "in pieces: " << c.written;
    }
}

TEST(Terminal, KeepsEarlierLines) {
    small_terminal small(3, 10);
    small.screen.keep_earlier(4);
    const auto earlier = [&] {
        std::string all;
        // Lines that have scrolled away have negative rows: -1 is the latest, -earlier() the
        // oldest.
        for (int row = -small.screen.earlier(); row < 0; ++row) all += char(small.screen.at(row).cells[0].character);
        return all;
    };
    // Eight lines on three rows push out five, and the limit of four drops the oldest: "2345"
    // stays.
    small.write("1\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7\r\n8");
    EXPECT_EQ(earlier() + "|" + small.now(), "2345|6/7/8 2,1");
    // The second screen scrolls too, but keeps no earlier lines.
    small.write("\x1b[?1049h\x1b[Hx\r\n\n\n\n");
    EXPECT_EQ(earlier(), "");
    // Resized while the second screen shows, the first one must follow. With two rows left, the 6
    // joins the earlier lines and the 2 falls out.
    small.screen.resize(2, 10);
    small.write("\x1b[?1049l");
    EXPECT_EQ(earlier() + "|" + small.now(), "3456|7/8 1,1");
    // Two more rows are filled from the earlier lines, so 5 and 6 come back and the cursor moves
    // down with its text.
    small.screen.resize(4, 10);
    EXPECT_EQ(earlier() + "|" + small.now(), "34|5/6/7/8 3,1");
    small.write("\x1b[3S");
    EXPECT_EQ(earlier() + "|" + small.now(), "4567|8 3,1");
}

TEST(Terminal, HasAsManyCellsAsThereIsRoomFor) {
    tests::script_page page(
        "<terminal style='width: 100ch; height: 12em; padding: 0; line-height: 1.2em; overflow: hidden'>");
    page.settle(100);
    EXPECT_EQ(page.eval("const e = document.$('terminal'), t = e.terminal; [t.rows, t.columns].join()"), "10,100");
    // 3.6em at 1.2em a line make three rows. Of the four lines written the first scrolls off, so
    // row 0 reads "2" and the caret goes from row 3 to row 2.
    page.eval("t.write('1\\r\\n2\\r\\n3\\r\\n4'); e.style.width = '50ch'; e.style.height = '3.6em'");
    page.settle(100);
    page.expect({{"[t.rows, t.columns, t.caretRow, t.read(0, 0, 1)].join()", "3,50,2,2"}});
}

TEST(Terminal, ShowsLinesWithMarks) {
    tests::script_page page(
        "<terminal id=t rows=5000 columns=20></terminal><terminal id=u columns=1></terminal>"
        "<script>const t = document.$('#t'), screen = t.terminal, E = '\\x1b';</script>");
    const html::element& t = *page.view->root()->select_first(u"#t");
    auto marks_at = [&](int place) {
        std::string all;
        for (const tool::string& name : html::mark_registry::names_of(t.children()[0]->children()[0]->get_marks(place)))
            all += std::string(name.view()) + ' ';
        return all;
    };
    auto shown = [&] {
        page.settle(100);
        std::string all;
        // Each child adds its text and a slash, so "red//" is two children, the second without
        // text.
        for (const auto& line : t.children())
            all += tool::utf8::from_wchars(line->as_element()->get_text_content()).c_str() + std::string("/");
        return all;
    };
    page.expect({{"screen.write(E + '[31mred') + '' + screen.rows", "true3000"},
                 {"document.$('#u').focus(), document.$('#u').terminal.write('x')", "false"}});
    EXPECT_EQ(shown(), "red//");
    EXPECT_EQ(marks_at(2), "red ");
    // The numbers after 38;5 and 48;2 belong to the colours. Read as codes of their own, the 7
    // would make y inverse.
    page.eval("screen.write(E + '[0;7mx' + E + '[0;1;38;5;5;48;2;1;5;7;4my')");
    EXPECT_EQ(shown(), "redxy//");
    EXPECT_EQ(marks_at(3), "background-white black inverse ");
    EXPECT_EQ(marks_at(4), "underline bold ");
    page.expect({{"screen.write('\\r\\ntwo\\r\\nthree'); screen.read(1, 0, 3)", "two"}});
    EXPECT_EQ(shown(), "redxy/two/three//");
    page.eval("screen.write(E + '[2J' + E + '[Hnew')");
    EXPECT_EQ(shown(), "new//");
    // Whatever scripts put in the place of its lines.
    for (const char* change : {"t.textContent = ''", "t.innerHTML = 'a<b></b>c'", "t.firstChild.remove()"}) {
        // The screen holds the text apart from the elements, so the next write brings the lines
        // back. Each round adds one more "!", hence starts_with.
        page.eval((std::string(change) + "; screen.write('!')").c_str());
        EXPECT_TRUE(shown().starts_with("new!")) << change;
    }
}

// Also when the oldest ones go.
TEST(Terminal, FollowsWhatIsPrinted) {
    tests::script_page page(
        "<terminal style='height: 100px; width: 200px'></terminal><script>const t = document.$('terminal'); let n = 0; "
        "const print = "
        "count => { while (count--) t.terminal.write(`${++n}\\r\\n`) }</script>");
    // The view has to stay at the end both while lines pile up and once old ones are dropped for
    // new ones.
    for (int lines : {30, 1000, 20, 20}) {
        page.eval(("print(" + std::to_string(lines) + ")").c_str());
        page.settle(50);
        page.expect({{"t.scrollHeight - t.clientHeight - t.scrollTop < 20", "true"}});
    }
    // Who has scrolled up by 100 pixels is left there when more is printed.
    page.eval("t.scrollTop -= 100; print(20)");
    page.settle(50);
    page.expect({{"t.scrollHeight - t.clientHeight - t.scrollTop > 90", "true"}});
}

}  // namespace
