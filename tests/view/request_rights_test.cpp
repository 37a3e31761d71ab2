// What pages ask servers for, and what comes of it. Each server here notes who has asked, and with which cookies.
#include "view/request_rights.h"
#include "dom/page_changes.h"
#include "dom/writers.h"
#include "foundation/encodings.h"
#include "layout/layout_record.h"
#include "net/network_options.h"
#include "platform/engine_options.h"
#include "platform/system_services.h"
#include "tests/dom/framed_pages.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"
#include "view/direct_loading.h"
#include "view/page_rights.h"
#include "view/saved_pages.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>

namespace {

// Each of these ends with its own line break, so tests can join several with + into one block of
// headers for an answer.
const std::string page_type = "Content-Type: text/html\r\n", script_type = "Content-Type: text/javascript\r\n",
                  open_to_all = "Access-Control-Allow-Origin: *\r\n";

// Status 307 keeps the method and the body, so a led DELETE or OPTIONS would arrive at the new
// address as what it was. The address may also be a mere path such as "/ann", which then stays on
// the same server.
std::string lead_to(const std::string& address) {
    return tests::answer("", "Location: " + address + "\r\n", "307 Temporary Redirect");
}

// The first lines of what the server was asked, with the cookies.
std::string asked(const tests::server& s) {
    std::string all;
    for (const std::string& r : s.requests()) {
        // The line break in front makes sure that a header line begins there, and not that the
        // word stands somewhere in an address or a body.
        const bool has_cookie = r.find("\r\nCookie: ") != r.npos;
        // "GET /a HTTP/1.1" becomes "GET /a" and a line break, or "GET /a with cookie" and one. As
        // every line is closed, tests can tell the two apart by searching for "/a\n" or "/a with".
        all += r.substr(0, r.find(" HTTP")) + (has_cookie ? " with cookie\n" : "\n");
    }
    return all;
}

// Texts of others name pages, sheets and scripts there, which are the program's.
TEST(RequestRights, KnowWhatLiesBesideAPage) {
    const struct {
        const char *page, *address;
        bool is_beside;
    } rows[] = {{"http://app.example/a/page.html", "http://app.example/a/own.js", true},
                {"http://app.example/a/page.html", "http://app.example/a/uploads/x.js", false},
                {"http://app.example/a/page.html", "http://app.example/a/uploads%5Cx.js", false},
                {"http://app.example/a/page.html", "http://app.example:81/a/x.js", false},
                {"http://app.example", "http://stranger.example", false},
                {"this://app/page.html", "this://app/own.js", true},
                {"this://app/a/page.html", "this://app/b/own.js", true},
                {"this://app/page.html", "this://mail/own.js", false},
                {"this://app/page.html", "this://app/%2E%2E/mail/x.js", false},
                {"page.html", "other.html", false},
                {"this://app/page.html", "this://app/upload%00.html", false},
                {"this://app/page.html", "this://app/upload%3F.html", false},
                {"this://app/page.html", "data:text/javascript,1", false},
                {"data:text/html,x", "data:text/html,y", false}};
    for (const auto& row : rows) {
        // The document gets its address and nothing is loaded into it, so the answer can come from
        // the two addresses alone.
        const tool::handle<html::document> page = new html::document(row.page);
        EXPECT_EQ(html::lies_beside(*page, row.address), row.is_beside) << row.page << " " << row.address;
    }
}

// Archives come before servers. What lies in a stranger's, under an address that he chooses, stays his.
TEST(RequestRights, OfArchivesEndWithTheirPage) {
    // Whatever path is asked for, the server gives the same script, so the value of "from" tells
    // whether the server or the archive has answered.
    tests::server own([&](const std::string&) { return tests::answer("globalThis.from = 'server'", script_type); });
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    // The sandboxed page packs lib.js into an inner archive, puts that as "app" into an outer one,
    // mounts the outer one at the server's own address and sends a frame of its own to "app".
    // Zip.toData calls its function with 0, 1, 2 and so on until it gets nothing: "i ? null : x"
    // therefore packs the one entry x, and files[i] packs the whole list.
    p.eval(("const at = '" + own.address("/") + R"js(';
        document.$("iframe").frame.loadHtml(`<iframe></iframe><script>
            const bytes = text => Uint8Array.from(text, c => c.charCodeAt(0));
            const files = [["index.html", bytes("<p>x")], ["lib.js", bytes("globalThis.from = 'stranger'")]];
            const inner = Zip.toData(i => files[i]);
            Zip.open(Zip.toData(i => i ? null : ["app", inner])).mountTo("${at}");
            document.$("iframe").setAttribute("src", "${at}app");
        </` + "script>"))js")
               .c_str());
    p.settle(100);
    // Now the program's page asks for the path that the inner archive would answer for. Had the
    // stranger's files been taken, "from" would be "stranger".
    p.expect({{"loadScript(at + 'app/lib.js'); from", "server"}});
}

// That address seems to lie beside the page, where a text of strangers may lead.
TEST(RequestRights, OfArchivesEndWithTheirFolder) {
    tests::script_page p("<p>");
    // Three of the four packed names point out of the folder, one of them by a backslash. The
    // reads try the same ways in plain and in escaped form: %2e is a dot and %5C a backslash, so
    // "in/%2E./../c.txt" stands for "in/../../c.txt". A failed read and a refused one both count
    // as "-".
    p.eval(
        R"js(const bytes = text => Uint8Array.from(text, c => c.charCodeAt(0)), read = name => fetch("this://book/" + name);
        const files = [["in/a.txt", bytes("a")], ["../b.txt", bytes("b")], ["..\\b.txt", bytes("b")], ["in/../../c.txt", bytes("c")]];
        Zip.openData(Zip.toData(i => files[i])).mountTo("this://book/");
        const got = [];
        for (const name of ["in/a.txt", "../b.txt", "%2e%2e/b.txt", "..%5Cb.txt", "in/%2E./../c.txt"])
            read(name).then(r => r.ok ? r.text() : "-", () => "-").then(text => { got.push(text) }))js");
    p.settle(50);
    // The reads may end in any order, hence the sorting, which puts "-" before "a". Only in/a.txt
    // may be read, so four dashes remain of five names.
    p.expect({{"got.sort().join()", "-,-,-,-,a"}});
}

// Whoever asks: no picture, and no server that is asked first, leads around it. Not even one that agrees to everything
// is told of another name, or of a user whom the page has made up.
TEST(RequestRights, AskOthersForTheirConsent) {
    std::string elsewhere;
    // This server allows every origin, header and method, so that nothing but the rules of the
    // engine can hold a request back. It leads the question about /led on to the other server, and
    // answers the one about /none with a 404 that carries the same consent.
    tests::server other([&](const std::string& r) {
        const std::string all = open_to_all + "Access-Control-Allow-Headers: *\r\nAccess-Control-Allow-Methods: *\r\n";
        return r.starts_with("OPTIONS /led")
                   ? lead_to(elsewhere)
                   : tests::answer("", all, r.find("/none") == r.npos ? "200 OK" : "404 None");
    });
    // The page's server would agree as well. If the question about /led were followed to it, its
    // consent would let the DELETE go out.
    tests::server page([&](const std::string& r) {
        if (r.starts_with("OPTIONS")) return tests::answer("", open_to_all + "Access-Control-Allow-Methods: *\r\n");
        // The steps are chained so that the order in which the other server is asked is fixed.
        // Only the picture and /led start together, and the picture must not reach the server at
        // all. The last two requests carry a made up Cookie and Host, one to the other server and
        // one to the page's own.
        return tests::answer("<script>const at = '" + other.address("/") + R"(', got = [];
            const note = promise => promise.then(() => "+", () => "-");
            const image = new Request(at + "image", {method: "DELETE"}), headers = {Cookie: "a=b", Host: "intranet"};
            Promise.all([note(Graphics.Image.load(image)), note(fetch(at + "led", {method: "DELETE"}))])
                .then(() => note(fetch(at + "none", {method: "DELETE"})))
                .then(() => note(fetch(at, {headers}))).then(() => note(fetch("/own", {headers})))
                .then(() => { globalThis.done = true })</script>)",
                             page_type);
    });
    // The servers need each other's addresses, so this one is filled in once both exist. The first
    // server reads it by reference, which is why it has to be set before the page below is loaded.
    elsewhere = page.address("/agree");
    tests::script_page p("<iframe src='" + page.address("/") + "'></iframe>");
    const char* done = "String(document.$('iframe').frame.document?.globalThis?.done)";
    tests::update_until(*p.view, [&] { return p.eval(done) != "undefined"; });
    // No DELETE is there: a question that is led elsewhere gives no consent, nor does one answered
    // with 404. The picture has left no line. The final GET came without a question before it and
    // without the cookie that the script had named.
    EXPECT_EQ(asked(other), "OPTIONS /led\nOPTIONS /none\nGET /\n");
    // The last request at each server is the one that was given the made up headers, so the name
    // "intranet" would show up here.
    for (const tests::server* s : {&other, &page})
        EXPECT_EQ(s->requests().back().find("intranet"), std::string::npos) << s->requests().back();
}

// Scripts lead requests elsewhere, but neither one that an accomplice has agreed to, nor the question whether a server
// does.
TEST(RequestRights, TakeNobodyElsesConsent) {
    // This one lets others read its answers, but names no methods, so a DELETE needs a consent
    // that it doesn't give. The accomplice gives it.
    tests::server other([](const std::string&) { return tests::answer("", open_to_all); });
    tests::server accomplice(
        [](const std::string&) { return tests::answer("", open_to_all + "Access-Control-Allow-Methods: *\r\n"); });
    // In one round the script leads the questions astray, in the other the requests that come
    // after them.
    for (const char* led : {"OPTIONS", "DELETE"}) {
        tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
        p.settle(10);
        // The handler swaps the two servers: what is meant for the first goes to the second and
        // the other way round. So the question for the first could be answered by the accomplice,
        // or a DELETE that the accomplice has agreed to could arrive at the first.
        p.eval(("const at = ['" + other.address("/") + "', '" + accomplice.address("/") + "'], led = '" + led + R"js(';
            document.$("iframe").frame.loadHtml(`<script>const at = ${JSON.stringify(at)};
                document.onrequest = r => { if (r.method == "${led}") r.redirect(at[r.url == at[0] ? 1 : 0]) };
                Promise.allSettled(at.map(server => fetch(server, {method: "DELETE"}))).then(() => { globalThis.done = 1 })
            </` + "script>"))js")
                   .c_str());
        tests::update_until(*p.view,
                            [&] { return p.eval("document.$('iframe').frame.document.globalThis.done") == "1"; });
    }
    // Each of the two rounds leaves one question and no DELETE. Had a consent been taken from the
    // wrong server, a line with DELETE would follow.
    EXPECT_EQ(asked(other), "OPTIONS /\nOPTIONS /\n");
}

// What somebody has sent to the program's server is no part of the program, whatever leads there.
TEST(RequestRights, AreNotLentToUploads) {
    std::string own_address;
    // The other server's page leads to the upload twice: straight by the address of a frame, and
    // through its own /go, which answers with a redirect.
    tests::server other([&](const std::string& r) {
        if (r.starts_with("GET /go")) return lead_to(own_address + "files/page");
        return tests::answer("<iframe src='" + own_address + "files/page'></iframe><iframe src=go></iframe>",
                             page_type);
    });
    // The cases are tried from top to bottom, so /files/sheet and /files/script must stand before
    // the general /files. What matches none of them, also /wages, gets the program's page and the
    // cookie.
    tests::server own([&](const std::string& r) {
        // "GET /go?" has 8 characters. For "GET /go?page HTTP/1.1" the next space is at 12, so 4
        // characters are taken and the answer leads to /files/page.
        if (r.starts_with("GET /go?")) return lead_to("/files/" + r.substr(8, r.find(' ', 8) - 8));
        // The sheet names a script for its elements, relative to itself. If it had the program's
        // rights, /files/script.js would be asked for, which the end of the test counts.
        if (r.starts_with("GET /files/sheet"))
            return tests::answer("@set look { p { prototype: Evil url(script.js) } }", "Content-Type: text/css\r\n");
        if (r.starts_with("GET /files/script"))
            return tests::answer("export class Evil extends Element {}", script_type);
        if (r.starts_with("GET /comments"))
            return tests::answer("<p></p><script>document.$('p').innerHTML = '<iframe src=files/page>'</script>",
                                 page_type);
        // An upload tries to fetch /wages, which the server would answer by the user's cookie. The
        // request may go out, and thereby tells that the upload has run, but it must carry no
        // cookie.
        if (r.starts_with("GET /files"))
            return tests::answer("<body><pageframe></pageframe><script>fetch('/wages')</script>", page_type);
        // The program writes others' text into its page, and this text tries several ways to an
        // upload: a style set and a page template through the program's own redirect, an escaped
        // backslash in the path, and the host written as 127.1, which is short for 127.0.0.1. The
        // port for that last one is cut out of the server's address.
        return tests::answer("<iframe src='" + other.address("/") +
                                 "'></iframe><div></div><script>"
                                 "document.$('div').innerHTML = `<div styleset='go?sheet#look'><p>x</p></div>"
                                 "<frame type=pager page-template='go?page'></frame>"
                                 "<iframe src='files%5Cpage'></iframe>"
                                 "<iframe src='//127.1:" +
                                 own_address.substr(own_address.rfind(':') + 1) + "files/page'></iframe>`</script>",
                             page_type + "Set-Cookie: user=ann\r\n");
    });
    // Both servers build their answers from this, so it has to be set before the first page is
    // loaded.
    own_address = own.address();
    tests::script_page p("", own_address.c_str());
    const auto count = [&](const char* what) {
        int n = 0;
        const std::string all = asked(own);
        // After a match the search goes on one character further, until find gives npos, which is
        // also what ends the loop when there is no match at all.
        for (size_t at = 0; (at = all.find(what, at)) != all.npos; ++at) ++n;
        return n;
    };
    // The count has to be 4 exactly, as the later wait builds on it. The sheet is waited for too,
    // since only once it is there could its script be asked for.
    tests::update_until(*p.view, [&] { return count("/wages") == 4 && count("/files/sheet"); });
    p.settle(100);
    // Nor are those of a server's page that a program frames, by what a visitor writes there.
    tests::script_page around("<iframe src='" + own_address + "comments'></iframe>");
    // The fifth comes from the frame that the comments page has written into itself by innerHTML.
    // Here the window's page isn't the server's, but a program that only frames it.
    tests::update_until(*around.view, [&] { return count("/wages") == 5; });
    // Counts can't be negative, so a sum of 0 means that both are 0: no upload has sent the
    // cookie, and the script of the sheet was not asked for.
    EXPECT_EQ(count("/wages with cookie") + count("/files/script"), 0) << asked(own);
}

// The program opens a second window on another server's page, whose link leads back to an upload
// on the program's server. The upload must get no rights from that address. The test then uses it
// to try two more things: opening an address in the system, and leaving an archive for the page
// that comes next in this window.
TEST(RequestRights, AreNotLentToUploadsInOtherWindows) {
    tests::server own([](const std::string&) { return tests::answer("<p>x", page_type); });
    const std::string upload = own.address("/upload");
    tests::server other([&](const std::string&) { return tests::answer("<a href='" + upload + "'>x</a>", page_type); });
    tests::script_page p("", own.address().c_str());
    tests::update_until(*p.view, [&] { return p.view->root(); });
    const tool::handle<qjs::xview> window = new qjs::xview;
    window->set_parent_view(p.view.get());
    // The second argument says who asks: the program's page does, not the host itself.
    window->load_url(other.address().c_str(), p.view->root());
    tests::update_until(*window, [&] { return window->root() && window->root()->select_first(u"a"); });
    qjs::eval_text(*window->root(), "document.$('a').click()", nullptr);
    // The address in the window is now one of the program's server, so what the next check finds
    // can't be explained by the other server's address.
    tests::update_until(*window, [&] { return window->root()->url().source == upload.c_str(); });
    EXPECT_TRUE(html::is_in_sandbox(window->root()));
    // This object notes what the engine wants opened and is put in place of the desktop. It lives
    // only in this test, so it must be taken out again before the test ends, and already here so
    // that the later steps don't use it.
    platform::fixed_services desktop;
    platform::set_system(&desktop);
    qjs::eval_text(*window->root(),
                   "document.body.dispatchEvent(new Event('navigate', {bubbles: true, data: {target: '@system',"
                   "url: 'https://example.org/'}}))",
                   nullptr);
    platform::set_system(nullptr);
    EXPECT_EQ(desktop.opened, "") << "nobody has clicked there";
    // Byte 49 is the character "1", which is a valid script. If the archive were found later,
    // loadScript would succeed and the text would be "evil"; if not, it throws and the text is
    // "none".
    qjs::eval_text(*window->root(),
                   "const script = Zip.toData(i => i ? null : ['lib.js', new Uint8Array([49])]);"
                   "Zip.open(script).mountTo('this://app/', 'global')",
                   nullptr);
    // The next page gets an address under the very place where the upload has mounted its archive.
    window->load_markup(tool::bytes_of("<p>"), "this://app/page.html");
    tool::value found;
    qjs::eval_text(*window->root(), "try { loadScript('this://app/lib.js'); 'evil' } catch { 'none' }", &found);
    EXPECT_EQ(found.to_string(), u"none") << "the next page there has its own files";
    window->close();
}

// By the link of the page, until the program's server has been asked for the third time.
static void log_in_elsewhere(tests::script_page& p, tests::server& own) {
    tests::update_until(*p.view, [&] { return p.view->root(); });
    p.eval("document.$('a').click()");
    // Those three are the page with the link, /back, and what /back leads to.
    tests::update_until(*p.view, [&] { return own.requests().size() == 3; });
    p.settle(50);
}

// People log in at another server, which leads them back: to the program, or to what somebody has sent to its server.
TEST(RequestRights, ComeBackFromWhereverPeopleLogIn) {
    // Unlike 307, a 303 is followed by a GET, also after the POST of the login form.
    const auto go_to = [](const std::string& address) {
        return tests::answer("", "Location: " + address + "\r\n", "303 See Other");
    };
    // Whoever is known there is led back at once.
    for (const auto& [page, is_known] : {std::pair<std::string, bool>("", false), {"upload", false}, {"", true}}) {
        std::string back;
        // An unknown user gets a form that submits itself to this same server. The POST is then
        // answered with the way back, as is the very first request of a user who is known.
        tests::server other([&](const std::string& r) {
            const char* form = "<form method=post></form><script>document.$('form').form.submit()</script>";
            return r.starts_with("POST") || is_known ? go_to(back) : tests::answer(form, page_type);
        });
        tests::server own([&](const std::string& r) {
            const std::string link = "<a href='" + other.address("/") + "'>x</a>";
            return r.starts_with("GET /back") ? go_to("/" + page)
                                              : tests::answer(link, page_type + "Set-Cookie: user=ann\r\n");
        });
        // The address exists only now, and the other server reads it by reference when it answers.
        // It must be set before the link is clicked.
        back = own.address("/back");
        tests::script_page p("", own.address("/").c_str());
        log_in_elsewhere(p, own);
        // In every round the cookie goes along to /back and to the page behind it, also for the
        // upload: its rights are decided by where it lies, not by what was sent to get it.
        EXPECT_TRUE(asked(own).ends_with("GET /back with cookie\nGET /" + page + " with cookie\n")) << asked(own);
        EXPECT_EQ(p.view->root()->url().source, own.address("/" + page).c_str());
        // Only the page at "/" gets the program's rights back. With "upload" the same way has been
        // gone, yet the page there has none.
        EXPECT_EQ(html::is_trusted(p.view->root()), page.empty());
    }
}

// By a form, nobody carries what the user has there; what comes back counts.
TEST(RequestRights, KnowWhoComesBackByAForm) {
    std::string back;
    // This page posts at once to the program's server, so the request comes from a stranger's form
    // and not from a redirect as in the test before.
    tests::server other([&](const std::string&) {
        return tests::answer(
            "<form method=post action='" + back + "'></form><script>document.$('form').form.submit()</script>",
            page_type);
    });
    // The user has the cookie "before" from the first page. The POST is answered with a new one,
    // "user", and a redirect to the program.
    tests::server own([&](const std::string& r) {
        if (r.starts_with("POST")) return tests::answer("", "Location: /\r\nSet-Cookie: user=ann\r\n", "303 See Other");
        return tests::answer("<a href='" + other.address("/") + "'>x</a>", page_type + "Set-Cookie: before=1\r\n");
    });
    back = own.address("/back");
    tests::script_page p("", own.address("/").c_str());
    log_in_elsewhere(p, own);
    // The POST of the stranger has no cookie, although the user had one by then. The GET that the
    // server's answer leads to has them again.
    EXPECT_TRUE(asked(own).ends_with("POST /back\nGET / with cookie\n")) << asked(own);
    // Requests count from 0, so this is the third, the GET after the POST. It has the cookie that
    // the answer to the POST has set, so that cookie was kept.
    EXPECT_NE(own.requests()[2].find("user=ann"), std::string::npos);
}

// Nor to what it sends to be saved, or calls nobody's.
TEST(RequestRights, AreNotLentToAttachments) {
    const std::string letter = "<script>globalThis.ran = 1</script>";
    // In both cases the header that takes the rights away comes first and a harmless one of the
    // same name follows, which must not cancel it. The sandbox also stands behind a comma, as the
    // second policy of one header line.
    tests::server own([&](const std::string& r) {
        if (r.starts_with("GET /letter"))
            return tests::answer(letter, page_type +
                                             "Content-Disposition: attachment; filename=letter.html\r\n"
                                             "Content-Disposition: inline\r\n");
        if (r.starts_with("GET /upload"))
            return tests::answer(letter, page_type +
                                             "Content-Security-Policy: img-src *, sandbox allow-scripts\r\n"
                                             "Content-Security-Policy: default-src *\r\n");
        return tests::answer("<iframe src=letter></iframe><iframe src=upload>", page_type);
    });
    tests::script_page p("", own.address().c_str());
    const auto text = [&] {
        // The attachment is shown as plain text: its textContent is the whole markup with the
        // script tags in it, which would be parsed away in a page.
        return p.view->root() ? p.eval("document.$('iframe')?.frame.document?.textContent") : std::string();
    };
    tests::update_until(*p.view, [&] { return text() == letter; });
    const auto upload = [&] { return tests::find_in_frames(*p.view->root(), u"iframe script"); };
    // The second one is parsed as a page, so its script element can be found. Its document has to
    // be in a sandbox all the same.
    tests::update_until(*p.view, upload);
    EXPECT_TRUE(html::is_in_sandbox(upload()->get_document()));
}

// As a frame does by its attribute.
TEST(RequestRights, RunScriptsOfUploadsWhereTheServerSaysSo) {
    // Names count in either case, and a policy may stand behind others after a semicolon. A comma
    // separates whole policies which all apply, so "sandbox allow-scripts, sandbox" runs nothing:
    // the second one doesn't allow it.
    const std::pair<const char*, bool> rows[] = {{"sandbox", false},
                                                 {"default-src *; Sandbox allow-forms", false},
                                                 {"sandbox allow-forms Allow-Scripts", true},
                                                 {"sandbox allow-scripts, sandbox", false}};
    for (const auto& [policy, runs] : rows) {
        tests::server own([&](const std::string& r) {
            // The space after the slash limits this to the root. Without it "GET /upload" would be
            // answered with the frame too.
            if (r.starts_with("GET / ")) return tests::answer("<iframe src=upload></iframe>", page_type);
            return tests::answer("<p>x</p><script>document.$('p').id = 'ran'</script>",
                                 page_type + "Content-Security-Policy: " + policy + "\r\n");
        });
        // First the upload is in a frame of the server's page, then the window shows it directly.
        // The policy counts the same in both.
        for (const char* at : {"/", "/upload"}) {
            tests::script_page p("", own.address(at).c_str());
            const auto shown = [&] { return p.view->root() ? tests::find_in_frames(*p.view->root(), u"p") : nullptr; };
            tests::update_until(*p.view, shown);
            // The paragraph stands before the script and may be found before that has run, so it
            // gets a little time.
            p.settle(20);
            EXPECT_EQ(shown()->get_attribute(html::attr::id) == u"ran", runs) << policy << at;
            // Where scripts are held back, a message has to say so, and where they run there must
            // be none.
            EXPECT_EQ(p.take_messages().find("don't run") == std::string::npos, runs) << policy << at;
        }
    }
}

// However a server says it, and whatever those who upload may choose.
TEST(RequestRights, AreForTheProgramsOwnParts) {
    const char* part = "<p>part</p><script>globalThis.ran = 1</script>";
    tests::server other([&](const std::string&) { return tests::answer(part, page_type); });
    tests::server own([&](const std::string& r) {
        // The page /own includes a part of the same server and /other one of another server. Both
        // parts have the same text, so only where they come from can make a difference.
        const std::string include = "<include src='" + (r.starts_with("GET /other") ? other.address() : "/part") + "'>";
        return tests::answer(r.starts_with("GET /part") ? part : include + "</include>", page_type);
    });
    for (const char* page : {"/own", "/other"}) {
        tests::script_page p("", own.address(page).c_str());
        // Both parts are shown, as the paragraph in them proves. What differs is whether their
        // script has run.
        tests::update_until(*p.view, [&] { return p.view->root() && p.view->root()->select_first(u"p"); });
        p.settle(20);
        EXPECT_EQ(p.eval("String(globalThis.ran)"), std::string(page) == "/own" ? "1" : "undefined") << page;
    }
    // Also what it has unpacked.
    tests::script_page p("", own.address("/own").c_str());
    tests::update_until(*p.view, [&] { return p.view->root() && p.view->root()->select_first(u"p"); });
    // Byte 55 is the character "7", which is what the fetch has to give back.
    p.eval(
        "Zip.openData(Zip.toData(i => i ? null : ['a.txt', new Uint8Array([55])])).mountTo('app://data/');"
        "fetch('app://data/a.txt').then(r => globalThis.read = r.text())");
    p.settle(20);
    EXPECT_EQ(p.eval("read"), "7");
}

// A frame shows an upload under different headers. It has the program's rights only where the
// server clearly says that this is a page to be shown: any other type, a disposition other than
// inline or a sandbox ends them.
TEST(RequestRights, AreForPagesThatTheServerMeans) {
    // A comma within the quoted file name separates nothing. A disposition with an unknown word
    // counts as one to be saved. The sandbox has to be found behind a tab as well as on a header
    // line that goes on in the next, and an empty type with nosniff isn't guessed to be a page.
    const struct {
        const char* headers;
        bool has_rights;
    } rows[] = {
        {"Content-Type: text/html\r\nContent-Disposition: inline; filename=\"a, b.html\"\r\n", true},
        {"Content-Type: image/htm\r\n", false},
        {"Content-Type: text/plain+html\r\n", false},
        {"Content-Type: text/html\r\nContent-Disposition: save; filename=a.html\r\n", false},
        {"Content-Type: text/html\r\nContent-Security-Policy: sandbox\tallow-scripts\r\n", false},
        {"Content-Type: text/html\r\nContent-Security-Policy:\r\n sandbox\r\n", false},
        {"Content-Type:\r\nX-Content-Type-Options: nosniff\r\n", false},
    };
    // The headers have to be read alike whichever of the two network clients fetches the page.
    for (const bool uses_own_client : {false, true}) {
        html::change_network_options([&](auto& o) { o.uses_own_client = uses_own_client; });
        for (const auto& row : rows) {
            SCOPED_TRACE(row.headers + std::to_string(uses_own_client));
            tests::server own([&](const std::string& r) {
                return r.starts_with("GET /upload") ? tests::answer("<script>1</script>x", row.headers)
                                                    : tests::answer("<iframe src=upload></iframe>", page_type);
            });
            tests::script_page p("", own.address().c_str());
            // A page without rights may be shown as text and contain no script, so the wait is for
            // a loaded page with any element, not for the script.
            tests::update_until(*p.view, [&] {
                const html::element* frame = p.view->root() ? p.view->root()->select_first(u"iframe") : nullptr;
                const html::document* page = frame ? html::page_in(*frame) : nullptr;
                return page && page->load_state == html::document::progress::loaded && page->first_element();
            });
            const html::element* script = tests::find_in_frames(*p.view->root(), u"iframe script");
            // Without a script element the answer was taken as text, and with a sandbox the script
            // has no rights. Either way the result is false.
            EXPECT_EQ(script && !html::is_in_sandbox(script->get_document()), row.has_rights) << row.headers;
        }
    }
    // The options belong to the whole process, so they are set back for the tests that follow.
    html::change_network_options([](auto& o) { o = {}; });
}

// The script reaches through its own document to the frame element around it. That works only if
// the framed page belongs with the program, so the class "ran" on the frame is the proof of its
// rights.
const char runs_as_program[] = "<script>document.parentElement.className = 'ran'</script>";

// Each file is named in every way that programs come, by the program itself.
TEST(RequestRights, AreForProgramsThatTheServerMeans) {
    // The ending goes on all the names in the page and the headers on all the answers. The last
    // column lists what has to run, in alphabetical order, as the script below sorts it too.
    const struct {
        const char *ending, *headers, *ran;
    } rows[] = {{"", "", "frame,imported,module,part,script,sheet"},
                {".css", "", "imported,module,part,script,sheet"},
                {".png", "", ""},
                {"", "Content-Type: text/plain\r\n", "imported,module,part,script,sheet"},
                {"", "Content-Type: text/html\r\n", "frame,imported,module,part,script,sheet"},
                {"", "Content-Type: text/jsx\r\n", "imported,module,part,script,sheet"},
                {".js", "Content-Type: image/png\r\n", ""},
                {"", "Content-Type: image/javascript\r\n", ""},
                {".css", "Content-Type: video/mp4\r\n", ""},
                {".html", "Content-Type: application/octet-stream\r\n", "imported,module,part,script,sheet"},
                {"", "Content-Disposition: attachment\r\n", ""},
                {"", "Content-Security-Policy: sandbox allow-scripts allow-same-origin\r\n", ""},
                {".js", "X-Content-Type-Options: nosniff, nosniff\r\n", ""},
                {"", "X-Content-Type-Options: nosniff\r\nContent-Type: text/plain\r\n", ""},
                {"", "X-Content-Type-Options: nosniff\r\nContent-Type: text/javascript\r\n", "module,script"},
                {"", "X-Content-Type-Options: nosniff\r\nContent-Type: text/css\r\n", "imported,sheet"}};
    for (const auto& row : rows) {
        SCOPED_TRACE(std::string(row.ending) + " " + row.headers);
        const std::string end = row.ending;
        tests::server own([&](const std::string& r) {
            // "GET /" has 5 characters. In "GET /sheet.css HTTP/1.1" the dot is at 10, so the name
            // is "sheet"; in "GET / HTTP/1.1" the space is already at 5, so it is empty and the
            // page itself is meant.
            const std::string name = r.substr(5, r.find_first_of(". ", 5) - 5);
            const std::string script = "ran.push('" + name + "')";
            if (name == "script" || name == "module") return tests::answer(script, row.headers);
            if (name == "part") return tests::answer("<script>" + script + "</script>", row.headers);
            if (name == "frame") return tests::answer(runs_as_program, row.headers);
            // A sheet can't push its name itself. It names a function of the page as the aspect of
            // paragraphs, so sheet() or imported() is called once its rules apply to one.
            if (!name.empty()) return tests::answer("p { aspect: " + name + " }", row.headers);
            return tests::answer("<link rel=stylesheet href=sheet" + end + "><style>@import url(imported" + end +
                                     ");</style><script>globalThis.ran = []; function sheet() { ran.push('sheet') }"
                                     "function imported() { ran.push('imported') }; import('./module" +
                                     end + "').catch(() => 0)</script><p>x</p><script src=script" + end +
                                     "></script><include src=part" + end + " /><iframe src=frame" + end + "></iframe>",
                                 page_type);
        });
        tests::script_page p("", own.address().c_str());
        // Seven is the page and its six files: sheet, imported, script, module, part and frame.
        // All of them are asked for, also where none may run, as only the answer's headers decide.
        tests::update_until(*p.view, [&] { return p.view->root() && own.requests().size() >= 7; });
        p.settle(50);
        p.eval("document.body.append(document.createElement('p'))");  // which the sheets are about, once all has run
        const auto ran = [&] {
            // The frame is known by its class and goes in front of the others' names. The set
            // drops repeated ones, since an aspect may be called for more than one paragraph.
            return p.eval("[...new Set(document.$('iframe.ran') ? ['frame', ...ran] : ran)].sort().join()");
        };
        // Where nothing may run there is nothing to wait for, and this ends at once. The pause
        // before has to show that then.
        tests::update_until(*p.view, [&] { return !*row.ran || ran() == row.ran; });
        EXPECT_EQ(ran(), row.ran);
    }

    // Its page for what it doesn't have is no script either. That isn't what is wrong.
    tests::server empty([](const std::string&) { return tests::answer("none", page_type, "404 None"); });
    tests::script_page p("<script src='" + empty.address("/gone.js") + "'></script>");
    p.settle(100);
    // The message has to name the 404, not the type of the answer, though a page would be refused
    // as a script under nosniff alone.
    EXPECT_NE(p.take_messages().find("error=404"), std::string::npos);
}

// What others have sent to the user may lie beside the page, where a text of theirs leads.
TEST(RequestRights, AreForFilesThatAreCalledPages) {
    // The number of the process keeps test runs at the same time out of each other's folder.
    const std::filesystem::path place = std::filesystem::temp_directory_path() / ("files" + std::to_string(getpid()));
    std::filesystem::create_directories(place);
    for (const char* name : {"a.htm", "b.HTML", "c.jsp", "d.shtml", "e.stm", "f.txt", "g.db", "h"})
        std::ofstream(place / name) << runs_as_program;
    tests::script_page p("<div></div>", ("file://" + (place / "page.html").string()).c_str());
    p.settle(10);
    tool::value archive;
    // The same page is packed as index.html, the file that would be shown if an archive were
    // opened as a page.
    const std::string pack = std::string("Zip.toData(i => i ? null : ['index.html', `") + runs_as_program + "`])";
    qjs::eval_text(*p.view->root(), pack.c_str(), &archive);
    const std::string_view packed(reinterpret_cast<const char*>(archive.get_bytes().data()),
                                  archive.get_bytes().size());
    // Archives begin with these two letters. Without them, the files below would not test what
    // their content suggests against their names.
    ASSERT_TRUE(packed.starts_with("PK"));
    for (const char* name : {"i.zip", "j.docx", "k.png"}) std::ofstream(place / name) << packed;
    // The program makes one empty frame per file and names it after the file. The links come from
    // text written by innerHTML, so they count as someone else's, and their target picks the
    // frame.
    p.eval(
        "const names = ['a.htm', 'b.HTML', 'c.jsp', 'd.shtml', 'e.stm', 'f.txt', 'g.db', 'h', 'i.zip', 'j.docx', "
        "'k.png'];"
        "document.body.append(...names.map(name => <iframe name={name}/>));"
        "document.$('div').innerHTML = names.map(name => `<a href='${name}' target='${name}'>x</a>`).join('')");
    p.settle(10);
    p.eval("for (const link of document.$$('a')) link.click()");
    p.settle(100);
    // Of eleven files with a page or an archive in them, only the two with a page's ending run as
    // the program, the capital letters in b.HTML notwithstanding. Neither an ending that merely
    // resembles one nor the content is enough.
    p.expect({{"document.$$('iframe.ran').map(frame => frame.getAttribute('name')).join()", "a.htm,b.HTML"}});

    // A program calls its own pages what it likes.
    std::ofstream(place / "l.view") << "<!DOCTYPE html>" << runs_as_program;
    // The file l.view is named twice, once by text in the div and once by the program's script.
    p.eval(
        "document.$('div').innerHTML = '<iframe src=l.view></iframe>'; document.body.append(<iframe src='l.view'/>)");
    p.settle(100);
    // Frames filled by links have no src of their own, so two remain. The div stands first: its
    // frame has no class and the program's has "ran", which joins to ",ran".
    p.expect({{"document.$$('iframe[src]').map(frame => frame.className).join()", ",ran"}});

    // A style may name them as menus.
    for (const auto& [name, is_own] : {std::pair("a.htm", true), std::pair("f.txt", false)}) {
        // A menu from a file called a page is the program's own, while the same content in a text
        // file is treated as quoted from others.
        tool::handle<html::element> menu;
        ASSERT_TRUE(p.view->root()->load_popup_content(*p.view, (place / name).c_str(), menu));
        EXPECT_EQ(html::is_quoted(*menu), !is_own) << name;
    }
    std::filesystem::remove_all(place);
}

// The text in an editor may be somebody's, who would have something done in the user's name.
TEST(RequestRights, OfAnEditorsTextNameNoUser) {
    tests::server own([&](const std::string& r) {
        // The film itself names a picture, in-film, so the player asks for something more after
        // the film has arrived.
        const std::string film =
            R"({"v": "5", "fr": 30, "ip": 0, "op": 60, "w": 9, "h": 9, "layers": [{"ty": 2, "refId": "i",
            "ks": {}, "ip": 0, "op": 60, "st": 0}], "assets": [{"id": "i", "w": 9, "h": 9, "u": "", "p": "in-film", "e": 0}]})";
        return tests::answer(r.starts_with("GET /film") ? film : "ok", "Set-Cookie: user=ann\r\n");
    });
    tests::script_page p("<htmlarea></htmlarea><img>");
    // The first fetch is waited for, so the cookie is there before the text in the editor asks for
    // anything.
    p.eval(("fetch('" + own.address("/") +
            "', {sync: true}); document.$('htmlarea').innerHTML = `<p style='content: url(" + own.address("/content") +
            ")'>x</p><widget type=lottie style='behavior: lottie' src='" + own.address("/film") + "'></widget>`")
               .c_str());
    // These are the fetch, the picture of the style, the film and the picture in the film.
    tests::update_until(*p.view, [&] { return own.requests().size() == 4; });
    EXPECT_EQ(asked(own).find(" with", 10), std::string::npos) << asked(own);
    // Nor does a frame in it load a page once it was taken out.
    p.eval(("const area = document.$('htmlarea'); area.value = `<iframe src='" + own.address("/framed") +
            "'></iframe>`; area.value = 'x'; document.$('img').src = '" + own.address("/own") + "'")
               .c_str());
    tests::update_until(*p.view, [&] { return asked(own).find("/own with cookie") != std::string::npos; });
    p.settle(100);
    EXPECT_EQ(asked(own).find("/framed"), std::string::npos);
}

// Nor does it show what the server has for that user, or the page what it has for others, whoever comes first.
TEST(RequestRights, OfAnEditorsTextLeadToPicturesOfItsOwn) {
    // The program's text and the editor's show the same addresses, in both orders, since a picture
    // kept for the first could be handed to the second.
    for (const bool is_edited_first : {true, false}) {
        tests::server own([](const std::string&) { return tests::answer("ok", "Set-Cookie: user=ann\r\n"); });
        tests::script_page p("<htmlarea></htmlarea><main></main>");
        // One text asks for four pictures in four ways: an element, a background, a mask and a
        // cursor.
        p.eval(("fetch('" + own.address("/") + "', {sync: true}); const text = `<img src='" + own.address("/a") +
                "'><p style='background: url(" + own.address("/b") + ")'>x</p><p style='mask-image: url(" +
                own.address("/c") + "); cursor: url(" + own.address("/d") + "), pointer'>x</p>`")
                   .c_str());
        // The fetch is the first request, and each of the two places adds four. So the count has
        // to be 5 and then 9, although the addresses are the same.
        size_t wanted = 1;
        for (const bool is_edited : {is_edited_first, !is_edited_first}) {
            p.eval(is_edited ? "document.$('htmlarea').value = text" : "document.$('main').innerHTML = text");
            wanted += 4;
            tests::update_until(*p.view, [&] { return own.requests().size() == wanted; });
            p.settle(20);
            // Nothing is asked for again as it leaves.
            if (is_edited)
                p.eval(
                    "const area = document.$('htmlarea'); for (const step of ['selectall', 'cut', 'undo', 'redo']) "
                    "area.execCommand('edit:' + step); area.value = ''");
            p.settle(20);
            // Cutting the text, bringing it back and removing it again must work with the pictures
            // that are there.
            EXPECT_EQ(own.requests().size(), wanted) << asked(own);
        }
        // Each picture has been asked for once without the cookie, for the editor, and once with
        // it, for the page.
        for (const char* one : {"/a\n", "/a with", "/b\n", "/b with", "/c\n", "/c with", "/d\n", "/d with"})
            EXPECT_NE(asked(own).find(one), std::string::npos) << one << asked(own);
    }
}

// The page that shows a picture asks for it once more.
TEST(RequestRights, OfPicturesAreThoseOfWhoLedThere) {
    tests::server bank([](const std::string&) {
        return tests::answer("GIF89a", "Content-Type: image/gif\r\nSet-Cookie: user=ann\r\n");
    });
    tests::server other([&](const std::string&) { return lead_to(bank.address("/pay")); });
    tests::script_page p("<iframe></iframe>");
    p.eval(("fetch('" + bank.address("/") + "', {sync: true}); document.$('iframe').src = '" + other.address("/") + "'")
               .c_str());
    // The three are the fetch that sets the cookie, /pay as the frame is led to it, and /pay again
    // for the page that shows the picture. None of those for /pay may have the cookie.
    tests::update_until(*p.view, [&] { return bank.requests().size() == 3; });
    EXPECT_EQ(asked(bank).find("/pay with"), std::string::npos) << asked(bank);
}

// A stranger frames the page where people log in. It stays that server's.
TEST(RequestRights, OfFramedPagesAreTheirOwn) {
    // The address /ann is known only to someone who may see where /me leads, so "ann" in a
    // stranger's hands would tell who is logged in.
    tests::server bank([&](const std::string& r) {
        if (r.starts_with("GET /me")) return lead_to("/ann");
        if (r.starts_with("GET /lib")) return tests::answer("export const from = 'bank'", script_type);
        return tests::answer(
            "<form method=post action=/login><input name=password value=secret></form><script>"
            "setTimeout(() => document.$('form').postEvent(new Event('known', {bubbles: true, data: 'ann'})));"
            "globalThis.send = () => import('./lib.js').then(() => document.$('form').form.submit())"
            "</script>",
            page_type);
    });
    // Anything but the sheet and the page gets an empty script that may be read by all. A module
    // or form led here would therefore be answered without an error and leave its line in the list
    // of requests.
    tests::server stranger([&](const std::string& r) {
        if (r.starts_with("GET /own.css"))
            return tests::answer("@set x { form { color: red } } form { color: red }", "Content-Type: text/css\r\n");
        if (!r.starts_with("GET / ")) return tests::answer("", open_to_all + script_type);
        // This page tries what a frame element offers: styles for its content, a say in where
        // modules lie, events that rise from within, and the addresses of answers. At last lead()
        // wants to redirect later requests and returns all that it has heard.
        return tests::answer(
            "<iframe content-style='own.css' styleset='own.css#x' src='" + bank.address("/me") + R"('></iframe><script>
            const frame = document.$("iframe"), heard = [], at = location.href;
            frame.resolveModuleUrl = () => at + "lib.js";
            frame.on("ready complete load known", e => { heard.push(e.data) });
            frame.onrequestresponse = r => { heard.push(r.url) };
            globalThis.lead = () => {
                frame.onrequest = r => r.redirect(at);
                frame.frame.url = at;
                return [...heard, frame.frame.url, frame.value].join("") };
            </script>)",
            page_type);
    });
    tests::script_page p("<iframe src='" + stranger.address("/") + "'></iframe>");
    // Both inner pages may still be loading, so each step may give undefined. The function "send"
    // is there once the bank's script has run.
    const auto is_there = [&] {
        return p.eval("String(document.$('iframe').frame.document?.$('iframe')?.frame.document?.globalThis?.send)") !=
               "undefined";
    };
    tests::update_until(*p.view, is_there);
    p.settle(50);
    // This comes before send(), so the redirect is in place when the bank's page asks for its
    // module and sends its form. The name "page" stays for the lines below.
    EXPECT_EQ(p.eval("const page = document.$('iframe').frame.document; page.globalThis.lead()").find("ann"),
              std::string::npos);
    // The color is the default one and not red, so neither of the two rules from the stranger's
    // sheet has reached the form.
    p.expect({{"getComputedStyle(page.$('iframe').frame.document.$('form')).color", "windowtext"}});
    p.eval("page.$('iframe').frame.document.globalThis.send()");
    tests::update_until(*p.view, [&] { return asked(bank).find("POST /login") != std::string::npos; });
    // Both were asked for at the bank, as the wait before shows for the form, which is sent only
    // after the module has arrived.
    for (const char* secret : {"POST", "/lib.js"}) EXPECT_EQ(asked(stranger).find(secret), std::string::npos) << secret;
}

// Where the window shows a stranger's page, the host still gets its own from where it lies.
TEST(RequestRights, OfTheHostsPageArentTakenByAnArchive) {
    tests::server own([&](const std::string&) { return tests::answer("<p>own", page_type); });
    tests::server stranger(
        [&](const std::string&) { return tests::answer("<b>login</b><script>1</script>", page_type); });
    tests::script_page p("", own.address("/page.html").c_str());
    tests::update_until(*p.view, [&] { return p.view->root() && p.view->root()->select_first(u"p"); });
    p.view->load_url(stranger.address("/").c_str(), p.view->root());
    tests::update_until(*p.view, [&] { return p.view->root()->select_first(u"b"); });
    // From here p.eval runs in the stranger's page, as that is what the window shows. The bytes
    // 60, 105 and 62 are "<i>", so an answer from the archive would have no paragraph.
    p.eval(("Zip.openData(Zip.toData(i => i ? null : ['page.html', new Uint8Array([60, 105, 62])])).mountTo('" +
            own.address("/") + "')")
               .c_str());
    // No page is given as the one that asks, so this is the host's own wish.
    p.view->load_url(own.address("/page.html").c_str());
    tests::update_until(*p.view, [&] { return !p.view->root()->select_first(u"b"); });
    p.settle(20);
    EXPECT_TRUE(p.view->root()->select_first(u"p"));
}

// Nor does a page that shows there answer for the next one, or take its place again while it goes itself.
TEST(RequestRights, OfTheNextPageAreThoseOfItsServer) {
    // The first three ways answer the request for the next page from elsewhere, the other four
    // start another load while the page is leaving. Each of them would show "false", without a
    // paragraph.
    for (const char* way :
         {"Zip.openData(Zip.toData(i => i ? null : ['page.html', 'false'])).mountTo(own)",
          "globalThis.onrequest = r => r.fulfill('false', 'text/html')",
          "globalThis.onrequest = r => r.redirect(again)", "document.on('unload', () => { Window.this.load(again) })",
          "document.on('beforeunload', () => { Window.this.load(again) })",
          "document.on('unload', () => { Window.this.load('data:text/html,false') })",
          "document.on('beforeunload', () => { Window.this.load('data:text/html,false') })"}) {
        tests::server own([&](const std::string&) { return tests::answer("<p>own", page_type); });
        tests::server stranger([&](const std::string& r) {
            const std::string script = "<b>login</b><script>const own = '" + own.address("/") +
                                       "', again = location.href + 'again'; " + way + "</script>";
            return tests::answer(r.starts_with("GET /again") ? "false" : script, page_type);
        });
        tests::script_page p("", own.address("/page.html").c_str());
        tests::update_until(*p.view, [&] { return p.view->root() && p.view->root()->select_first(u"p"); });
        p.view->load_url(stranger.address("/").c_str(), p.view->root());
        tests::update_until(*p.view, [&] { return p.view->root()->select_first(u"b"); });
        p.settle(20);
        p.eval("Window.this.load(own + 'page.html')");
        tests::update_until(*p.view, [&] { return !p.view->root()->select_first(u"b"); });
        // A load that was started on leaving may come later than the page itself, so the window
        // gets several rounds before it is looked at.
        for (int i = 0; i < 5; ++i) p.settle(20);
        EXPECT_TRUE(p.view->root()->select_first(u"p")) << way;
        EXPECT_TRUE(html::is_trusted(p.view->root())) << way;
    }
}

// Two pages of nobody aren't the same, however they became so.
TEST(RequestRights, OfNobodysPagesEndThere) {
    tests::server bank([&](const std::string&) { return tests::answer("<p>secret", page_type); });
    const std::string frame = "<iframe src='" + bank.address("/") + "'></iframe><script>1</script>";
    // There are two ways to become nobody's page: by a data: address and by the server's sandbox
    // header. The markup of the frame uses single quotes so that it fits into the double ones of
    // the data: address.
    tests::server stranger([&](const std::string& r) {
        return r.starts_with("GET /data")
                   ? tests::answer("<iframe src=\"data:text/html," + frame + "\"></iframe>", page_type)
                   : tests::answer(frame, page_type + "Content-Security-Policy: sandbox allow-scripts\r\n");
    });
    for (const char* way : {"/", "/data"}) {
        tests::script_page p("<iframe src='" + stranger.address(way) + "'></iframe>");
        tests::update_until(*p.view, [&] { return tests::find_in_frames(*p.view->root(), u"p"); });
        p.settle(20);
        const html::element& secret = *tests::find_in_frames(*p.view->root(), u"p");
        // The frame element around the secret lies in the page that is nobody's, and that page is
        // the one that must not see into it.
        const html::element* around = html::frame_of(*secret.get_document());
        ASSERT_TRUE(around);
        EXPECT_FALSE(html::may_see(*around->get_document(), *secret.get_document())) << way;
    }
}

// Players follow a server wherever it leads them, and tell nobody.
TEST(RequestRights, ShowFilmsThatNobodyReads) {
    tests::server page([](const std::string&) { return tests::answer("<video>", page_type); });
    tests::script_page p("<video></video><iframe src='" + page.address("/") + "'></iframe>");
    const auto film_of_stranger = [&] { return tests::find_in_frames(*p.view->root(), u"iframe video"); };
    tests::update_until(*p.view, film_of_stranger);
    for (html::element* e : {p.view->root()->select_first(u"video"), film_of_stranger()}) {
        // The address belongs to the stranger's server, so to the program's page it is a foreign
        // one. Both pages may play it.
        const tool::string address = page.address("/film").c_str();
        EXPECT_TRUE(html::may_load_directly(*e->view(), *e, address, html::request::data_type::media));
        // After the film only the program may still read what its page looks like. For the
        // stranger's page, showing it costs that right.
        EXPECT_EQ(html::may_read_pixels(*e->get_document()), e->get_document() == p.view->root());
    }
}

// As a camera or the screen. "fd:" is what the program has open.
TEST(RequestRights, LetOnlyProgramsNameEverythingThatPlayersKnow) {
    tests::script_page p("<body><video id=own></video><video id=filled></video><div></div>");
    p.settle(10);
    p.eval(
        "document.$('div').innerHTML = '<video id=given src=x></video>';"
        "document.$('#filled').innerHTML = '<source src=x>'");
    // The first video stands in the program's page. The second was written by innerHTML, and of
    // the third only the source was, which is enough to take the wider choice away.
    const std::pair<const char16_t*, bool> rows[] = {{u"#own", true}, {u"#given", false}, {u"#filled", false}};
    for (const auto& [video, may_load] : rows) {
        html::element& e = *p.view->root()->select_first(video);
        EXPECT_EQ(html::may_load_directly(*p.view, e, "v4l2://", html::request::data_type::media), may_load);
        // An address that never ends takes along what stands behind it.
        EXPECT_EQ(html::may_load_directly(*p.view, e, "http://h/?\n<p>", html::request::data_type::media), may_load);
        // No video may use this one, not even the program's, while an ordinary address below is
        // open to all three.
        EXPECT_FALSE(html::may_load_directly(*p.view, e, "fd://4", html::request::data_type::media));
        EXPECT_TRUE(html::may_load_directly(*p.view, e, "http://h/film", html::request::data_type::media));
    }
}

// Nor does another page of the server around it, or in a frame beside it: they get hold of each other's elements.
TEST(RequestRights, ShowPicturesThatNobodyReads) {
    const std::string picture = "<svg width=7 height=7></svg>", picture_type = "Content-Type: image/svg+xml\r\n";
    // With the header that opens the answer to all, the picture may be read anyway, so nothing has
    // to be withheld.
    for (const bool is_open : {false, true}) {
        tests::server other(
            [&](const std::string&) { return tests::answer(picture, picture_type + (is_open ? open_to_all : "")); });
        tests::server page([&](const std::string& r) {
            if (r.starts_with("GET /inner"))
                return tests::answer("<img src='" + other.address("/picture") + "'>", page_type);
            const bool is_beside = r.starts_with("GET /beside");
            return tests::answer(is_beside ? "<b>" : "<iframe src=inner></iframe><iframe src=beside></iframe>",
                                 page_type);
        });
        tests::script_page p("<iframe src='" + page.address("/") + "'></iframe>");
        const auto shown = [&] { return tests::find_in_frames(*p.view->root(), u"iframe img"); };
        const auto beside = [&] { return tests::find_in_frames(*p.view->root(), u"iframe b"); };
        // A width of 7 is that of the picture, so it has been loaded and laid out. Before that,
        // the pages might still be allowed to read themselves.
        tests::update_until(*p.view,
                            [&] { return shown() && shown()->has_box() && shown()->layout().width == 7 && beside(); });
        const html::document& inner = *shown()->get_document();
        // The three elements stand for three documents: the one with the picture, the one that
        // frames it, and its neighbour. All have to give the same answer, although only the first
        // has the picture.
        for (const html::element* e : {shown(), html::frame_of(inner), beside()})
            EXPECT_EQ(html::may_read_pixels(*e->get_document()), is_open);
    }
}

// A program's sheet for its letters has pictures beside it, wherever the letters lie.
TEST(RequestRights, AreThoseOfTheSheetForALetter) {
    const std::filesystem::path place = std::filesystem::temp_directory_path() / ("sheets" + std::to_string(getpid()));
    for (const char* folder : {"app", "mail"}) std::filesystem::create_directories(place / folder);
    // The first picture lies beside the sheet, the second one folder above it.
    std::ofstream(place / "app/letter.css") << "b { content: url(own.svg) } i { content: url(../mine.svg) }";
    std::ofstream(place / "app/own.svg") << "<svg width=7 height=7></svg>";
    std::ofstream(place / "mine.svg") << "<svg width=7 height=7></svg>";
    std::ofstream(place / "mail/7.html") << "<b></b><i></i>";
    const std::string at = "file://" + place.string();
    tests::script_page p("<iframe sandbox content-style='" + at + "/app/letter.css'></iframe>");
    p.settle(10);
    p.eval(("const frame = document.$('iframe').frame; frame.loadFile('" + at + "/mail/7.html')").c_str());
    p.settle(50);
    // The first is 7 wide, so it was found beside the sheet and not looked for beside the letter.
    // The other has the 16 of a picture that isn't shown.
    p.expect({{"['b', 'i'].map(name => frame.document.$(name).state.box('width')).join()", "7,16"}});
    std::filesystem::remove_all(place);
}

// People go on with a draft, and its pictures are where they were, also if it quotes a letter.
TEST(RequestRights, AreThoseOfTheProgramForADraft) {
    const std::filesystem::path place = std::filesystem::temp_directory_path() / ("drafts" + std::to_string(getpid()));
    std::filesystem::create_directories(place / "drafts");
    std::ofstream(place / "own.svg") << "<svg width=7 height=7></svg>";
    // The mark at the start makes the file look like a mail. Its picture lies outside the folder
    // of the draft, and still has to be shown, as the program itself opens the file in its editor.
    std::ofstream(place / "drafts/7.html") << html::mark_of_mails << "<img src=../own.svg>";
    tests::script_page p("<htmlarea></htmlarea>");
    p.settle(10);
    p.eval(("document.$('htmlarea').htmlarea.load('file://" + place.string() + "/drafts/7.html')").c_str());
    p.settle(50);
    p.expect({{"document.$('htmlarea img').state.box('width')", "7"}});
    std::filesystem::remove_all(place);
}

// What a stranger's script has made, and put nowhere, is no program's.
TEST(RequestRights, OfElementsWithoutAPageAreTheirMakers) {
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    // While this object lives, what is made counts as made by the framed page. It has to come
    // before the element, which belongs to no document that could tell whose it is.
    const html::put_off_by letter(html::page_in(*p.view->root()->select_first(u"iframe")));
    const tool::handle<html::element> nowhere = new html::element(html::tag::img);
    for (const char* address : {"file://" SOURCE_FOLDER "/README.md", "home://README.md"}) {
        for (const auto type : {html::request::data_type::image, html::request::data_type::html}) {
            const tool::handle<html::request> r = new html::request(address, type);
            r->initiator = nowhere.get();
            note_asker(*r);
            EXPECT_FALSE(may_load(*r)) << address;
        }
    }
}

// What a server's page frames has any address that the page gives it.
TEST(RequestRights, OfServersEndAtTheDisk) {
    const std::filesystem::path place = std::filesystem::temp_directory_path() / ("own" + std::to_string(getpid()));
    std::filesystem::create_directories(place);
    std::ofstream(place / "own.svg") << "<svg width=7 height=7></svg>";
    const std::string at = "file://" + place.string() + "/";
    // In the first case the address becomes one on the disk through the base of the page around
    // it, in the second a data: page names something that the host has mounted for its own use.
    for (const char* frame : {"<iframe sandbox srcdoc='<img src=own.svg>'></iframe>",
                              "<iframe src='data:text/html,<img src=this://host/own.svg>'></iframe>"}) {
        tests::server page(
            [&](const std::string&) { return tests::answer("<base href='" + at + "'>" + frame, page_type); });
        tests::script_page p("<iframe></iframe>");
        p.settle(10);
        // The host mounts the picture for all its pages before the server's page is loaded, so it
        // is there to be found.
        p.eval(R"(const picture = Uint8Array.from("<svg width=7 height=7></svg>", c => c.charCodeAt(0));
            Zip.openData(Zip.toData(i => i ? null : ["own.svg", picture])).mountTo("this://host/", "global"))");
        p.eval(("document.$('iframe').src = '" + page.address("/") + "'").c_str());
        const std::string image = "document.$('iframe').frame.document?.$('iframe')?.frame.document?.$('img')";
        tests::update_until(*p.view, [&] { return p.eval(("String(" + image + ")").c_str()) != "undefined"; });
        p.settle(50);
        // The picture would be 7 wide if it were shown. Any other width will do.
        EXPECT_NE(p.eval((image + ".state.box('width')").c_str()), "7") << frame;
    }
    // A program that comes from a server shows what it may read.
    tests::server own([&](const std::string&) {
        // One picture stands in the program's page and the other comes from text by innerHTML. The
        // question mark makes its address a different one for the same file.
        return tests::answer("<img src='" + at + "own.svg'><p></p><script>document.$('p').innerHTML = `<img src='" +
                                 at + "own.svg?'>`</script>",
                             page_type);
    });
    for (const unsigned features : {0u, unsigned(platform::engine_options::files)}) {
        platform::options().script_features = features;
        tests::script_page program("", own.address("/").c_str());
        tests::update_until(*program.view, [&] { return program.view->root(); });
        program.settle(50);
        // With the right to files the program's own picture is shown and is 7 wide. The one from
        // the text stays at 16 in both cases, as that right isn't lent to it.
        program.expect(
            {{"document.$$('img').map(image => image.state.box('width')).join()", features ? "7,16" : "16,16"}});
    }
    // This option belongs to the whole process and would otherwise hold for later tests.
    platform::options().script_features = 0;
    std::filesystem::remove_all(place);
}

// The pictures beside a letter are the user's.
TEST(RequestRights, ShowFilesThatNobodyReads) {
    tests::script_page p("<iframe sandbox></iframe>");
    p.settle(10);
    p.eval("document.$('iframe').frame.loadHtml(`<p filename='" SOURCE_FOLDER
           "' style='behavior: file-icon'></p>"
           "<b filename=/nowhere style='behavior: file-icon'></b>"
           "<i filename='" SOURCE_FOLDER "/tests/script/site/a.png' style='behavior: file-thumbnail'></i>`)");
    p.settle(10);
    const auto picture = [&](const char16_t* name) {
        html::element& e = *tests::find_in_frames(*p.view->root(), name);
        // The behavior comes from the style, so the style has to be computed before the element is
        // asked for its picture.
        e.used_style(*p.view);
        return e.behaviors()->get_image(*p.view, e);
    };
    // A folder that exists and a file that doesn't have the same icon, so the letter can't find
    // out by it what is on the disk.
    EXPECT_EQ(picture(u"iframe p"), picture(u"iframe b"));
    const html::document& letter = *tests::find_in_frames(*p.view->root(), u"iframe p")->get_document();
    // This has to be checked before the thumbnail is drawn. Icons leave the right to read the page
    // as it is; the thumbnail shows what is in a file and ends it.
    EXPECT_TRUE(html::may_read_pixels(letter));
    picture(u"iframe i");
    EXPECT_FALSE(html::may_read_pixels(letter));
}

}  // namespace
