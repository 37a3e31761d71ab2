// The examples in the documents run as they stand there, in windows of their own.
#include "tests/documents.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "platform/desktop/engine_window.h"
#include "platform/engine_options.h"
#include "platform/wing/wing.h"
#include "script/host_calls.h"
#include "script/script_runtime.h"
#include "script/script_view.h"
#include "view/window_params.h"

#include <gtest/gtest.h>

#include <map>

namespace {

// How somebody uses an example, and what he gets. Where it names things that its page doesn't show, they stand before
// it. Some are files that the example before them names; of these, only those with something before them run by
// themselves.
struct use {
    // The script's last value, as text, has to equal gives. With the defaults an example passes if
    // its page opens, runs a script and says nothing on the debug output.
    const char *script = "1", *gives = "1", *before = "", *file = "";
};
// The keys are headings as examples_in builds them, with the number behind. A heading that changes
// in a document has to change here too, or its example runs with the defaults. The scripts may run
// many times until their answer fits, so they have to bear that: the first question's script has
// ?. because its button may be gone by the second time. Where a script opens a dialog, it sets the
// timer that answers it before the click.
const std::map<std::string, use> uses{
    // README.md
    {"Fenlow 2", {"$('.wide').offsetWidth == 2 * $('.row > div').offsetWidth", "true"}},

    // docs/how-to.md
    {"Ask a question",
     {"setTimeout(() => Window.all.at(-1).close('yes'), 20), $('#remove')?.click(), $('p').textContent",
      "It is gone."}},
    {"Edit something in a dialog",
     {"setTimeout(() => Window.all.at(-1).document.$('[type=submit]').click(), 100), $('#edit').click(), "
      "$('#told').textContent.slice(0, 5)",
      "Tea, "}},
    {"Edit something in a dialog 2", {.file = "task.html"}},
    {"Ask before the window closes", {"$('#text').value", ""}},
    {"Give commands a menu bar and keys",
     {"$('#save').dispatchEvent(new Event('click', {bubbles: true})), $('#told').textContent", "save"}},
    {"Show a record in a form, and save it",
     {"$('[name=name]').value = 'Bob', $('[type=submit]').click(), $('form').value.name", "Bob"}},
    {"Keep appointments, and find those of a week", {"$('#week').childElementCount", "1"}},
    {"Remind people", {"Window.all.length > 1 && Window.all.at(-1).document.$('b').textContent", "Tea"}},
    {"Remind people 2", {"1", "1", "<script>const isToEnd = true</script>"}},
    {"Check what people fill in",
     {"$('[name=what]').value = 'Tea', $('button').click(), [...document.querySelectorAll('small')].map(e => "
      "e.textContent).join('|')",
      "|How much?"}},
    {"So that people can hear it",
     {"$('#add').click(), $('#wrong').textContent + $('#what').getAttribute('aria-invalid')", "What is to be done?true"}},
    {"Open a menu by the right mouse button",
     {"$('option:nth-child(2)').dispatchEvent(new Event('contextmenu', {bubbles: true})), $('#contacts').value",
      "Bob"}},
    {"Search and sort a list",
     {"$('#search').value = 'b', $('#search').dispatchEvent(new Event('input')), $('#sort').click(), "
      "$('#list').textContent",
      "Bread3Butter4"}},
    {"Show a table with heads, and let people choose a line",
     {"$('#parts').value = 2, $('tr:checked').textContent", "Nut0.2"}},
    {"Edit a line in place", {"edit($('option')), $('input').value", "Tea"}},
    {"Put lines into another order by the mouse",
     {"$('li').dispatchEvent(new Event('mousedown', {bubbles: true})),"
      "$('li:last-child').dispatchEvent(new Event('mousemove', {bubbles: true})), $('#list').textContent",
      "BreadMilkTea"}},
    {"Move boxes by the mouse, and resize them",
     {"tasks.value = tasks.value.map(task => ({...task, day: 2})), Window.this.update(), "
      "$('.day:last-child').textContent",
      "TeaWalk"}},
    {"Open a second window, and keep both in step",
     {"details || $('#open').click(), follow('Cake'), details.document.$('input').dispatchEvent(new Event('change')), "
      "$('#told').textContent",
      "Cake"}},
    {"Open a second window, and keep both in step 2", {.file = "details.html"}},
    {"Divide the window into panes", {"$('nav').offsetWidth", "150"}},
    {"Go back to the last page of a frame",
     {"$('frame').history.length + $('frame').frame.document.textContent", "0Tea"}},
    {"Write a mail", {"$('#table').click(), $('#mail').value.includes('<td>Tea')", "true"}},
    {"Show a mail or a page of strangers",
     {"$('#mail').frame.document.textContent.trim()", "Dear Ann, look at this."}},
    {"Edit source text, in colours",
     {"(at => new Range(at, at).marks().join())([$('#code').firstElementChild.firstChild, 3])", "keyword"}},
    {"Show a terminal", {"$('#screen').terminal.columns > 40", "true"}},
    {"Show a long list",
     {"$('#list').vlist.navigate('end'), choose(5), choose(lines.length), "
      "$('.chosen') == $('#list').lastElementChild && $('.chosen').textContent",
      "Line 199999"}},
    {"Show a long list 2",
     {"list.childElementCount + list.vlist.itemsAfter", "1000",
      "<widget type=virtual-list id=list></widget><script>const lines = Array(1000).fill('Tea'),"
      "items = (from, till) => lines.slice(from, till).map(line => <option>{line}</option>)</script>"}},
    {"Let a list grow at both ends", {"add('Hello'), shown.lastElementChild.textContent", "Hello"}},
    {"Scroll through a file, page by page",
     {"$('#bar').value = 1e6, show(), text.textContent.slice(-11)", "Line 199999"}},
    {"Draw a chart", {"$('#chart').lastElementChild.click(), $('#told').textContent", "Wednesday"}},
    {"Draw a chart 2", {"chart.getDatasetMeta(0).data.length", "3"}},
    {"Draw by the mouse",
     {"before.push(new Graphics.Image(sheet)), g.fillRect(0, 0, 9, 9), $('#undo').click(), "
      "new Graphics.Image(sheet).colorAt(5, 5) == 'white' && before.length",
      "0"}},
    {"Print", {"$('#sheets').pager.pages", "1"}},
    {"Talk to a server, and come back to it", {"$('#state').textContent", "Not connected"}},
    {"Talk to a server, and come back to it 2", {"1", "1", "<textarea id=field></textarea>"}},
    {"Write a PDF file, with a head and a foot of your own",
     {"$('#sheets').pager.pages, $('#sheets').pager.templateDocument.$('footer').innerText", "Sheet 1 of 1"}},
    {"Write a PDF file, with a head and a foot of your own 2", {.file = "sheet.html"}},
    {"Repeat the head of a table, and carry its sum over",
     {"$('#sheets').pager.pages == $('#sheets').pager.document.$$('table').length", "true"}},
    {"Follow the desktop's light or dark colours", {"getComputedStyle($('b')).color", "green"}},
    {"Write from right to left", {"getComputedStyle($('li')).direction", "rtl"}},

    // docs/desktop.md
    {"Components",
     {"$('ul > li.done').textContent + $('ul > button').click() + $('ul > button').textContent", "Teatrue1"}},
    {"Editors, and sheets of paper",
     {"mail.value", "<ul><li><b>Tea</b>Milk</li></ul>",
      "<htmlarea id=mail><p>Milk</p></htmlarea><script>document.querySelector('#mail').focus()</script>"
      "<plaintext id=notes></plaintext><frame type=pager id=preview page-size=a4 src='data:text/html,Tea'></frame>"}},
    {"Drawing",
     {"1", "1",
      "<div id=chart></div><p id=article>Tea</p><canvas id=canvas></canvas>"
      "<script>const file = {write: bytes => 1}</script>"}},
    {"Windows", {"1", "1", "<script>setTimeout(() => Window.all.at(-1).close('yes'), 50)</script>"}},
    {"Files, programs, sockets",
     {"typeof listed", "string",
      "<script>const files = ['notes.txt'], reload = () => {}; let listed; console.log = name => { listed = name }"
      "</script>"}},
    {"Classes by style sheets",
     {"$('.clock').constructor.name", "Clock",
      "<style>.clock { prototype: Clock url(clock.js); }</style><p class=clock></p>", "clock.js"}},
};

// Each example gets a window on the null platform, inside a temporary folder that is also the
// current one. The fixture is itself the debug output of the process, so whatever a page says
// lands in said_ and can be held against the example.
class Documents : public testing::Test, html::debug_output {
protected:
    Documents() {
        // A platform may be running already from elsewhere in the process, so it is ended before
        // the null one starts.
        wing::terminate();
        wing::init(wing::platform_id::null);
        html::set_process_debug_output(this);
        std::filesystem::create_directories(folder);
        // Examples and the test name their files without a folder, so the folder has to be the
        // current one before any of them is written.
        std::filesystem::current_path(folder);
        // Lets the pages find modules below node_modules. This throws if the link exists already,
        // so the folder has to be gone after each test.
        std::filesystem::create_directory_symlink(WEB_MODULES "/modules", folder + "/node_modules");
    }
    ~Documents() override {
        // The windowing ends first, while this object can still hear what is said about it. Then
        // the pointer to it is withdrawn, before the object goes.
        wing::terminate();
        html::set_process_debug_output(nullptr);
        // The test leaves the folder before deleting it. remove_all takes away the link to the
        // modules, but not what it points to.
        std::filesystem::current_path(before);
        std::filesystem::remove_all(folder);
    }

    // Makes a page of the example, opens it, and asks the script of its use until the answer fits
    // or five seconds are over. After that the page must have said nothing. An example that is a
    // file has its text on disk already, so its page is just what stands before it.
    void run(const tests::document_example& example, const use& used) {
        std::string page = used.before;
        // A script example gets its elements from the markup before it. The first script makes
        // each element with an id a global, so that the example can write mail or chart as its
        // document does. It has to stand before the module that uses them.
        if (!*used.file && example.language == "js")
            page +=
                "<script>for (const e of document.querySelectorAll('[id]')) globalThis[e.id] = e</script>"
                "<script type=module>" +
                example.text + "</script>";
        else if (!*used.file)
            page += example.text;
        html::window_params params;
        const std::string address = "file://" + folder + "/page.html";
        // The parameters point into address and page, so both have to outlive open(). The markup
        // comes from memory; the address is there so that relative names lead into the folder.
        params.url = address.c_str();
        params.markup = {reinterpret_cast<const tool::byte*>(page.data()), page.size()};
        params.width = 600, params.height = 400;
        const tool::handle<xwing::view<qjs::xview>> view = new xwing::view<qjs::xview>;
        // On failure this leaves run() alone, and the test goes on with the next example.
        ASSERT_TRUE(view->host().open(params));
        view->host().show();

        // The value of the whole text is that of the last expression in it. An exception becomes
        // its own message, so it shows up as a wrong answer and may still give way to the right
        // one in a later round.
        const std::string script = std::string("try { globalThis.$ = s => document.querySelector(s);") + used.script +
                                   "} catch (e) { String(e) }";
        std::string answer;
        const int64_t patience_ends = tool::async::clock_ms() + 5000;
        // Asks at least once. Timers, dialogs and loading need the application's turns, so some
        // are run before each question, and a wrong answer just means another round while there is
        // time.
        do {
            for (int i = 0; i < 5; ++i) xwing::application::instance().run_once(0);
            tool::value given;
            qjs::eval_text(*view->root(), script.c_str(), &given);
            answer = given.to_string_utf8().c_str();
        } while (answer != used.gives && tool::async::clock_ms() < patience_ends);
        EXPECT_EQ(answer, used.gives) << example.heading;
        // A few more turns, so that what the script has set going can still complain before the
        // silence is checked.
        for (int i = 0; i < 5; ++i) xwing::application::instance().run_once(0);
        // The exchange also empties said_, so that one example's messages aren't counted against
        // the next.
        EXPECT_EQ(std::exchange(said_, {}), "") << example.heading;
        view->host().close(true);
    }

    const std::string folder = testing::TempDir() + "documents";

private:
    // Takes in messages of each subsystem and severity, so a plain console.log is enough to fail
    // an example. That is why the use for "Files, programs, sockets" puts a function of its own in
    // the place of console.log.
    void message(html::debug_subsystem, html::debug_severity, const tool::ustring& text) override {
        said_ += tool::utf8::from_wchars(text).view();
    }

    const tool::auto_state<unsigned> allowed_{platform::options().script_features, ~0u};
    // Has to be a member with an initialiser: it is read before the constructor's body changes the
    // current path.
    const std::filesystem::path before = std::filesystem::current_path();
    std::string said_;
};

TEST_F(Documents, ShowPagesThatRun) {
    // Files that the examples take for granted. They have to be there before the first page opens.
    std::ofstream("notes.txt") << "Tea\n";
    std::ofstream("notes.htm") << "<p>Tea</p>";
    std::filesystem::copy(SOURCE_FOLDER "/docs/welcome.png", "photo.jpg");
    for (const char* document : {"README.md", "docs/how-to.md", "docs/desktop.md"}) {
        std::vector<tests::document_example> examples = tests::examples_in(document);
        // Other languages, such as shell commands, can't run in a page. Their examples have been
        // counted by now, so the numbers in the headings still fit the table.
        std::erase_if(examples, [](const auto& e) { return e.language != "html" && e.language != "js"; });
        EXPECT_FALSE(examples.empty()) << document;
        const auto use_of = [](const tests::document_example& example) {
            const auto known = uses.find(example.heading);
            return known == uses.end() ? use() : known->second;
        };
        // All files of a document are written before its first page runs, because a page may name
        // one that stands below it, as "Edit something in a dialog" does with the task.html of the
        // example after it.
        for (const tests::document_example& example : examples) {
            if (const char* file = use_of(example).file; *file) std::ofstream(file) << example.text;
        }
        for (const tests::document_example& example : examples) {
            const use used = use_of(example);
            // Skips those that are just files for others. clock.js has markup before it that loads
            // it, so it is written and run.
            if (!*used.file || *used.before) run(example, used);
            for (int i = 0; i < 5; ++i) xwing::application::instance().run_once(0);
            // run() has let go of its view by now, and the turns above give late work a chance to
            // end. A script runtime that still exists means that some reference keeps the page
            // alive.
            EXPECT_FALSE(qjs::runtime::existing()) << example.heading << ": something holds its page";
        }
    }
}

}  // namespace
