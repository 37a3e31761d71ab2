// Scripts load, save and convert what an editor holds.
#include "foundation/file_writing.h"
#include "platform/engine_options.h"
#include "tests/script/script_page.h"

#include <gtest/gtest.h>
#include <filesystem>
#include <fstream>

namespace {

TEST(EditorScripts, LoadAndConvertContent) {
    tests::script_page page(
        "<htmlarea id=e></htmlarea><script>var ran = 0, heard = ''; const e = document.$('#e'), h = e.htmlarea;"
        "for (const name of ['ready', 'complete', 'load']) e.on(name, () => { heard += name + ' ' });");
    page.settle();
    page.expect({
        {"h.load('<!DOCTYPE html><html><body><p id=a>one</p><script>ran = 1</' + 'script><p onclick=\"ran = 1\">two', "
         "'mail.html')",
         "true"},
    });
    page.settle();
    page.expect({
        {"heard", "ready complete load "},
        {"h.url.split('/').pop() + h.isModified + h.body.tag + h.document.tag", "mail.htmlfalsebodyhtml"},
        {"h.body.$('#a').click(); h.body.$('p:last-child').click(); ran", "0"},
        {"e.value.includes('<script>ran = 1</' + 'script>') && e.value.includes('onclick=\"ran = 1\"')", "true"},
        {"e.execCommand('edit:insert-text', 'x'); h.isModified + h.body.$('#a').textContent", "truexone"},
        {"var s = h.contentToSource(); s[0].substr(s[3], 4) + (s[2] === s[3])", "one<true"},
        {"s[0].startsWith('<!DOCTYPE html>\\n<html>')", "true"},
        {"h.sourceToContent(s[0], s[1], s[3], s[3] + 2); e.selection.toString() + h.isModified", "ontrue"},
        {"h.contentToSource()[0] === s[0]", "true"},
        {"e.execCommand('edit:undo')", "false"},
        {"h.bytesToContent('x', 'y')", "TypeError: bad source"},
        {"h.load(1, 2)", "TypeError: html,url expected"},
        {"h.bytesToContent(h.contentToBytes(), 'b.html'); h.contentToSource()[0] === s[0]", "true"},
        {"h.load('<p>x</p><widget type=calendar><caption>Tea<p>at 9', 'c.html') && h.body.$('widget td').tag", "td"},
        {"h.load('<table><tr><b></b></tr></table>', 'c.html'); e.execCommand('edit:selectall') && "
         "e.execCommand('edit:insert-text', 'y')",
         "true"},  // a row without cells
        {"h.loadEmpty(); e.execCommand('edit:insert-text', 'y'); h.body.innerHTML + h.url", "<p>y</p>about:blank"},
        {"e.value = 'z'; e.execCommand('edit:insert-text', 'y'); e.innerHTML + h.url + h.document", "yznull"},
        {"h.save('nowhere')", "TypeError: file I/O is disabled"},
    });
}

// The title of a page is no text that people edit.
TEST(EditorScripts, FormatOnlyWhatIsEdited) {
    tests::script_page page("<htmlarea id=e></htmlarea><script>const e = document.$('#e')</script>");
    page.settle();
    page.eval("e.htmlarea.load('<html><head><title>T</title></head><body><p>one</p></body></html>', 'mail.html')");
    page.settle();
    page.eval("e.selection.setBaseAndExtent(e.$('title').firstChild, 0, e.$('p').firstChild, 1)");
    page.expect({{"[1, 2].map(time => e.execCommand('format:toggle-pre')).join()", "false,false"},
                 {"e.$('title').textContent + e.$('p').textContent", "Tone"}});
}

// Each letter brings the caret into view, and a page may answer that by another text.
TEST(EditorScripts, GiveAnotherTextWhilePeopleWrite) {
    tests::script_page page(
        "<htmlarea id=e style='width: 60px; height: 50px; white-space: nowrap; overflow: auto'></htmlarea><script>"
        "const e = document.$('#e'); document.on('~scroll', () => { e.value = 'new' }); e.focus()</script>");
    page.settle(50);
    for (int i = 0; i < 12; ++i) page.view->on_key(html::event_key::character, 'm', 0);
    page.expect({{"e.textContent.replaceAll('m', '')", "new"}});
    while (page.eval("e.execCommand('edit:undo')") == "true") {
    }
    page.expect({{"e.textContent", "new"}});
}

TEST(EditorScripts, SaveWholeFiles) {
    platform::options().script_features |= platform::engine_options::files;
    const std::string path = ::testing::TempDir() + "editor_scripts_test.html";
    tests::script_page page("<htmlarea id=e><p>one</p></htmlarea><script>const e = document.$('#e'), h = e.htmlarea;");
    page.settle();
    page.expect({
        {"e.execCommand('edit:insert-text', '\\u05D0'); h.isModified", "true"},
        {("h.save('" + path + "') + h.isModified").c_str(), "1"},
        {"h.save('/nowhere/at/all')", "false"},
    });
    const auto content = [&] {
        std::ifstream file(path);
        return std::string((std::istreambuf_iterator<char>(file)), {});
    };
    EXPECT_EQ(content(), "\xEF\xBB\xBF<p>\u05D0one</p>");
    // What people have begun here is their own, also once it was opened again.
    for (const std::string& begin : {std::string("h.loadEmpty()"), "h.load('file://" + path + "')"}) {
        page.eval((begin + "; e.execCommand('edit:insert-text', 'y'); h.save('" + path + "')").c_str());
        EXPECT_TRUE(content().starts_with("\xEF\xBB\xBF<html>")) << content();
    }

    // A draft holds what somebody has sent: his scripts don't run when it is opened again.
    page.eval(("globalThis.ran = 0; e.value = '<p>x<script>ran = 1</' + 'script>'; h.save('" + path +
               "'); h.load('file://" + path + "')")
                  .c_str());
    page.settle();
    page.expect({{"h.body.textContent.trim() + e.value.includes('ran = 1') + ran", "xran = 1true0"}});
    // Nor do they where a frame shows it, wherever the text stands.
    page.eval("document.body.append(<iframe/>)");
    for (const char* quote :
         {"e.value = text", "h.loadEmpty(), e.append(text)", "h.loadEmpty(), h.body.append(text)"}) {
        page.eval(("{ const text = '<p>x<script>ran = 1</' + 'script>'; " + std::string(quote) + "; h.save('" + path +
                   "') } document.$('iframe').frame.loadFile('" + path + "')")
                      .c_str());
        page.settle();
        page.expect(
            {{"!document.$('iframe').frame.document.globalThis.eval('document.parentElement') + ',' + ran", "true,0"}});
    }

    // Nor does a text that came into the styles or attributes of a page of the program.
    page.eval("const look = 'color: red; prototype: Evil', record = JSON.parse('{\"accesskey\": \"^S\"}')");
    const struct {
        const char* change;
        bool is_marked;
    } rows[] = {{"e.$('p').className = 'x'", false},
                {"e.$('p').setAttribute('style', look)", false},
                {"e.$('style').textContent = `p { ${look} }`", true},
                {"e.$('style').innerHTML = `p { ${look} }`", true},
                {"h.body.append(<style>{`p { ${look} }`}</style>)", true},
                {"h.body.append(<p {...record}/>)", true},
                {"h.body.patch(<body {...record}/>)", true}};
    for (const auto& row : rows) {
        std::ofstream(path) << "<html><head><style>p { color: blue }</style></head><body><p>x</p></body></html>";
        page.eval(("h.load('file://" + path + "'); " + row.change + "; h.save('" + path + "')").c_str());
        EXPECT_EQ(content().starts_with("\xEF\xBB\xBF<!-- saved from"), row.is_marked) << row.change << content();
        if (!row.is_marked) EXPECT_EQ(content().find("Evil"), std::string::npos) << row.change;
    }
    std::filesystem::remove(path);
    platform::options().script_features &= ~platform::engine_options::files;
}

}  // namespace
