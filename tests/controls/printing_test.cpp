// Documents on sheets of paper: shown, and saved as PDF files.
#include "controls/printing/pager.h"
#include "foundation/thread_calls.h"
#include "platform/engine_options.h"
#include "tests/net/test_server.h"
#include "tests/script/script_page.h"

#include <filesystem>
#include <thread>

namespace html {
namespace {

TEST(PaperSizes, HaveNamesOrAreLengths) {
    const struct {
        const char16_t *text, *expected;
    } rows[] = {
        {u"A4", u"210mm 297mm"},        {u"ledger", u"17in 11in"}, {u"210mm, 297mm", u"210mm 297mm"},
        {u"8.5in 11in", u"8.5in 11in"}, {u"a4 x", u"none"},        {u"210mm", u"none"},
        {u"0mm 297mm", u"none"},        {u"-1in 2in", u"none"},    {u"", u"none"},
    };
    for (const auto& row : rows) {
        const std::optional<paper_size> size = parse_page_size(row.text);
        const tool::ustring found = size ? size->width.to_string() + u" " + size->height.to_string() : u"none";
        EXPECT_EQ(found, row.expected) << tool::utf8::from_wchars(row.text).c_str();
    }
}

// Ten paragraphs of half an inch on paper of 4 by 2 inches, in which the template leaves some of the height.
constexpr char pager[] = "<body style='margin: 0'><frame id=p type=pager page-size='4in 2in' rows=2 cols=3>";

void load_ten_paragraphs(tests::script_page& page) {
    page.settle();
    page.eval(
        "globalThis.p = document.getElementById('p').pager;"
        "p.loadHtml('<title>Ten</title><style>p { margin: 0; height: 0.5in }</style>' +"
        "  Array.from({length: 10}, (_, i) => '<p>' + i + '</p>').join(''), 'http://h/ten')");
    page.settle();
}

TEST(Pager, ShowsSheetsOfADocument) {
    tests::script_page page(pager);
    load_ten_paragraphs(page);
    page.expect({
        {"p.pages > 3 && p.pages < 11", "true"},
        {"p.document.$$('p').length", "10"},
        {"p.templateDocument.$('#total-pages').textContent == p.pages", "true"},
        {"p.templateDocument.$('#document-url').textContent", "http://h/ten"},
        {"document.$$('pagebox').length", "6"},
        {"p.page = 0, p.page", "1"},
        {"p.page = 99, p.page == p.pages", "true"},
        {"document.$$('pagebox').filter(b => b.style.visibility != 'hidden').length", "1"},
        {"p.rows = 0, p.columns = 1, document.$$('pagebox').length", "1"},
        {"p.pageSize = 'a4 x', p.pageSize", "4in,2in"},
        {"p.rows = 100000, document.$$('pagebox').length", "0"},
        {"p.templateDocument.body.append(document.body)", "TypeError: operation disabled"},
        {"p.document.$('p').append(document.$('frame'))", "TypeError: operation disabled"},
    });
    page.eval("p.loadHtml('<img src=own.png>')");  // which lies beside the page, but has no address to print
    page.settle();
    page.expect(
        {{"p.document.url() == document.url()", "true"}, {"p.templateDocument.$('#document-url').textContent", ""}});
    page.eval("p.pageSize = 'a4'");
    page.settle();
    page.eval("document.getElementById('p').style = 'width: 300000px; height: 300000px'");
    page.settle();  // no memory holds a picture of such a sheet
    page.expect({{"p.pages", "1"}});
}

TEST(Pager, PaintsWhatScriptsPutIntoItsTemplate) {
    tests::script_page page(pager);
    page.settle();
    page.eval(R"(var p = document.getElementById("p").pager; p.loadHtml("<p>x");
        p.templateDocument.body.prepend(<img style="position: absolute; left: 0; top: 0; width: 4in; height: 2in"
            src="data:image/svg+xml,%3Csvg%20xmlns='http://www.w3.org/2000/svg'%3E%3Crect%20width='999'%20height='999'%20fill='red'/%3E%3C/svg%3E"/>))");
    page.settle();
    page.expect(
        {{"const {R, G} = new Graphics.Image(document.$('pagebox'), 40, 20).colorAt(20, 5); [R, G].join()", "255,0"}});
}

// As a script that runs while the page is loaded: nobody has to wait for anything.
TEST(Pager, IsReadyAtOnce) {
    tests::script_page page(
        "<body><frame id=p type=pager page-size=a4><script>const p = document.getElementById('p').pager;"
        "console.log(p.loadHtml('<p>Tea</p><script>document.$(\"p\").textContent = \"Tea for two\"<\\/script>'),"
        "  p.pages, p.savePDF({}).byteLength > 2000)</script>");
    EXPECT_EQ(page.take_messages(), "true 1 true\n");
    page.settle();
    page.expect({{"p.document.$('p').textContent", "Tea for two"}});
}

TEST(Pager, MayLeaveWhileItsPageIsAsked) {
    tests::script_page page("<body>");
    page.eval(
        "document.body.innerHTML = '<frame type=pager page-size=a4>'; var f = document.$('frame');"
        "f.onsizechanging = () => { f.outerHTML = 'b' }");
    page.expect({{"f.execCommand('edit:delete-next')", "false"}});
}

TEST(Pager, TakesAnotherTemplate) {
    tests::script_page page(pager);
    load_ten_paragraphs(page);
    page.eval(
        "p.loadHtml(p.document.outerHTML, 'http://h/', 'data:text/html,<style>body { margin: 0; padding: 0 }' +"
        "  'pageframe { display: block; size: * } [page-parity=odd] pageframe { margin: 0.5in 0.5in 0.5in 1in }' +"
        "  '[page-parity=even] pageframe { margin: 0.5in 1in 0.5in 0.5in }</style><body><pageframe></pageframe>')");
    page.settle();
    page.expect({{"p.pages", "5"}, {"p.loadHtml('x', 'http://h/', 'missing.html')", "false"}, {"p.pages", "5"}});
}

// Whatever comes late, and whoever else wants to show something on the same sheets.
TEST(Pager, SavesWhatWasAskedForLast) {
    const tests::server late([](const std::string& request) {
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
        const bool is_script = request.find("/fill.js") != std::string::npos;
        const std::string answer = is_script ? "document.body.append('Tea')" : "<p>Letter</p><pageframe></pageframe>";
        return "HTTP/1.1 200 OK\r\nContent-Type: " + std::string(is_script ? "text/javascript" : "text/html") +
               "\r\nContent-Length: " + std::to_string(answer.size()) + "\r\n\r\n" + answer;
    });
    tests::script_page page("<frame id=p type=pager page-size=a4></frame><frame id=f></frame>");
    page.settle();
    page.eval(("globalThis.server = '" + late.address() + "'; globalThis.p = document.$('#p').pager;" +
               "globalThis.f = document.$('#f').frame;" +
               "globalThis.saved = load => { load(); p.savePDF({}); return p.document.body.textContent.trim() }")
                  .c_str());
    page.expect({
        {"saved(() => p.loadFile('data:text/html,<body>Ann'))", "Ann"},
        {"saved(() => p.loadHtml(`<body><script src=${server}fill.js></script>`))", "Tea"},
        {"saved(() => p.loadHtml('<body>Bob', 'about:srcdoc', server + 'template.html'))", "Bob"},
        {"p.templateDocument.$('p').textContent", "Letter"},
        {"saved(() => { p.loadHtml('<body>Ann', 'about:srcdoc', server + 'other.html'); p.loadHtml('<body>Bob') })",
         "Bob"},
        {"saved(() => p.loadFile('none:missing'))", "TypeError: cannot load \"none:missing\""},
        {"saved(() => p.loadHtml('<body>Ann'))", "Ann"},
        {"f.loadFile('data:text/html,<body>Ann'), String.fromCharCode(...new "
         "Uint8Array(f.saveBytes())).includes('Ann')",
         "true"},
        // Neither timers nor what waits for a promise.
        {"setTimeout(() => p.loadHtml('<body>Bob'), 0); Promise.resolve().then(() => p.loadHtml('<body>Bob'));"
         "saved(() => p.loadHtml(`<head><script type=module>await 0; document.body.append('Lee')</script>"
         "  <script src=${server}fill.js></script></head><body>Ann`))",
         "AnnTeaLee"},
        {"Promise.resolve().then(() => p.loadHtml('<body>Bob'));"
         "saved(() => p.loadHtml(`<head><script>evalModule('await new Promise(done => setTimeout(done, 5))');"
         "  document.body.append('Lee')</script></head><body>Ann`))",
         "AnnLee"},
    });
    // Nor while a mail is awaited, which has a view of its own on the paper.
    page.eval("document.$('#p').setAttribute('sandbox', '')");
    page.expect(
        {{"setTimeout(() => p.loadHtml('<body>Bob'), 0); Promise.resolve().then(() => p.loadHtml('<body>Bob'));"
          "saved(() => p.loadHtml(`<body>Ann<img src=${server}late.png>`))",
          "Ann"}});
    page.settle();
    page.eval("document.$('#p').removeAttribute('sandbox')");
    // Nor calls of other threads.
    std::thread caller([&] { page.view->dispatch().post([&] { page.eval("p.loadHtml('<body>Bob')"); }, true); });
    while (!tool::async::thread_calls::current().has_some()) std::this_thread::yield();
    page.expect({{"saved(() => p.loadHtml(`<body><script src=${server}fill.js></script>`))", "Tea"}});
    page.settle();
    caller.join();
    page.expect({{"p.document.body.textContent", "Bob"}});
}

TEST(Pager, CutsWhatHasChanged) {
    tests::script_page page(pager);
    load_ten_paragraphs(page);
    page.eval("globalThis.before = p.pages");
    page.expect({
        {"p.document.body.style.paddingTop = '2in', p.pages > before", "true"},
        {"p.document.body.style.paddingTop = '', p.pages == before", "true"},
        {"p.templateDocument.body.style.padding = '0.5in', p.pages > before", "true"},
        // Also what takes its time.
        {"p.document.head.append(<style>{'body { transition: padding 1s } .x { padding-top: 9in }'}</style>),"
         "before = p.pages, p.document.body.classList.add('x'), p.savePDF({}), p.pages > before + 3",
         "true"},
    });
    page.eval("document.$('#p').on('pagination-start', () => p.pages)");
    page.eval("globalThis.told = 0; document.$('#p').on('pagination-end', () => ++told)");
    page.settle();
    page.eval("told = 0; p.document.body.classList.add('x'); p.document.body.style.lineHeight = '3'");
    page.settle();
    page.expect({{"told", "1"}});
}

TEST(Pager, HasRoomForWhatIsAsWideAsItsPaper) {
    tests::script_page page("<frame id=p type=pager page-size=a4></frame>");
    page.settle();
    page.eval(
        "globalThis.p = document.getElementById('p').pager;"
        "p.loadHtml('<style>body { margin: 0 } div { float: left; width: 70mm "
        "}</style><div>1</div><div>2</div><div>3</div>',"
        "  'about:srcdoc', 'data:text/html,<body style=\"margin: 0; padding: 0\"><pageframe style=\"display: block; "
        "size: *\">')");
    page.expect({{"new Set(p.document.$$('div').map(d => d.offsetTop)).size", "1"}});
}

TEST(Pager, CutsLongTextsBetweenTheirLines) {
    tests::script_page page(pager);
    load_ten_paragraphs(page);
    page.eval(
        "globalThis.sheets = tag => { p.loadHtml(`<style>body { white-space: pre; line-height: 0.3in }</style>` +"
        "  `<${tag}>a</${tag}>`.repeat(900), 'http://h/'); return p.pages + ' ' + p.savePDF({}).byteLength }");
    page.expect({{"sheets('text') == sheets('div')", "true"}, {"p.pages", "113"}});
}

TEST(Pager, GivesItsOwnRightsToWhatItShows) {
    platform::options().script_features = platform::engine_options::files;
    tests::script_page page("<frame type=pager></frame><frame type=pager sandbox=allow-scripts></frame>");
    page.settle();
    page.eval(
        "globalThis.pagers = document.$$('frame').map(f => f.pager); pagers.forEach(p => p.loadHtml("
        "'<script>globalThis.read = () => { try { return fetch(`file:///etc/passwd`, {sync: true}).ok }"
        " catch { return false } }<' + '/script>', 'letter.html'))");
    page.settle();
    EXPECT_EQ(page.eval("pagers.map(p => p.document.globalThis.read()).join()"), "true,false");
    platform::options().script_features = 0;
}

// A mail has a view of its own on the paper, too; lines stay whole all the same.
TEST(Pager, CutsMailsAsOtherPages) {
    tests::script_page page("<frame type=pager></frame><frame type=pager sandbox></frame>");
    page.settle();
    page.eval("document.$$('frame').forEach(f => f.pager.loadHtml('<p>one two three</p>'.repeat(99)))");
    page.settle();
    page.expect(
        {{"var [own, mail] = document.$$('frame').map(f => f.pager.pages + ' ' + f.pager.savePDF({}).byteLength);"
          "own == mail",
          "true"},
         {"own.split(' ')[0] > 2", "true"}});
}

TEST(Pager, SavesSheetsAsPdf) {
    tests::script_page page(pager);
    load_ten_paragraphs(page);
    const std::string path = std::filesystem::temp_directory_path() / ("fenlow-" + std::to_string(getpid()) + ".pdf");
    // Each page is an object of the file.
    page.eval(
        "globalThis.sheets = pages => { const b = p.savePDF({}, pages); if (!b) return b;"
        "  return (String.fromCharCode(...new Uint8Array(b)).match(/\\/Type \\/Page\\b/g) || []).length }");
    page.expect({
        {"sheets() == p.pages", "true"},
        {"sheets([3, 1, 3])", "3"},
        {"sheets([2, 0])", "1"},
        {"sheets([0])", "false"},
        {("p.savePDF({filePath: '" + path + "'})").c_str(), "TypeError: file I/O is disabled"},
    });
    platform::options().script_features = platform::engine_options::files;
    page.expect({
        {("p.savePDF({filePath: '" + path + "'})").c_str(), "true"},
        {"p.savePDF({filePath: '/none/such.pdf'})", "TypeError: cannot open /none/such.pdf"},
        {"p.savePDF({filePath: '/tmp/a\\0.pdf'})", "TypeError: path expected"},
    });
    platform::options().script_features = 0;
    EXPECT_GT(std::filesystem::file_size(path), 1000u);
    std::filesystem::remove(path);
}

}  // namespace
}  // namespace html
