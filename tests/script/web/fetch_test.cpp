// Scripts talk to servers, and answer what their page asks for.
#include "platform/engine_options.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"

namespace {

using tests::answer;

// Lets scripts fetch from and open sockets to a small server inside the test, then compares what
// the script received with what the server was asked. The page wrapper does the waiting: settled()
// starts a promise, keeps the view updating until there is an outcome, and returns that as text,
// while eval() serves for what is known at once. The server comes first in each test, because its
// address goes into the script text. Handlers such as onrequest stay in force for later requests
// of the same page until another is assigned.
class web_page {
public:
    web_page() : page_("<body>") {}
    // What `text`, which ends in a promise, settles as.
    std::string settled(const std::string& text) {
        // The outcome always begins with 'ok ' or 'no ', so an empty string can stand for not yet
        // settled. The text has to be an expression. If it throws at once instead of returning a
        // promise, nothing is stored, which is why fetch(5) is checked with expect() below.
        page_.eval(("settled = ''; Promise.resolve((() => " + text +
                    ")()).then(v => settled = 'ok ' + v, e => settled = 'no ' + e.message + ' ' + e.status)")
                       .c_str());
        tests::update_until(*page_.view, [&] { return !page_.eval("settled").empty(); });
        return page_.eval("settled");
    }
    std::string eval(const char* text) { return page_.eval(text); }
    tests::script_page& page() { return page_; }

private:
    tests::script_page page_;
};

TEST(ScriptFetch, AsksServers) {
    platform::options().script_features = platform::engine_options::files;
    // The redirect leads to /none, which has no answer of its own, so a followed /moved shows up
    // as status 404 with redirected set.
    tests::server s([](const std::string& request) {
        if (request.starts_with("POST /save")) return answer("{\"ok\": 1}", "X-Y: z\r\n");
        if (request.starts_with("GET /moved")) return answer("", "Location: /none\r\n", "302 Found");
        return answer("none", {}, "404 Not Found");
    });
    web_page p;
    // This opens a quote without closing it; each use adds the rest of the path and the closing
    // quote.
    const std::string at = "'" + s.address("/");
    // The lower case 'post' must still arrive as POST to match the server's first line. The header
    // is read as a property and through get() in another case, hence the two z.
    EXPECT_EQ(
        p.settled(
            "fetch(" + at +
            "save', {method: 'post', body: {name: 'Zoë'}}).then(r => r.ok + r.headers['X-Y'] + r.headers.get('x-y') + "
            "r.redirected + r.json().ok)"),
        "ok truezzfalse1");
    // An object as body is sent as form fields in UTF-8: ë is the two bytes C3 AB, each written
    // with a percent sign.
    EXPECT_TRUE(s.requests().at(0).ends_with("\r\n\r\nname=Zo%C3%AB")) << s.requests().at(0);
    EXPECT_EQ(p.settled("fetch(" + at + "moved').then(r => [r.ok, r.status, r.redirected, r.text()].join())"),
              "ok false,404,true,none");
    // The number comes twice because the message ends with it and settled() adds e.status.
    EXPECT_EQ(p.settled("fetch('http://localhost:1/')"), "no Fetch failure, status 12029 12029");
    // With sync the response itself comes back instead of a promise, so text() can be called on it
    // directly.
    EXPECT_EQ(p.settled("fetch('data:text/plain,abc', {sync: true}).text()"), "ok abc");
    p.page().expect({{"fetch(5)", "TypeError: url or request expected"}});
    // The outcome is ignored here, as the check is on the request that the server has kept. A
    // buffer with fileName and mimeType turns the body into parts, one of them a file.
    p.settled(
        "(() => { const photo = new Uint8Array([0, 255]).buffer; photo.fileName = 'p.png'; photo.mimeType = "
        "'image/png';"
        " return fetch(" +
        at + "save', {method: 'POST', body: {name: 'a', photo}}) })()");
    const std::string sent = s.requests().back();
    const std::string part("filename=\"p.png\"\r\nContent-Type: image/png\r\n\r\n");
    // The zero is added as a single char, since a C string would end at it. Both bytes, 0 and 255,
    // must arrive unchanged.
    EXPECT_NE(sent.find(part + '\0' + '\xFF' + "\r\n"), sent.npos) << sent;

    // A file opened by the script needs no fileName of its own: the part is named by the last
    // piece of its path.
    const std::string file = "import('@sys').then(({fs}) => fs.open('" SOURCE_FOLDER "/tests/script/site/empty.js'))";
    p.settled("(async () => fetch(" + at + "save', {method: 'POST', body: {name: 'a', script: await " + file +
              "}}))()");
    EXPECT_NE(
        s.requests().back().find("name=\"script\"; filename=\"empty.js\"\r\nContent-Type: application/x-javascript"),
        std::string::npos)
        << s.requests().back();
    // The options outlast this test, so they are set back for those that follow.
    platform::options().script_features = 0;
}

TEST(ScriptFetch, AnswersWhatIsAskedFor) {
    tests::server s([](const std::string&) { return answer("of the server"); });
    web_page p;
    const std::string at = s.address("/x");
    p.eval(
        "onrequest = r => { if (r.url.endsWith('x')) r.fulfill('of the script', 'text/plain') };"
        "onrequestresponse = r => last = r.url");
    EXPECT_EQ(p.settled("fetch('" + at + "').then(r => r.text())"), "ok of the script");
    EXPECT_EQ(p.eval("last"), at);
    // The script's answer took the place of the server's, which was never asked.
    EXPECT_EQ(s.requests().size(), 0u);
    // Also of what asks for itself.
    p.eval(("onrequest = r => r.reject(); document.body.innerHTML = `<video src='" + s.address("/film") +
            "'></video><frame type=pager src='" + s.address("/sheet") +
            "'></frame>`; heard = ''; talk = new WebSocket('ws" + s.address("/talk").substr(4) +
            "'); talk.onerror = e => heard += e.data; talk.onclose = e => heard += ', ' + e.code + talk.readyState")
               .c_str());
    // Gives the video, the frame and the socket time to ask. The socket hears an error and then a
    // close, and 10063 is the close code 1006 followed by readyState 3.
    p.page().settle(200);
    EXPECT_EQ(s.requests().size(), 0u);
    EXPECT_EQ(p.eval("heard"), "the request was refused, 10063");
    p.eval("onrequest = r => r.redirect('/y')");
    EXPECT_NE(p.settled("fetch('" + at + "').then(r => r.url)"), "ok " + at);
}

TEST(ScriptWebSocket, TellsOfMessages) {
    tests::server s([](const std::string& request) {
        // The literal is split before "bye" because b and e are hexadecimal digits and would be
        // read as part of the escape. The frames follow directly behind the handshake in one
        // answer, so the client has to find them there.
        const char* frames = request.starts_with("GET /end") ? "\x88\x05\x0F\xA1"
                                                               "bye"
                                                             : "\x81\x02hi\x82\x01\x05";
        return tests::accept_websocket(request) + frames;
    });
    web_page p;
    p.page().expect({{"new WebSocket()", "SyntaxError: URL expected"},
                     {"new WebSocket('http://h/')", "SyntaxError: ws:// or wss:// URL schema is expected"},
                     {"WebSocket.OPEN", "1"}});
    // The log traces one life: state 0 when made, 1 when open, send() accepting text but not a
    // number, then 'hi', then a binary message of length 1. That last one makes the script close,
    // after which the state is 3 and send() answers false. The three handlers are attached in
    // three different ways.
    p.eval(
        ("log = ''; ws = new WebSocket('ws://localhost:" + std::to_string(s.port) +
         "/'); log += ws.readyState + ' '; ws.onopen = () => log += 'open' + ws.readyState + ws.send('x') + ws.send(5);"
         "ws.on('message', e => { log += ' ' + (e.data.byteLength || e.data); if (e.data.byteLength) ws.close() });"
         "ws.addEventListener('close', e => log += ' close' + ws.readyState + ws.send('x'))")
            .c_str());
    tests::update_until(*p.page().view, [&] { return p.eval("log").find("close") != std::string::npos; });
    EXPECT_EQ(p.eval("log"), "0 open1truefalse hi 1 close3false");
    p.eval(("log = ''; ws = new WebSocket('ws://localhost:" + std::to_string(s.port) +
            "/end'); ws.onclose = e => log = e.code + e.reason")
               .c_str());
    tests::update_until(*p.page().view, [&] { return !p.eval("log").empty(); });
    EXPECT_EQ(p.eval("log"), "4001bye");
}

}  // namespace
