// What both clients make of servers' answers, and what servers hear of them.
#include "foundation/deflate.h"
#include "net/multipart_writer.h"
#include "net/network_options.h"
#include "tests/net/served_pages.h"
#include "view/awaited_files.h"

#include <gtest/gtest.h>

namespace html {
namespace {

using tests::answer, tests::server, tests::update_until;

std::string text_of(const tool::array<tool::byte>& data) { return {data.begin(), data.end()}; }
tool::bytes bytes_of(const std::string& text) {
    return {reinterpret_cast<const tool::byte*>(text.data()), text.size()};
}

// Packs with the header of gzip rather than that of zlib, to match the Content-Encoding that the
// answer names.
std::string gzip(const std::string& text) {
    tool::array<tool::byte> out;
    zlib_stream_transform(tool::zlib_mode::deflate, bytes_of(text), tool::zlib_header::gzip, out);
    return text_of(out);
}

// Takes the method and address as they are, without a check, so that tests can also make requests
// that have to be refused.
tool::handle<request> make(const std::string& address, const char* method = "GET") {
    tool::handle<request> r = new request(tool::chars(address), request::data_type::data);
    r->method = method;
    r->quiet = true;
    return r;
}

// Both clients, one after the other: false is the system's, true the engine's own.
class HttpClients : public testing::TestWithParam<bool> {
protected:
    HttpClients() {
        // Assigning a whole new value sets the other options back to their defaults, too. The view
        // exists already at this point, as members are made before the body of the constructor
        // runs.
        change_network_options([](network_options& o) { o = {.uses_own_client = GetParam()}; });
    }
    ~HttpClients() override {
        // The options outlive the test, so without this the next one would start with the client
        // of this one.
        change_network_options([](network_options& o) { o = {}; });
        v->close();
    }
    // Waits for the end of the request, so its status and data can be read as soon as this
    // returns.
    tool::handle<request> load(tool::handle<request> r) {
        v->issue_request(r, true);
        return r;
    }
    tool::handle<view> v = new view;
};
// The name given to each value becomes the end of the test's name, as in
// HttpClients.SendForms/own.
INSTANTIATE_TEST_SUITE_P(, HttpClients, testing::Bool(),
                         [](const auto& info) { return info.param ? "own" : "system"; });

TEST_P(HttpClients, ReadAllKindsOfAnswers) {
    // Each row holds the bytes that the server sends and what the request should make of them. The
    // mime type comes out in lower case and the charset without its quotes. Two chunks, "te" and
    // "xt", are joined. An answer that promises 9 bytes and ends after 4 is an error and leaves no
    // data, but after HEAD the same promise without a body is fine.
    const struct {
        const char* path;
        std::string sent, data;
        // Failures have no status from a server, so each client puts in a number of its own: 520
        // or 12030 for answers that can't be read.
        int status;
        const char *mime_type = "", *encoding = "", *method = "GET";
    } rows[] = {
        {"/plain", answer("text", "Content-Type: Text/HTML; charset=\"windows-1251\"\r\n"), "text", 200, "text/html",
         "windows-1251"},
        {"/pieces", "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n2\r\nte\r\n2\r\nxt\r\n0\r\n\r\n", "text",
         200},
        {"/until-closed", "HTTP/1.1 200 OK\r\nConnection: close\r\n\r\ntext", "text", 200},
        {"/go-on-first", "HTTP/1.1 100 Continue\r\nX: y\r\n\r\n" + answer("text"), "text", 200},
        {"/packed", answer(gzip("text"), "Content-Encoding: gzip\r\n"), "text", 200},
        {"/none", answer("sorry", {}, "404 Not Found"), "sorry", 404},
        {"/head", "HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\n", "", 200, "", "", "HEAD"},
        {"/empty", "HTTP/1.1 204 No Content\r\n\r\n", "", 204},
        {"/garbage", "what?\r\n\r\nConnection: close", "", GetParam() ? 520 : 12030},
        {"/cut-short", "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: 9\r\n\r\ntext", "",
         GetParam() ? 520 : 12030},
        {"/closed", "", "", GetParam() ? 520 : 12030},
    };
    // Finds the row by its path. The space looked for after it is the one that ends the path in
    // the request line, so a path that is the beginning of another can't be taken for it.
    server s([&](const std::string& request) {
        for (const auto& row : rows) {
            if (request.find(std::string(row.path) + " ") != request.npos) return row.sent;
        }
        return std::string();
    });
    for (const auto& row : rows) {
        const tool::handle<request> r = load(make(s.address(row.path), row.method));
        EXPECT_EQ(text_of(r->data), row.data) << row.path;
        EXPECT_EQ(r->status, row.status) << row.path;
        // Success means a status from 200 to 299. The 404 therefore hands over its text, "sorry",
        // and still counts as failed.
        EXPECT_EQ(r->get_progress() == request::progress::succeeded, row.status / 100 == 2) << row.path;
        EXPECT_EQ(r->mime_type, row.mime_type) << row.path;
        EXPECT_EQ(r->encoding, row.encoding) << row.path;
    }
    // No server is expected at port 1, so this is about a connection that can't be made, which has
    // other numbers than an answer that can't be read.
    EXPECT_EQ(load(make("http://localhost:1/"))->status, GetParam() ? 495 : 12029);
}

TEST_P(HttpClients, SendForms) {
    server s([](const std::string&) { return answer("ok"); });
    for (const char* method : {"GET", "POST"}) {
        const tool::handle<request> r = make(s.address("/form?x=1"), method);
        // A blank becomes %20, not a plus, and the ü is written as its two bytes in UTF-8, %C3%BC.
        r->parameters = {{u"a", u"1 2"}, {u"b", u"ü"}};
        load(r);
        EXPECT_EQ(text_of(r->data), "ok");
    }
    // Each load waits for its answer, so the requests arrive in the order of the methods.
    const std::string get = s.requests().at(0), post = s.requests().at(1);
    // The address has a query already, so the parameters follow it with an ampersand. With POST
    // they go into the body, and the query stays as it was.
    EXPECT_TRUE(get.starts_with("GET /form?x=1&a=1%202&b=%C3%BC HTTP/1.1\r\n")) << get;
    EXPECT_TRUE(get.ends_with("\r\n\r\n")) << get;
    EXPECT_TRUE(post.starts_with("POST /form?x=1 HTTP/1.1\r\n")) << post;
    // The length is that of the encoded body: 7 for a=1%202, 1 for the ampersand and 8 for
    // b=%C3%BC make 16.
    for (const char* line :
         {"Content-Length: 16\r\n", "Content-Type: application/x-www-form-urlencoded;charset=utf-8\r\n",
          "User-Agent: Fenlow.JS/", "\r\n\r\na=1%202&b=%C3%BC"})
        EXPECT_NE(post.find(line), post.npos) << line << post;
}

TEST_P(HttpClients, FollowRedirects) {
    // Declared before the server that leads to it, whose handler uses it, so it is also destroyed
    // after that one.
    server other([](const std::string&) { return answer("there"); });
    server s([&](const std::string& request) {
        auto moved = [](const std::string& status, const std::string& to) {
            return answer("moved", "Location: " + to + "\r\n", status);
        };
        // Cuts the path out of the request line: "GET /steps/3 HTTP/1.1" gives "/steps/3".
        const std::string path = request.substr(request.find('/'), request.find(" HTTP") - request.find('/'));
        // Leads on without end. The place is just a number and is resolved against the present
        // address, so /steps/0 leads to /steps/1.
        if (path.starts_with("/steps/")) return moved("302 Found", std::to_string(std::stoi(path.substr(7)) + 1));
        if (path == "/form") return moved("303 See Other", "/done#thanks");
        if (path == "/elsewhere") return moved("307 Temporary Redirect", other.address("/new"));
        if (path == "/file") return moved("301 Moved Permanently", "file:///etc/hostname");
        return answer("done");
    });

    const tool::handle<request> steps = make(s.address("/steps/0#top"));
    load(steps);
    // After five redirects the client gives up and hands over the next 302 as the answer. That
    // makes six requests, /steps/0 to /steps/5. The fragment is kept on the way, as no redirect
    // names another.
    EXPECT_EQ(steps->status, 302);
    EXPECT_EQ(steps->redirect_count, 5);
    EXPECT_EQ(steps->get_final_url(), tool::chars(s.address("/steps/5#top")));
    EXPECT_EQ(s.requests().size(), 6u);

    const tool::handle<request> form = make(s.address("/form"), "POST");
    form->data = tool::array<tool::byte>(bytes_of("order"));
    // A 303 turns the POST into a GET without a body, and the fragment of the new place counts.
    EXPECT_EQ(text_of(load(form)->data), "done");
    EXPECT_EQ(form->get_final_url(), tool::chars(s.address("/done#thanks")));
    EXPECT_TRUE(s.requests().back().starts_with("GET /done ")) << s.requests().back();
    EXPECT_TRUE(s.requests().back().ends_with("\r\n\r\n"));

    // A 307 keeps both method and body. Headers that may carry secrets go to the server that they
    // were meant for, but not on to another one.
    const tool::handle<request> elsewhere = make(s.address("/elsewhere"), "POST");
    elsewhere->data = tool::array<tool::byte>(bytes_of("order"));
    for (const char* key : {"authorization", "X-Api-Key"}) elsewhere->request_headers.set(key, "secret");
    EXPECT_EQ(text_of(load(elsewhere)->data), "there");
    // Shows that the headers were sent at all; otherwise their absence at the other server would
    // prove nothing.
    EXPECT_NE(s.requests().back().find("secret"), std::string::npos);
    const std::string repeated = other.requests().at(0);
    EXPECT_TRUE(repeated.starts_with("POST /new ") && repeated.ends_with("\r\n\r\norder")) << repeated;
    EXPECT_EQ(repeated.find("secret"), repeated.npos) << repeated;

    // A server can't lead to a file of this computer: the redirect isn't followed, and its 301 is
    // the result.
    EXPECT_EQ(load(make(s.address("/file")))->status, 301);
}

// Nothing that a page gives becomes a line of its own.
TEST_P(HttpClients, RefuseWhatWouldChangeTheQuestion) {
    server s([](const std::string&) { return answer("ok"); });
    // Blanks and bytes beyond ASCII aren't refused but written with percent signs.
    EXPECT_EQ(load(make(s.address("/a b\xC3\xBC")))->status, 200);
    EXPECT_TRUE(s.requests().at(0).starts_with("GET /a%20b%C3%BC HTTP/1.1\r\n")) << s.requests().at(0);
    // The same line break comes in by a header, by the method and by the address.
    const tool::handle<request> header = make(s.address()),
                                method = make(s.address(), "GET / HTTP/1.1\r\nX: y\r\n\r\nGET"),
                                address = make(s.address("/a\r\nX: y"));
    header->request_headers.set("A", "b\r\nX: y");
    // A status below zero differs from those of servers and from the errors of a connection. The
    // count after it shows that none of the three was sent: the one request is that of the first
    // load.
    for (const auto& r : {header, method, address}) EXPECT_LT(load(r)->status, 0);
    EXPECT_EQ(s.requests().size(), 1u);
}

TEST_P(HttpClients, CheckWhoAnswers) {
    // The servers get pointers to the certificates, so these are declared first and live longer.
    const tests::certificate valid, expired(true);
    server known([](const std::string&) { return answer("hello"); }, &valid);
    server late([](const std::string&) { return answer("hello"); }, &expired);
    const bool is_own = GetParam();
    EXPECT_EQ(load(make(known.address()))->status, is_own ? 495 : 12045);
    EXPECT_EQ(load(make(late.address()))->status, is_own ? 495 : 12045);
    change_network_options([&](network_options& o) {
        // The piece in the middle is no certificate and must not spoil the ones around it. That
        // the last one is read shows below in the system's client, where the late server's error
        // changes from 12045 to 12030.
        o.trusted_authorities =
            tool::chars(valid.text + "-----BEGIN CERTIFICATE-----\nnone\n-----END CERTIFICATE-----\n" + expired.text);
        o.authorities = unknown_authority::refuse;
    });
    EXPECT_EQ(text_of(load(make(known.address()))->data), "hello");
    // A known authority doesn't help a certificate that has expired. The own client has the same
    // number for both errors, the system's client has two.
    EXPECT_EQ(load(make(late.address()))->status, is_own ? 495 : 12030);
    if (is_own) return;
    change_network_options(
        [](network_options& o) { o.trusted_authorities = {}, o.authorities = unknown_authority::accept; });
    // Accepting unknown authorities excuses just that: the expired certificate still fails.
    EXPECT_EQ(text_of(load(make(known.address()))->data), "hello");
    EXPECT_EQ(load(make(late.address()))->status, 12030);
}

// ---- In a view that goes on meanwhile

TEST_P(HttpClients, TellOfProgressAndEndWhenNobodyWaits) {
    // Promises 100 bytes and sends four, so the request has begun to receive but is not complete
    // when it is aborted.
    server s([](const std::string&) { return "HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nfour"; });
    const tool::handle<request> r = make(s.address());
    int64_t loaded = 0, expected = 0;
    // The callback writes to variables of this test, so the test must not end before the request
    // is let go.
    r->add_progress_callback([&](request&, int64_t now, int64_t all) { loaded = now, expected = all; });
    v->issue_request(r);
    update_until(*v, [&] { return loaded; });
    EXPECT_EQ(loaded, 4);
    EXPECT_EQ(expected, 100);
    r->abort();
    // One reference left means that r alone holds the request, and the view and the client are
    // done with it.
    update_until(*v, [&] { return r->ref_count() == 1; });
    // After an abort nothing remains of what had come, neither the 200 nor the four bytes.
    EXPECT_EQ(r->status, 0);
    EXPECT_TRUE(r->data.is_empty());
}

TEST_P(HttpClients, UseConnectionsAgain) {
    // Atomic, as the server counts while the test goes on.
    std::atomic<int> count = 0;
    // The third question comes over a connection that is closed without a word.
    server s([&](const std::string&) { return ++count == 3 ? std::string() : answer("ok"); });
    for (int i = 0; i < 3; ++i) {
        const tool::handle<request> r = make(s.address());
        v->issue_request(r);
        update_until(*v, [&] { return r->get_progress() != request::progress::pending; });
        EXPECT_EQ(r->status, 200) << i;
    }
    // Two questions are answered over the first connection, and the third finds it closed. The
    // client asks again over a second one without reporting an error, which makes four requests
    // for three answers.
    EXPECT_EQ(s.connection_count(), 2);
    EXPECT_EQ(s.requests().size(), 4u);
}

TEST_P(HttpClients, ShowPagesAsTheServerSendsThem) {
    server s([](const std::string& request) {
        return request.starts_with("GET /x.css")
                   ? answer("p { color: red }", "Content-Type: text/css\r\n")
                   : answer("<link rel=stylesheet href=x.css><p>\xEF\xF0",
                            "Content-Type: text/html; charset=windows-1251\r\n", "404 Not Found");
    });
    v->on_size({300, 200});
    v->load_url(tool::chars(s.address("/page/")));
    // The root is checked first, as there may be none before the page arrives.
    update_until(*v, [&] { return v->root() && !v->root()->is_loading(); });
    element* p = v->root()->select_first(u"p");
    ASSERT_TRUE(p);
    // The bytes EF and F0 are these two letters in windows-1251, so the charset of the header was
    // used. The page is shown although its status is 404.
    EXPECT_EQ(p->get_text_content(), u"пр");
}

TEST(SystemClient, KeepsCookies) {
    server s([](const std::string&) { return answer("ok", "Set-Cookie: taste=sweet; Path=/\r\n"); });
    tool::handle<view> v = new view;
    // Both requests are awaited, so the cookie of the first answer is there when the second is
    // sent.
    for (int i = 0; i < 2; ++i) v->issue_request(make(s.address()), true);
    EXPECT_EQ(s.requests().at(0).find("Cookie: "), std::string::npos);
    EXPECT_NE(s.requests().at(1).find("Cookie: taste=sweet\r\n"), std::string::npos) << s.requests().at(1);

    // Another server leads there, and gets nothing done in the user's name.
    server other([&](const std::string&) {
        return "HTTP/1.1 307 x\r\nLocation: " + s.address() + "\r\nContent-Length: 0\r\n\r\n";
    });
    // A redirect from another server brings cookies along just when a page is opened with GET.
    // Data and forms sent with POST come without them, since those could act for the user.
    const struct {
        request::data_type type;
        const char* method;
        bool has_cookies;
    } rows[] = {{request::data_type::data, "GET", false},
                {request::data_type::html, "GET", true},
                {request::data_type::html, "POST", false}};
    for (const auto& row : rows) {
        const tool::handle<request> r = new request(other.address().c_str(), row.type);
        r->method = row.method;
        r->set_consumed();
        v->issue_request(r, true);
        // The last request is the one after the redirect, as the load waits for its end.
        EXPECT_EQ(s.requests().back().find("Cookie: ") != std::string::npos, row.has_cookies) << s.requests().back();
    }
}

// As pictures of a mail do that nobody answers. All clients have only so many connections to a server.
TEST(SystemClient, LetsStrangersWaitAlone) {
    std::atomic<bool> is_over = false;
    std::atomic<int> waiting = 0;
    server s([&](const std::string& request) {
        if (request.starts_with("GET /own")) return answer("text");
        // Counts the request once, then holds it without an answer until the test is over.
        for (++waiting; !is_over;) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        return std::string();
    });
    std::string letter;
    // Ten different addresses, so that no picture can share the answer of another.
    for (int i = 0; i < 10; ++i) letter += "<img src=" + s.address("/" + std::to_string(i)) + ">";
    tool::handle<view> v = new view;
    v->load_markup(bytes_of("<iframe sandbox srcdoc='" + letter + "'></iframe>"), "x:");
    // Six requests must hang at the same time before the view asks its own question; otherwise
    // that one might just have been faster.
    update_until(*v, [&] { return waiting >= 6; });
    const tool::handle<request> own = make(s.address("/own"));
    v->issue_request(own);
    update_until(*v, [&] { return own->status == 200; });
    // Releases the handlers, which would otherwise sleep on and keep the server from ending.
    is_over = true;
    v->close();
}

TEST(SystemClient, EndsWhatIsTooLong) {
    change_network_options([](network_options& o) { o.size_limit = 1; });
    // 2 << 20 bytes are 2 MiB, more than the limit of 1 allows. The request fails and keeps no
    // part of the data.
    server s([](const std::string&) { return answer(std::string(2 << 20, 'x')); });
    tool::handle<view> v = new view;
    const tool::handle<request> r = make(s.address());
    v->issue_request(r, true);
    EXPECT_EQ(r->status, 12030);
    EXPECT_TRUE(r->data.is_empty());
    change_network_options([](network_options& o) { o = {}; });
}

// One question for a server, however much comes from it. Who waits for a request can't answer any.
TEST(SystemClient, AsksAboutUnknownAuthorities) {
    const tests::certificate shown;
    server s([](const std::string&) { return answer("hello"); }, &shown);
    tool::handle<view> v = new view;
    int questions = 0;
    bool accepts = false;
    // Counts the question, then answers with the present value of accepts. The function refers to
    // variables of this test, so the options have to be reset before it ends.
    change_network_options(
        [&](network_options& o) { o.accepts_authority = [&](request&) { return ++questions, accepts; }; });
    auto load = [&] {
        const tool::handle<request> r = make(s.address());
        v->issue_request(r);
        update_until(*v, [&] { return r->get_progress() != request::progress::pending; });
        return r->status;
    };
    // The first question is answered with no, and the request fails.
    EXPECT_EQ(load(), 12045);
    accepts = true;
    const tool::handle<request> awaited = make(s.address());
    v->issue_request(awaited, true);
    // Fails although accepts is true by now: nobody is asked for a request that the caller waits
    // for.
    EXPECT_EQ(awaited->status, 12045);
    // The refusal wasn't kept, so this load asks again, the second question. The acceptance is
    // kept, so the next load gets through without a third.
    EXPECT_EQ(load(), 200);
    EXPECT_EQ(load(), 200);
    EXPECT_EQ(questions, 2);
    change_network_options([](network_options& o) { o = {}; });
}

// Or a mail could ask people for each of its pictures. What they have accepted for the program holds for its mails,
// too.
TEST(SystemClient, AsksNothingForStrangers) {
    const tests::certificate shown;
    std::atomic<int> answers = 0;
    server s([&](const std::string&) { return ++answers, answer("text"); }, &shown);
    int questions = 0;
    change_network_options(
        [&](network_options& o) { o.accepts_authority = [&](request&) { return ++questions, true; }; });
    tool::handle<view> v = new view;
    const std::string picture = "<img src=" + s.address() + ">";
    // Shows the same picture twice, once in a sandboxed frame and once in markup set into an
    // element, and waits until both are done.
    const auto show = [&] {
        v->load_markup(bytes_of("<div id=text></div><iframe sandbox srcdoc='" + picture + "'></iframe>"), "x:");
        v->set_element_html(*v->root()->find_by_id(u"text"), bytes_of(picture), "");
        await_all(*v);
    };
    show();
    // Even with a function that would accept, neither picture leads to a question, and no request
    // reaches the handler.
    EXPECT_EQ(questions, 0);
    EXPECT_EQ(answers, 0);
    const tool::handle<request> own = make(s.address());
    v->issue_request(own);
    update_until(*v, [&] { return own->status == 200; });
    show();
    // The one question is that of the program's own request. It accounts for the first answer, and
    // the two pictures shown after it for the others.
    EXPECT_EQ(questions, 1);
    EXPECT_EQ(answers, 3);
    v->close();
    change_network_options([](network_options& o) { o = {}; });
}

TEST(MultipartWriter, WritesFieldsAndFiles) {
    const tool::handle<request> r = make("http://h/", "POST");
    multipart_writer w(*r);
    // The quote in the name would end it early and becomes %22. The lone half of a pair can't be
    // written in UTF-8 and is replaced by U+FFFD.
    w.add_field("a\"b", u"ü\xD83D");  // half a character
    // No type is given for the file, so application/octet-stream is expected in its part.
    w.add_file("f", bytes_of("data"), "x.txt", {});
    w.finish();
    // The mark between the parts is taken from the mime type, behind the equals sign, as a server
    // would find it. In the data it has two dashes before it, and two more after it at the very
    // end.
    const std::string type(r->mime_type.view()), mark = type.substr(type.find('=') + 1);
    EXPECT_TRUE(mark.starts_with("----------fenlow-"));
    EXPECT_EQ(text_of(r->data), "--" + mark +
                                    "\r\nContent-Disposition: form-data; name=\"a%22b\"\r\n"
                                    "Content-Type: text/plain; charset=utf-8\r\n\r\nü\uFFFD\r\n--" +
                                    mark +
                                    "\r\nContent-Disposition: form-data; name=\"f\"; filename=\"x.txt\"\r\n"
                                    "Content-Type: application/octet-stream\r\n\r\ndata\r\n--" +
                                    mark + "--\r\n\r\n");
}

}  // namespace
}  // namespace html
