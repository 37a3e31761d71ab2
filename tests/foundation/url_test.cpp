#include "foundation/url.h"

#include "foundation/debug_output.h"
#include "foundation/file_names.h"
#include "foundation/text_convert.h"

#include <gtest/gtest.h>

namespace {

using tool::string;
using tool::url;

std::string text(const string& s) { return std::string(s.view()); }

TEST(Url, ParsesAndComposes) {
    const struct {
        const char *source, *scheme, *host;
        int port;
        const char *path, *query, *anchor, *composed;
    } rows[] = {
        {"HTTP://HOST:8080/a/../b?x=1#top", "http", "host", 8080, "/a/../b", "x=1", "top",
         "http://host:8080/a/../b?x=1#top"},
        {"http://host", "http", "host", 80, "/", "", "", "http://host/"},
        {"http://host?x=1", "http", "host", 80, "/", "x=1", "", "http://host/?x=1"},
        {"http://[::1]:81/", "http", "::1", 81, "/", "", "", "http://[::1]:81/"},
        {"myproto://h:99/x", "myproto", "h", 99, "/x", "", "", "myproto://h:99/x"},
        {"ws://h:80/x", "ws", "h", 80, "/x", "", "", "ws://h/x"},
        {"data:text/plain,a#b?c", "data", "", -1, "text/plain,a#b?c", "", "", "data:text/plain,a#b?c"},
        {"file:///home/x.htm#a", "file", "", 0, "/home/x.htm", "", "a", "file:///home/x.htm#a"},
        {"file:///x.htm?dir=a/b#c", "file", "", 0, "/x.htm", "dir=a/b", "c", "file:///x.htm?dir=a/b#c"},
        {"file:///c:/a", "file", "", 0, "c:/a", "", "", "file://c:/a"},
        {"file://server/a", "file", "", 0, "//server/a", "", "", "file:////server/a"},
        {"c:\\dir\\x.htm", "file", "", 0, "c:/dir/x.htm", "", "", "file:c:/dir/x.htm"},
        {"p?a=1#top", "", "", 0, "p", "a=1", "top", "file://p?a=1#top"},
    };
    for (const auto& row : rows) {
        url u((tool::chars(row.source)));
        EXPECT_EQ(text(u.scheme), row.scheme) << row.source;
        EXPECT_EQ(text(u.host), row.host) << row.source;
        EXPECT_EQ(u.port, row.port) << row.source;
        EXPECT_EQ(text(u.path), row.path) << row.source;
        EXPECT_EQ(text(u.query), row.query) << row.source;
        EXPECT_EQ(text(u.anchor), row.anchor) << row.source;
        EXPECT_EQ(text(u.compose()), row.composed) << row.source;
    }
}

// Whoever spells the name of a server in another way gets no other server, with rights and cookies of its own.
TEST(Url, KnowsServersByOneName) {
    const struct {
        const char *spelled, *origin;
    } rows[] = {
        {"http://ex%61mple.org/", "http://example.org"},
        {"http://Example.org./", "http://example.org"},
        {"http://ｅxam­ple。org/", "http://example.org"},
        {"https://MÜLLER.de/", "https://xn--mller-kva.de"},
        {"http://127.1:81/", "http://127.0.0.1:81"},
        {"http://0x7f000001/", "http://127.0.0.1"},
        {"http://１27%2e1/", "http://127.0.0.1"},
        {"http://[0:0::1]/", "http://[::1]"},
        {"http://1and1.com/", "http://1and1.com"},
        {"http://a_b.c-d/", "http://a_b.c-d"},
        {"http://evil%2f.example.org/", "http://evil%2f.example.org"},
        {"http://℀.org/", "http://℀.org"},
        {"app://P%61ges/", "app://p%61ges"},
    };
    for (const auto& row : rows) EXPECT_EQ(text(url(row.spelled).compose_origin()), row.origin) << row.spelled;
}

TEST(Url, Resolves) {
    const struct {
        const char *base, *relative, *expected;
    } rows[] = {
        {"http://h/doc/index.htm", "../a.png", "http://h/a.png"},
        {"http://h/doc/index.htm", "images/a.png", "http://h/doc/images/a.png"},
        {"http://h/doc/index.htm", "/x", "http://h/x"},
        {"http://h/doc/index.htm", ".", "http://h/doc/"},
        {"file:///home/me/x.htm", "..", "file:///home/"},
        {"http://h/doc/index.htm", "#there", "http://h/doc/index.htm#there"},
        {"http://h/doc/", "?x=1", "http://h/doc/?x=1"},
        {"http://h:81/doc/", "//other/x", "http://other/x"},
        {"https://h/", "http://other/x", "http://other/x"},
        {"file:///x.htm", "a.css", "file:///a.css"},
        {"file:///doc/x.htm?dir=a/b", "a.css", "file:///doc/a.css"},
        {"file:///home/me/x.htm", "../a%20b.css", "file:///home/a%20b.css"},
        {"http://h/", "data:,x", "data:,x"},
        {"http://h/", "HTTPS://Other/X", "https://Other/X"},
        {"http://h/", "url:http://other/x", "http://other/x"},
    };
    for (const auto& row : rows) EXPECT_EQ(text(url::combine(row.base, row.relative)), row.expected) << row.relative;
}

TEST(Url, FindsTheWayBetweenFiles) {
    const struct {
        const char *target, *from, *way;
    } rows[] = {
        {"/a/b/c.txt", "/a/d/e", "../b/c.txt"},
        {"/a/b/c.txt", "/a/d", "b/c.txt"},
        {"/a/b/", "/a/b", "."},
        {"/a/b/c", "/a/b", "c"},
        {"/a/bc", "/a/b/x/y/", "../../bc"},
        {"/x/y", "/a/b", "/x/y"},
        {"x", "", "x"},
    };
    for (const auto& row : rows) EXPECT_EQ(text(url::relative_path(row.target, row.from)), row.way) << row.target;
}

TEST(Url, KeepsSecretsApart) {
    url u("http://me:p%40ss@host/x");
    EXPECT_EQ(text(u.password), "p@ss");
    EXPECT_EQ(text(u.compose()), "http://me:p%40ss@host/x");
    EXPECT_EQ(text(u.to_printable()), "http://me:@host/x");
}

TEST(Url, FilePaths) {
    EXPECT_EQ(text(url::path_to_file_url(u"/tmp/a b.htm")), "file:///tmp/a%20b.htm");
    EXPECT_EQ(url::file_url_to_path("file:///tmp/a%20b.htm"), u"/tmp/a b.htm");
    EXPECT_EQ(url::file_url_to_path("file:///home/x"), u"/home/x");
    EXPECT_EQ(text(url::path_to_file_url(u"c:\\a b\\x.htm")), "file:///c:/a%20b/x.htm");
    EXPECT_TRUE(url::file_url_to_path("home://../../etc/passwd").to_slice().ends_with(u"/etc/passwd"));
    EXPECT_FALSE(url::file_url_to_path("home://../../etc/passwd") == u"/etc/passwd");
}

// By its bytes, whatever they mean.
TEST(Url, LeadsToEveryFile) {
    for (const char* path : {"/old/caf\xE9/a b.htm", "/\xC3\xA9\xE2\x82", "/\xF0\x9F\x98\x80\xFF", "/100%", "/a\\..\\b"}) {
        const tool::ustring shown = tool::text_of_file_name(path);
        EXPECT_EQ(text(tool::file_name_of_text(shown)), path);
        EXPECT_EQ(text(tool::file_at(url::path_to_file_url(shown))), path);
    }
    EXPECT_EQ(text(url::path_to_file_url(tool::text_of_file_name("/caf\xE9"))), "file:///caf%E9");
    EXPECT_TRUE(text(url("http://ome:x@/a").compose()).starts_with("http:"));
    EXPECT_EQ(text(tool::file_at("file:///talk.txt%00.html")), "");  // the system would read "/talk.txt"
    for (const char* address : {"a.txt", "file:///a.txt", "home://a.txt"}) EXPECT_TRUE(tool::names_file(address));
    for (const char* address : {"", "http://a/b", "data:,a", "fenlow:a"}) EXPECT_FALSE(tool::names_file(address));
    EXPECT_EQ(text(tool::known_to_others("http://a/b c")), "http://a/b c");
    EXPECT_TRUE(tool::known_to_others("home://a b").view().starts_with("file:///"));
}

// Logs name sheets and scripts by their addresses.
TEST(DebugOutput, ShowsNoPasswords) {
    struct : html::debug_output {
        void message(html::debug_subsystem, html::debug_severity, const tool::ustring& t) override {
            said = text(tool::utf8::from_wchars(t));
        }
        std::string said;
    } log;
    html::set_thread_debug_output(&log);
    html::debug_printf(html::debug_subsystem::css, html::debug_severity::rejected, "%s (%s) %s", "http://h:80/a@b",
                       "https://me:se:cret@host/a.css", "ws://u@h");
    html::set_thread_debug_output(nullptr);
    EXPECT_EQ(log.said, "http://h:80/a@b (https://me:@host/a.css) ws://u@h");
}

}  // namespace
