// The examples in the documents run as they stand there, in windows of their own.
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "platform/desktop/engine_window.h"
#include "platform/engine_options.h"
#include "platform/wing/wing.h"
#include "script/host_calls.h"
#include "script/script_view.h"
#include "tests/documents.h"
#include "view/window_params.h"

#include <gtest/gtest.h>

#include <map>

namespace {

// What a reader does with an example, and what he gets. Where it names things that its page doesn't show, they stand before it.
struct use {
    const char *script, *gives, *before = "";
};
const std::map<std::string, use> uses{
    // README.md
    {"Fenlow 2", {"$('.wide').offsetWidth == 2 * $('.row > div').offsetWidth", "true"}},

    // docs/how-to.md
    {"Ask a question",
     {"setTimeout(() => Window.all.at(-1).close('yes'), 20); $('#remove').click(); $('p').textContent", "It is gone."}},
    {"Ask before the window closes", {"$('#text').value", ""}},
    {"Give commands a menu bar and keys",
     {"$('#save').dispatchEvent(new Event('click', {bubbles: true})), $('#told').textContent", "save"}},
    {"Show a record in a form, and save it",
     {"$('[name=name]').value = 'Bob', $('[type=submit]').click(), JSON.stringify($('form').value.name)", "\"Bob\""}},
    {"Check what people fill in",
     {"$('[name=what]').value = 'Tea', $('button').click(), [...document.querySelectorAll('small')].map(e => "
      "e.textContent).join('|')",
      "|How much?"}},
    {"Open a menu by the right mouse button",
     {"$('option:nth-child(2)').dispatchEvent(new Event('contextmenu', {bubbles: true})), $('#contacts').value",
      "Bob"}},
    {"Search and sort a list",
     {"$('#search').value = 'b', $('#search').dispatchEvent(new Event('input')), $('#sort').click(), "
      "$('#list').textContent",
      "Bread3Butter4"}},
    {"Edit a line in place", {"edit($('option')), $('input').value", "Tea"}},
    {"Put lines into another order by the mouse",
     {"$('li').dispatchEvent(new Event('mousedown', {bubbles: true})),"
      "$('li:last-child').dispatchEvent(new Event('mousemove', {bubbles: true})), $('#list').textContent",
      "BreadMilkTea"}},
    {"Open a second window, and keep both in step",
     {"$('#open').click(), details.document.$('input').value = 'Cake', details.document.$('input').dispatchEvent(new "
      "Event('change', {bubbles: true})), $('#told').textContent",
      "Cake"}},
    {"Divide the window into panes", {"$('nav').offsetWidth", "150"}},
    {"Go back to the last page of a frame",
     {"$('frame').history.length + $('frame').frame.document.textContent", "0Tea"}},
    {"Write a letter", {"$('#letter').edit, $('#table').click(), $('#letter').value.includes('<td>Tea')", "true"}},
    {"Show a letter or a page of strangers",
     {"$('#letter').frame.document.textContent.trim()", "Dear Ann, look at this."}},
    {"Edit source text, in colours",
     {"(at => new Range(at, at).marks().join())([$('#code').firstElementChild.firstChild, 3])", "keyword"}},
    {"Show a terminal", {"$('#screen').terminal.read(0, 0, 80).trim() != ''", "true"}},
    {"Show a long list", {"$('#list').vlist.navigate('end'), $('#list').lastElementChild.textContent", "Line 199999"}},
    {"Let a list grow at both ends",
     {"showOlder(), add('Hello'), $('#talk').firstElementChild.textContent + $('#talk').lastElementChild.textContent",
      "Letter 941Hello"}},
    {"Scroll through a file, page by page", {"$('#bar').value = 1e6, show(), text.textContent.slice(-11)", "Line 199999"}},
    {"Draw a chart", {"chart.getDatasetMeta(0).data.length", "3"}},
    {"Print", {"$('#sheets').pager.pages", "1"}},
    {"Talk to a server, and come back to it", {"$('#state').textContent", "Not connected"}},
    {"Write a PDF file, with a head and a foot of your own",
     {"$('#sheets').pager.templateDocument.$('footer').innerText", "Sheet 1 of 1"}},
    {"Follow the desktop's light or dark colours", {"getComputedStyle($('b')).color", "green"}},
    {"Write from right to left", {"getComputedStyle($('li')).direction", "rtl"}},
};

class Documents : public testing::Test, html::debug_output {
protected:
    Documents() {
        wing::terminate();
        wing::init(wing::platform_id::null);
        html::set_process_debug_output(this);
        std::filesystem::create_directories(folder);
        std::filesystem::current_path(folder);
        std::filesystem::create_directory_symlink(WEB_MODULES "/modules", folder + "/node_modules");
    }
    ~Documents() override {
        wing::terminate();
        html::set_process_debug_output(nullptr);
        std::filesystem::current_path(before);
        std::filesystem::remove_all(folder);
    }

    void write(const char* name, const std::string& text) { std::ofstream(folder + "/" + name) << text; }

    void run(const tests::document_example& example) {
        const auto known = uses.find(example.heading);
        const use used = known == uses.end() ? use{"1", "1"} : known->second;
        const std::string page = used.before + (example.language == "js"
                                                    ? "<body><script type=module>" + example.text + "</script>"
                                                    : example.text);
        html::window_params params;
        const std::string address = "file://" + folder + "/page.html";
        params.url = address.c_str();
        params.markup = {reinterpret_cast<const tool::byte*>(page.data()), page.size()};
        params.width = 600, params.height = 400;
        const tool::handle<xwing::view<qjs::xview>> view = new xwing::view<qjs::xview>;
        ASSERT_TRUE(view->host().open(params));
        view->host().show();

        const std::string script = std::string("try { globalThis.$ = s => document.querySelector(s);") + used.script +
                                   "} catch (e) { String(e) }";
        std::string answer;
        const int64_t patience_ends = tool::async::clock_ms() + 5000;
        do {
            for (int i = 0; i < 5; ++i) xwing::application::instance().run_once(0);
            tool::value given;
            qjs::eval_text(*view->root(), script.c_str(), &given);
            answer = given.to_string_utf8().c_str();
        } while (answer != used.gives && tool::async::clock_ms() < patience_ends);
        EXPECT_EQ(answer, used.gives) << example.heading;
        for (int i = 0; i < 5; ++i) xwing::application::instance().run_once(0);
        EXPECT_EQ(std::exchange(said_, {}), "") << example.heading;
        view->host().close(true);
    }

    const std::string folder = testing::TempDir() + "documents";

private:
    void message(html::debug_subsystem, html::debug_severity, const tool::ustring& text) override {
        said_ += tool::utf8::from_wchars(text).view();
    }

    const tool::auto_state<unsigned> allowed_{platform::options().script_features, ~0u};
    const std::filesystem::path before = std::filesystem::current_path();
    std::string said_;
};

TEST_F(Documents, ShowPagesThatRun) {
    for (const char* document : {"README.md", "docs/how-to.md", "docs/desktop.md"}) {
        const std::vector<tests::document_example> examples = tests::examples_in(document);
        EXPECT_FALSE(examples.empty()) << document;
        for (const tests::document_example& example : examples) {
            if (example.language == "html" || example.language == "js") {
                const int64_t t0 = tool::async::clock_ms();
                run(example);
                fprintf(stderr, "%s %d\n", example.heading.c_str(), int(tool::async::clock_ms() - t0));
            }
        }
    }
}

}  // namespace
