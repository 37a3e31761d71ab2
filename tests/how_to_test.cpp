// The pages of docs/how-to.md run as they stand.
#include "foundation/scope.h"
#include "platform/engine_options.h"
#include "tests/script/script_page.h"

#include <fstream>
#include <sstream>

namespace {

// Loads the examples of the how-to document as pages, runs one script in each and compares the
// answer as text. page_below cuts the first html block at or after a heading out of the document.
// The test goes through a table of heading, script and expected answer, and gives each row a page
// of its own. The page is settled before the script and again after it, and only then are its
// messages taken. Headings are matched by their exact text, so renaming one in the document means
// changing its row too.
std::string page_below(std::string_view heading) {
    std::ifstream file(SOURCE_FOLDER "/docs/how-to.md");
    // A file that can't be opened puts nothing into the stream. The text is then empty, neither
    // search finds anything, and the result is the empty string that the test stops at.
    const std::string text = (std::ostringstream() << file.rdbuf()).str();
    constexpr std::string_view opening = "```html\n";
    // The line break belongs to the heading searched for, so a longer heading that begins with the
    // same words isn't taken for it.
    const size_t section = text.find("## " + std::string(heading) + "\n"), start = text.find(opening, section);
    if (section == text.npos || start == text.npos) return "";
    // The opening has 8 characters. With it at 100 and the closing fence at 150, the page is the
    // 150 - 100 - 8 = 42 characters from 108 on.
    return text.substr(start + opening.size(), text.find("```", start + opening.size()) - start - opening.size());
}

TEST(HowTo, RunsAsItStands) {
    // The object needs its name: an unnamed one would be gone at the end of this statement, before
    // the first page is loaded.
    const tool::auto_state allowed(platform::options().script_features, ~0u);
    // Steps are joined by commas, so they run in order and the last one gives the answer. In "|How
    // much?" the bar parts two messages, of which the first is empty.
    const struct {
        const char *heading, *script, *gives;
    } rows[] = {
        {"Ask for a file, and write it", "$('#open').click(), $('#save').click(), $('#text').value", ""},
        {"Ask a question", "$('#remove').textContent", "Delete"},
        {"Ask before the window closes", "$('#text').value", ""},
        {"Give commands a menu bar and keys",
         "$('#save').dispatchEvent(new Event('click', {bubbles: true})), $('#told').textContent", "save"},
        {"Check what people fill in",
         "$('[name=what]').value = 'Tea', $('button').click(), [...document.querySelectorAll('small')].map(e => "
         "e.textContent).join('|')",
         "|How much?"},
        {"Show an icon in the panel, with a menu", "typeof Window.this.trayIcon", "function"},
        {"Open a menu by the right mouse button",
         "$('option:nth-child(2)').dispatchEvent(new Event('contextmenu', {bubbles: true})), $('#contacts').value",
         "Bob"},
        {"Let people select text", "$('article').hasAttribute('selectable')", "true"},
        {"Search and sort a list",
         "$('#search').value = 'b', $('#search').dispatchEvent(new Event('input')), $('#sort').click(), "
         "$('#list').textContent",
         "Bread3Butter4"},
        {"Edit a line in place", "edit($('option')), $('input').value", "Tea"},
        {"Put lines into another order by the mouse",
         "$('li').dispatchEvent(new Event('mousedown', {bubbles: true})),"
         "$('li:last-child').dispatchEvent(new Event('mousemove', {bubbles: true})), $('#list').textContent",
         "BreadMilkTea"},
        {"Take files that are dropped into the window", "$('#told').textContent", "Drop files here."},
        {"Open a second window, and keep both in step", "follow('Tea')", ""},
        {"Draw the window's frame yourself", "$('header b').textContent", "Tea"},
        {"Go back to the last page of a frame", "$('frame').history.length + $('frame').frame.document.textContent",
         "0Tea"},
        {"Show a letter or a page of strangers", "$('#letter').frame.document.textContent.trim()",
         "Dear Ann, look at this."},
        {"Show a long list", "$('#list').vlist.navigate('end'), $('#list').lastElementChild.textContent",
         "Line 199999"},
        {"Scroll through a file, page by page", "$('#bar').value = 1e6, show(), text.textContent.slice(-11)",
         "Line 199999"},
        {"Draw a chart", "chart.getDatasetMeta(0).data.length", "3"},
        {"Print", "$('#sheets').pager.pages", "1"},
        {"Follow the desktop's light or dark colours", "getComputedStyle($('b')).color", "green"},
        {"Write from right to left", "getComputedStyle($('li')).direction", "rtl"},
    };
    for (const auto& row : rows) {
        std::string page = page_below(row.heading);
        ASSERT_NE(page, "") << row.heading;
        constexpr std::string_view fetched = "node_modules/";
        // Only the first such path is replaced, and pages without one stay as they are. The new
        // path is relative to the folder in the address given to the page below.
        if (const size_t at = page.find(fetched); at != page.npos) page.replace(at, fetched.size(), "modules/");
        tests::script_page shown(page, "file://" WEB_MODULES "/page.html");
        shown.settle();
        shown.eval("globalThis.$ = s => document.querySelector(s)");
        shown.expect({{row.script, row.gives}});
        shown.settle();
        EXPECT_EQ(shown.take_messages(), "") << row.heading;
    }
}

}  // namespace
