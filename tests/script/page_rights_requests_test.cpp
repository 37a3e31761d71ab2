// What strangers' pages get from servers, archives and files, and whose it is.
#include "net/request.h"
#include "tests/dom/framed_pages.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"
#include "view/page_rights.h"
#include "view/request_rights.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <thread>

namespace {

// A frame goes where a link in it leads: for the page that has the link, also when a script says that nobody has sent
// it.
TEST(PageRights, ArentThoseOfTheFrameForLinksOfNobody) {
    tests::script_page p("<iframe></iframe>");
    p.settle();
    p.eval("const frame = document.$('iframe').frame; frame.loadHtml(`<a href='file://" SOURCE_FOLDER
           "/tests/script/site/order.html'>x</a><script>for (const way of ['~navigate', 'navigate']) document.on(way, "
           "e => { e.source = null });"
           "document.$('a').click()<` + `/script>`, 'http://localhost/')");
    p.settle();
    p.expect({{"frame.document.$$('a').length", "1"}});
}

// Scripts and sheets could be read by running and applying them. A book in a folder of its own keeps its own, and a
// frame gives its sheet to whatever it shows.
TEST(PageRights, LetSandboxedPagesShowWhatLiesBesideThem) {
    tests::script_page p("<iframe sandbox=allow-scripts content-style='this://app/of-frame.css'></iframe>");
    p.settle(10);
    p.eval(
        R"js(const letter = `<link rel=stylesheet href=own.css><img src=own.svg><p>x</p><script src=own.js></` + `script>
            <script>import("./own.js").catch(() => {}); try { loadScript("own.js") } catch {}
            fetch("own.js").then(() => { globalThis.read = "fetched" }, () => {});
            const other = document.body.appendChild(document.createElement("iframe"));
            other.src = "more.css";
            setTimeout(() => { if (other.frame.document?.textContent) globalThis.read = "framed" }, 20)</` + `script>`;
        const files = {"own.js": "globalThis.read = 1", "own.css": "@import 'more.css'; p { var(own): 1 }",
            "more.css": "p { var(more): 1 }", "of-frame.css": "@import 'more-of-frame.css';",
            "more-of-frame.css": "p { var(given): 1 }", "own.svg": "<svg width=7 height=7></svg>", "letter.html": letter};
        const mount = address => Zip.openData(Zip.toData(i => {
            const name = Object.keys(files)[i];
            return name && [name, Uint8Array.from(files[name], c => c.charCodeAt(0))];
        })).mountTo(address);
        mount("this://app/"); mount("this://book/"); mount(new URL(".", document.url()).href);
        const frame = document.$("iframe").frame;
        const framed = `<iframe id=inner></iframe><script>document.$("iframe").frame.loadHtml(` +
            JSON.stringify(letter).replaceAll("</", "<\\/") + `, "this://book/letter.html")</` + `script>`;
        const seen = () => {
            const page = frame.document.$("#inner")?.frame.document ?? frame.document;
            return ["own", "more", "given"].map(name => page.$("p").style.variable(name) ?? "-")
                .concat(page.$("img").state.box("width"), page.globalThis.read ?? "-").join() })js");
    const struct {
        const char *way, *seen;
    } rows[] = {{"frame.loadHtml(letter)", "-,-,1,7,-"},
                {"frame.loadFile('letter.html')", "-,-,1,7,-"},
                {"frame.loadFile('this://book/letter.html')", "1,1,1,7,1"},
                {"frame.loadHtml(framed)", "-,-,-,7,-"}};
    for (const auto& row : rows) {
        p.eval(row.way);
        p.settle(50);
        EXPECT_EQ(p.eval("seen()"), row.seen) << row.way;
    }
    // Hosts have their own idea of "..".
    p.eval("frame.loadFile('this://book/letter.html')");
    p.settle(50);
    const tool::handle<html::request> r =
        new html::request("this://book/%2E%2E/app/of-frame.css", html::request::data_type::style);
    r->initiator = tests::find_in_frames(*p.view->root(), u"iframe p");
    html::note_asker(*r);
    EXPECT_FALSE(html::may_load(*r));
}

// Whatever their address looks like.
TEST(PageRights, TakeNoOtherFilesForSheets) {
    const std::filesystem::path place = std::filesystem::temp_directory_path() / ("letters" + std::to_string(getpid()));
    std::filesystem::create_directory(place);
    std::ofstream(place / "8.txt") << "html { --answer: 'secret'; }";
    std::ofstream(place / "own.css") << "html { --own: 'style'; }";
    std::ofstream(place / "7.html")
        << "<link rel=stylesheet href='own.css?2'><link rel=stylesheet href='8.txt'>"
           "<link rel=stylesheet href='8.txt?.css'><link rel=stylesheet href='8.txt%00.css'><p>";
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    p.eval(("document.$('iframe').frame.loadFile('file://" + place.string() + "/7.html')").c_str());
    p.settle(50);
    p.expect({{"var look = document.$('iframe').frame.document.style; look.variable('own') + look.variable('answer')",
               "styleundefined"}});
    std::filesystem::remove_all(place);
}

TEST(PageRights, TellNothingOfFilesThatTheyCantRead) {
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    p.eval(R"(frame = document.$("iframe").frame; frame.loadHtml(`<script>said = [];
        for (const load of [Audio.load, Graphics.Image.load])
            for (const name of ["file.js", "none.js", "modules"]) load(name).catch(e => said.push(e))</` + `script>`))");
    p.settle(100);
    p.expect({{"frame.document.globalThis.eval('said.length + [...new Set(said)].join()')",
               "6404,the page may only show the image"}});
}

// They may call them as the application calls its own.
TEST(PageRights, BringFontsForTheirPagesAlone) {
    tests::script_page p(
        "<b style='font-family: Liberation Sans'>illegible</b><iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    p.eval(
        "const width = page => page.$('b').state.box('width'); before = width(document);"
        "frame = document.$('iframe').frame; frame.loadHtml(`<style>@font-face { font-family: Liberation Sans;"
        "src: local('DejaVu Sans Mono') } b { font-family: Liberation Sans }</style><b>illegible</b>`)");
    p.settle(10);
    p.expect({{"width(document) == before", "true"},
              {"width(frame.document) > before", "true"},
              {"getComputedStyle(frame.document.$('b')).fontFamily", "Liberation Sans"}});
    p.eval("frame.loadHtml('<b style=\"font-family: Liberation Sans\">illegible</b>')");  // the next mail
    p.settle(10);
    p.expect({{"width(frame.document) == before", "true"}});
    p.eval(
        "document.$('b').style.backgroundImage = `url(\"data:image/svg+xml,<svg><style>@font-face { font-family: "
        "Liberation Sans; src: local('DejaVu Sans Mono') }</style><text>x</text></svg>\")`; "
        "document.body.append(<i/>)");
    p.settle(10);
    p.eval(
        "document.body.innerHTML = '<b style=\"font-family: Liberation Sans\">illegible</b><htmlarea></htmlarea>';"
        "document.$('htmlarea').htmlarea.load('<head><style>@font-face { font-family: Liberation Sans; src: "
        "local(\"DejaVu Sans Mono\") }</style></head><p>x', 'x.html')");
    p.settle(10);
    p.expect({{"width(document) == before", "true"}});
}

// A program has an archive at the address of a server, and shows a book in there beside an advertisement.
TEST(PageRights, FindArchivesAtTheirOwnAddress) {
    const std::string type = "Content-Type: text/html\r\n";
    tests::server books([&](const std::string&) { return tests::answer("globalThis.from = 'server'"); });
    const std::string page = "<script src='" + books.address("/x.js") + "'></script>";
    tests::server other([&](const std::string&) { return tests::answer(page, type); });
    tests::server own([&](const std::string&) { return tests::answer("<p><script>1</script>", type); });
    for (const std::string& address : {std::string("page.html"), own.address("/")}) {
        tests::script_page p(address == "page.html" ? "<p>" : "", address.c_str());
        tests::update_until(*p.view, [&] { return p.view->root() && p.view->root()->select_first(u"p"); });
        p.settle(10);
        p.eval(("const files = [['page.html', `" + std::string(page).insert(page.find("/script>"), "\\") +
                "`], ['x.js', `globalThis.from = 'archive'`]];"
                "Zip.openData(Zip.toData(i => files[i])).mountTo('" +
                books.address("/") + "'); document.$('p').append(<iframe src='" + books.address("/page.html") +
                "'/>, <iframe src='" + other.address("/") + "'/>)")
                   .c_str());
        const char* got = "document.$$('iframe').map(f => String(f.frame.document?.globalThis?.from)).join()";
        tests::update_until(*p.view, [&] { return p.eval(got).find("undefined") == std::string::npos; });
        EXPECT_EQ(p.eval(got), "archive,server") << address;
    }
}

// These would tell which program it is.
TEST(PageRights, KnowNoFontsOfTheProgram) {
    tests::script_page p(
        "<style>@font-face { font-family: Corporate; src: local('DejaVu Sans Mono') } "
        "* { font-family: Corporate, Liberation Sans }</style><b>illegible</b><iframe sandbox=allow-scripts></iframe>"
        "<htmlarea></htmlarea>");
    p.settle(10);
    p.eval(
        "const width = page => page.$('b').state.box('width'); frame = document.$('iframe').frame;"
        "frame.loadHtml('<b style=\"font-family: Corporate, Liberation Sans\">illegible</b><i>x</i>');"
        "document.$('htmlarea').htmlarea.load('<b style=\"font-family: Corporate\">illegible</b>', 'x.html')");
    p.settle(20);
    p.expect({{"width(frame.document) < width(document)", "true"},
              {"width(document.$('htmlarea').htmlarea.document) == width(document)", "true"},
              {"getComputedStyle(frame.document.$('b')).fontFamily", "Corporate,Liberation Sans"}});
}

// What a program tells its own sheets may be anything. It may also tell them otherwise what the system says.
TEST(PageRights, AskTheSystemInTheirSheets) {
    tests::script_page p("<iframe sandbox></iframe>");
    p.view->set_media_var(u"account", 1);
    p.view->set_media_var(u"device", u"phone");
    p.eval(
        "frame = document.$('iframe').frame; frame.loadHtml(`<style>@media account { b { color: red } }"
        "@media ticket { b { color: red } } @media device == \"phone\" { i { color: red } }"
        "@media os == \"none\" { u { color: red } }</style><b>x</b><i>x</i><u>x</u>`)");
    p.settle(20);
    p.view->set_media_var(u"ticket", 1);
    p.view->set_media_var(u"os", u"none");
    for (const char* when : {"at first", "later"}) {
        p.settle(20);
        EXPECT_EQ(p.eval("[...'biu'].map(e => getComputedStyle(frame.document.$(e)).color == 'red').join()"),
                  "false,true,true")
            << when;
        p.view->refresh_media();
    }
}

// Whoever puts an archive at the address of a server doesn't speak for that.
TEST(PageRights, ArentThoseOfAnAddressThatAnArchiveHas) {
    tests::server other([&](const std::string&) { return tests::answer("wages"); });
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    p.eval(("const at = '" + other.address("/") + R"js(';
        const script = text => "<script>" + text + "</" + "script>";
        const inner = script("fetch('wages').then(r => r.text(), () => 'refused').then(t => { globalThis.got = t })");
        document.$("iframe").frame.loadHtml("<body>" + script(`
            globalThis.bound = Array.from({length: 30000}, () => Math.max.bind(null)).length;
            const page = Uint8Array.from(${JSON.stringify(inner).replace("</", "<\\/")}, c => c.charCodeAt(0));
            Zip.open(Zip.toData(i => i ? null : ["m.html", page])).mountTo("${at}");
            document.body.innerHTML = "<iframe src='${at}m.html'></iframe>";`)))js")
               .c_str());
    const char* got = "String(document.$('iframe').frame.document?.$('iframe')?.frame.document?.globalThis.got)";
    tests::update_until(*p.view, [&] { return p.eval(got) != "undefined"; });
    p.expect({{got, "refused"}, {"document.$('iframe').frame.document.globalThis.bound", "30000"}});
}

// The program does, and shows letters beside it: as a text, as a page that this server keeps for its user, and in a
// frame of such a page.
TEST(PageRights, ArentThoseOfTheServerThatTheProgramComesFrom) {
    const std::string letter =
        "<script>fetch('wages').then(r => r.text(), () => 'refused').then(t => { globalThis.got = t })</script>";
    tests::server own([&](const std::string& r) {
        if (r.starts_with("GET /wages")) return tests::answer("wages");
        const std::string text = "srcdoc=\"" + letter + "\"></iframe>", frame = "<iframe sandbox=allow-scripts ";
        std::string page = letter;
        if (r.starts_with("GET / ")) page = frame + text + frame + "src=letter></iframe>" + frame + "src=letters>";
        if (r.starts_with("GET /letters")) page = "<iframe " + text;
        return tests::answer(page, "Content-Type: text/html\r\nSet-Cookie: user=ann\r\n");
    });
    tests::script_page p("", own.address("/").c_str());
    const char* got =
        "var page = e => e?.frame.document, frames = document.$$('iframe');"
        "[frames[0], frames[1], page(frames[2])?.$('iframe')].map(e => String(page(e)?.globalThis.got)).join()";
    tests::update_until(*p.view, [&] { return p.view->root() && p.eval(got).find("undefined") == std::string::npos; });
    EXPECT_EQ(p.eval(got), "refused,refused,refused");
    for (const std::string& r : own.requests())
        EXPECT_EQ(r.find("user=ann") != r.npos, r.starts_with("GET /letter")) << r;
}

// As one on disk does. They don't see it.
TEST(PageRights, LetAProgramFromItsServerCallOthers) {
    const std::string type = "Content-Type: text/html\r\n";
    tests::server other([&](const std::string&) {
        return tests::answer(
            "<b>x</b><script>globalThis.total = n => 2 * n; globalThis.look = () => "
            "[document.parentElement, Window.this?.document].join()</script>",
            type);
    });
    tests::server own([&](const std::string&) {
        return tests::answer("<iframe src='" + other.address("/") + "'></iframe><script>1</script>", type);
    });
    tests::script_page p("", own.address("/").c_str());
    const auto is_there = [&] {
        return p.view->root() &&
               p.eval("String(document.$('iframe')?.frame.document?.globalThis?.look)") != "undefined";
    };
    tests::update_until(*p.view, is_there);
    p.eval("var its = document.$('iframe').frame.document");
    p.expect({{"its.globalThis.total(5)", "10"},
              {"its.$('b').textContent = 'y'; its.$('b').outerHTML", "<b>y</b>"},
              {"its.globalThis.look()", ","}});
}

// Texts and pictures may have come from anybody, and so may addresses that another server leads to.
TEST(PageRights, ArentThoseOfWhatLiesAtTheProgramsServer) {
    std::string own_address;
    tests::server other([&](const std::string& r) {
        if (r.starts_with("GET /page"))
            return tests::answer("<iframe src='" + own_address + "upload'></iframe>", "Content-Type: text/html\r\n");
        return "HTTP/1.1 302 x\r\nContent-Length: 0\r\nLocation: " + own_address + "upload\r\n\r\n";
    });
    const std::string script = "<script>globalThis.ran = true</script>";
    tests::server own([&](const std::string& r) {
        if (r.find("upload ") != r.npos) return tests::answer(script, "Content-Type: text/html\r\n");
        if (r.starts_with("GET /go"))
            return "HTTP/1.1 302 x\r\nContent-Length: 0\r\nLocation: " + own_address + "comments/upload\r\n\r\n";
        if (r.starts_with("GET /feed")) return tests::answer(script, "Content-Type: application/atom+xml\r\n");
        return tests::answer("<iframe src=upload></iframe><iframe src=feed></iframe><iframe src='" + other.address() +
                                 "'></iframe><p></p><script>document.$('p').innerHTML = '<iframe "
                                 "src=comments/upload></iframe><iframe src=go>'</script>",
                             "Content-Type: text/html\r\n");
    });
    own_address = own.address();
    tests::script_page p("", own_address.c_str());
    const auto tells = [&] {
        std::string all;
        if (!p.view->root()) return all;
        for (const auto& frame : p.view->root()->select_all(u"iframe")) {
            const html::document* page = html::page_in(*frame);
            if (page) all += html::is_trusted(page) ? "trusted " : "strange ";
        }
        return all + p.eval("document.$$('iframe').map(f => !!f.frame.document?.globalThis?.ran).join()");
    };
    tests::update_until(*p.view,
                        [&] { return tells() == "trusted trusted strange strange strange true,false,true,true,true"; });
    EXPECT_EQ(tells(), "trusted trusted strange strange strange true,false,true,true,true");

    // Nor do frames of strangers lend it any.
    p.eval(("document.$('iframe').src = '" + other.address("/page") + "'").c_str());
    const auto find_upload = [&] {
        const html::document* around = html::page_in(*p.view->root()->select_first(u"iframe"));
        const html::element* frame = around ? around->select_first(u"iframe") : nullptr;
        const html::document* page = frame ? html::page_in(*frame) : nullptr;
        return page && page->select_first(u"script") ? page->get_document() : nullptr;
    };
    tests::update_until(*p.view, find_upload);
    ASSERT_TRUE(find_upload());
    EXPECT_FALSE(html::may_see(*find_upload(), *p.view->root()));
}

// A mail's sheet would ask for a cursor as soon as the program marks what people look for.
TEST(PageRights, TellNobodyWhatIsFoundInThem) {
    tests::server sender([](const std::string&) { return tests::answer("", "Content-Type: image/png\r\n"); });
    tests::script_page p("<style>p::mark(found), p::selection { color: red; cursor: url(" + sender.address("/") +
                         ") }</style><p selectable>tea");
    p.settle(20);
    p.eval("const t = document.$('p').firstChild; new Range([t, 0], [t, 2]).applyMark('found')");
    p.eval("new Graphics.Image(document.body)");
    p.settle(50);
    EXPECT_TRUE(sender.requests().empty());
}

// Other servers say whom they answer, and are asked before anything comes that no form could send.
TEST(PageRights, ReadWhatServersHaveForThem) {
    tests::server other([&](const std::string& r) {
        const std::string open = "Access-Control-Allow-Origin: *\r\n";
        if (r.starts_with("OPTIONS /both")) return tests::answer("", open + "Access-Control-Allow-Methods: PUT\r\n");
        return tests::answer("text", r.find(" /own") == r.npos ? open : "");
    });
    tests::server page([&](const std::string&) {
        return tests::answer("<body><iframe src='" + other.address("/own") +
                                 "'></iframe><frame type=pager page-size=a4 src='" + other.address("/own") +
                                 "'></frame><script>const at = '" + other.address("/") + R"(', got = [];
            const agreed = new Request(at + "both", {method: "PUT"});
            const ask = (name, options) => fetch(at + name, options).then(r => got.push(r.text()), () => got.push("-"));
            ask("own").then(() => ask("all")).then(() => ask("all", {method: "PUT"})).then(() => ask("both", {method: "PUT"}))
                .then(() => ask("both", {headers: {"X-Own": 1}})).then(() => ask("both", {method: "POST", body: "{}",
                    headers: {"Content-Type": "application/json"}}))
                .then(() => fetch(agreed)).then(() => fetch(agreed, {method: "DELETE"})).catch(() => got.push("-"))
                .then(() => { globalThis.done = got.join() })
            </script>)",
                             "Content-Type: text/html\r\n");
    });
    tests::script_page p("<iframe src='" + page.address("/") + "'></iframe>");
    const char* inner = "String(document.$('iframe').frame.document?.globalThis?.done)";
    const char* framed = "document.$('iframe').frame.document.$('iframe').innerText";
    tests::update_until(*p.view, [&] { return p.eval(inner) == "-,text,-,text,-,-,-" && p.eval(framed) == "text"; });
    p.eval("theirs = document.$('iframe').frame.document.globalThis");
    p.expect({{"theirs.eval('document.$(`iframe`).innerText')", ""},
              {"theirs.eval('String.fromCharCode(...new Uint8Array(document.$(`iframe`).frame.saveBytes())).length')",
               "3"},  // the mark of a text
              {"theirs.eval('new Graphics.Image(document.body).colorAt(1, 1)')",
               "TypeError: the page shows images that it may not read"},
              {"theirs.eval('document.$(`[type=pager]`).pager.savePDF({}).byteLength')",
               "TypeError: the sheets show what their page may not read"},
              {framed, "text"}});
    for (const std::string& r : other.requests())
        EXPECT_FALSE(r.starts_with("PUT /all") || r.starts_with("POST") || r.starts_with("DELETE") ||
                     r.find("\r\nX-Own") != r.npos)
            << r;
}

// Each server on the way says so, or its answers could be read by the addresses that it leads to.
TEST(PageRights, ReadNothingBehindServersThatSayNothing) {
    const std::string open = "Access-Control-Allow-Origin: *\r\n";
    tests::server last([&](const std::string&) { return tests::answer("text", open); });
    tests::server other([&](const std::string& r) {
        const std::string place = "Location: " + last.address("/?ticket") + "\r\n";
        return tests::answer("", r.starts_with("GET /open") ? open + place : place, "302 Found");
    });
    tests::server page([&](const std::string& r) {
        if (r.starts_with("GET /led"))
            return tests::answer("", "Location: " + other.address("/open") + "\r\n", "302 Found");
        return tests::answer("<script>const at = '" + other.address("/") + R"(';
            Promise.all([at + "own", at + "open", "/led"].map(a => fetch(a).then(r => r.text(), () => "-")))
                .then(all => { globalThis.done = all.join() })</script>)",
                             "Content-Type: text/html\r\n");
    });
    tests::script_page p("<iframe src='" + page.address("/") + "'></iframe>");
    const char* done = "String(document.$('iframe').frame.document?.globalThis?.done)";
    tests::update_until(*p.view, [&] { return p.eval(done) != "undefined"; });
    EXPECT_EQ(p.eval(done), "-,text,text");
}

// What comes is theirs or not before the page hears of it: the first sheet has it look for the others.
TEST(PageRights, CountBeforeAnythingIsTold) {
    tests::server other([](const std::string&) {
        return tests::answer("A visitor wrote: {} html { --wages: 'secret' }", "Content-Type: text/html\r\n");
    });
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    std::string letter;
    for (int i = 0; i < 4; ++i) letter += "<link rel=stylesheet href='" + other.address("/" + std::to_string(i)) + "'>";
    p.eval(("document.$('iframe').frame.loadHtml(`" + letter + "<p>`, 'about:srcdoc')").c_str());
    while (other.requests().size() < 4) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    p.settle(100);
    EXPECT_EQ(p.eval("String(document.$('iframe').frame.document.style.variable('wages'))"), "undefined");
}

// Nor do they get it by asking for something else first, or by answering in the name of that server.
TEST(PageRights, CountForTheAddressThatIsAsked) {
    tests::server other([&](const std::string&) { return tests::answer("wages", ""); });
    tests::server page([&](const std::string&) {
        return tests::answer("<body><script>const at = '" + other.address("/") + R"(', got = [];
            const read = request => fetch(request).then(r => r.text()).catch(e => "-");
            const late = new Request(at + "late"), text = read(late);
            try { late.redirect(location.href) } catch {}
            const frame = document.createElement("iframe");
            frame.onrequest = r => r.fulfill("<script>globalThis.read = fetch('" + at +
                "own').then(r => r.text()).catch(e => '-')<\/script>", "text/html");
            document.body.append(frame);
            frame.setAttribute("src", at + "page");
            setTimeout(async () => {
                got.push(await text, await frame.frame.document.globalThis.read);
                globalThis.done = got.join();
            }, 300);
            </script>)",
                             "Content-Type: text/html\r\n");
    });
    tests::script_page p("<iframe src='" + page.address("/") + "'></iframe>");
    const char* done = "String(document.$('iframe').frame.document?.globalThis?.done)";
    tests::update_until(*p.view, [&] { return p.eval(done) != "undefined"; });
    EXPECT_EQ(p.eval(done), "-,-");
}

// What a script calls, and misses, could be noted by whoever runs it.
TEST(PageRights, RunOnlyScripts) {
    tests::server other([&](const std::string& r) {
        const std::string open = r.find(" /open") != r.npos ? "Access-Control-Allow-Origin: *\r\n" : "";
        return tests::answer("wages = 1", open + (r.find(".js") != r.npos ? "Content-Type: text/javascript\r\n" : ""));
    });
    tests::server page([&](const std::string&) {
        return tests::answer("<script>const at = '" + other.address("/") + R"(';
            const run = name => { try { return loadScript(at + name) } catch { return "-" } };
            const load = name => import(at + name).then(() => "module", () => "-");
            Promise.all([run("a.csv"), run("a.js"), run("open.csv"), load("b.js"), load("open.csv"), load("open.js"),
                import("@fenlow").then(m => m.compileFile(at + "a.js").byteLength).catch(() => "-")])
                .then(all => { globalThis.done = all.join() });
            </script>)",
                             "Content-Type: text/html\r\n");
    });
    tests::script_page p("<iframe src='" + page.address("/") + "'></iframe>");
    const char* done = "String(document.$('iframe').frame.document?.globalThis?.done)";
    tests::update_until(*p.view, [&] { return p.eval(done) != "undefined"; });
    EXPECT_EQ(p.eval(done), "-,true,-,-,-,module,-");
}

// What comes into their page could be read there, whoever puts it there.
TEST(PageRights, TakeInOnlyWhatTheyMayRead) {
    tests::server other([&](const std::string& r) {
        const std::string open = r.find(" /open") != r.npos ? "Access-Control-Allow-Origin: *\r\n" : "";
        return tests::answer("<p>wages", open + "Content-Type: text/html\r\n");
    });
    tests::server page([&](const std::string& r) {
        const std::string there = other.address("/");
        if (r.find(" /away") != r.npos)
            return tests::answer("", "Location: " + there + "put\r\n", "307 Temporary Redirect");
        return tests::answer("<body><div><include src='" + there + "own'/></div><div><include src='" + there +
                                 "open'/></div><plaintext></plaintext><htmlarea></htmlarea><script>const at = '" +
                                 there + R"(', [hidden, open] = document.$$("div"),
            text = document.$("plaintext").plaintext, rich = document.$("htmlarea").htmlarea;
            globalThis.load = name => { text.load(at + name); rich.load(at + name) };
            globalThis.read = () => [hidden.innerText, open.innerText, text.content, rich.contentToSource()]
                .map(what => Number(String(what).includes("wages"))).join("");
            fetch("/away", {method: "PUT"}).then(r => { globalThis.status = r.status });
            </script>)",
                             "Content-Type: text/html\r\n");
    });
    tests::script_page p("<iframe src='" + page.address("/") + "'></iframe>");
    const char* status = "String(document.$('iframe').frame.document?.globalThis?.status)";
    tests::update_until(*p.view, [&] { return p.eval(status) == "307"; });
    p.eval("theirs = document.$('iframe').frame.document.globalThis; theirs.load('own')");
    p.settle(300);
    EXPECT_EQ(p.eval("theirs.read()"), "0100");
    p.eval("theirs.load('open')");
    tests::update_until(*p.view, [&] { return p.eval("theirs.read()") == "0111"; });
    for (const std::string& r : other.requests()) EXPECT_FALSE(r.starts_with("PUT")) << r;
}

}  // namespace
