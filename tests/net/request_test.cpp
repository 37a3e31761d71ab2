// What comes back for each kind of address, and how often it is delivered.
#include "net/request.h"

#include "foundation/base64.h"
#include "foundation/encodings.h"
#include "foundation/zip_cabinet.h"
#include "layout/layout_record.h"
#include "net/resource_loader.h"
#include "style/computed_style.h"
#include "tests/net/served_pages.h"
#include "view/view.h"

#include <gtest/gtest.h>

#include <unistd.h>
#include <filesystem>
#include <fstream>
#include <thread>

namespace html {
namespace {

// Passes true to issue_request, so the answer is already in when the call returns, even if the
// client answers from another thread; status and data can be read right away. The data are copied
// out, as the request goes with its handle.
std::string load(view& v, const std::string& url, int* status = nullptr) {
    tool::handle<request> r = new request(tool::chars(url), request::data_type::data);
    EXPECT_TRUE(v.issue_request(r, true)) << url;
    if (status) *status = r->status;
    return {r->data.begin(), r->data.end()};
}

TEST(Requests, AreAnsweredByTheirAddress) {
    std::string file = testing::TempDir() + "/a b.txt";
    std::ofstream(file) << "in a file";
    std::ofstream(testing::TempDir() + "/empty.txt");
    // A "home:" address is looked up in the folder of the running program, so a file has to be put
    // there. The process id in its name keeps test processes that run at the same time from
    // sharing or removing each other's file.
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe"),
                                beside = program.parent_path() / ("a b " + std::to_string(getpid()));
    std::ofstream(beside) << "beside the program";
    const std::string home = "home://a%20b%20" + std::to_string(getpid());
    tool::handle<view> v = new view;
    // A local answer has status 0 when it succeeds and the errno value when it fails, such as
    // EISDIR for a folder. A scheme that can't be served gets 404. The empty file and the missing
    // one both give no data, so the status alone tells them apart.
    const struct {
        std::string url, data;
        int status;
    } rows[] = {
        {"data:text/plain,a%20b", "a b", 0},
        {"data:text/plain;base64,YSBi", "a b", 0},
        {"data:,", "", 0},
        {"file://" + testing::TempDir() + "/a%20b.txt", "in a file", 0},
        {"file://" + testing::TempDir() + "/a%20b.txt?v=2#top", "in a file", 0},
        // What stands behind the name chooses no other file, nor does a slash that is a part of a name.
        {"file://" + testing::TempDir() + "/a%20b.txt?by=/../empty.txt", "in a file", 0},
        {"file://" + testing::TempDir() + "/a%20b.txt?by=%2F..%2Fempty.txt", "in a file", 0},
        {"file://" + testing::TempDir() + "/none%2F..%2Fa%20b.txt", "", ENOENT},
        {home, "beside the program", 0},
        {home + "?id=5#place", "beside the program", 0},
        {"file://" + testing::TempDir() + "/empty.txt", "", 0},
        {"file://" + testing::TempDir() + "/none.txt", "", ENOENT},
        {"file://" + testing::TempDir(), "", EISDIR},
        {"nobody:knows", "", 404},
        {"ws://localhost/", "", 404},
    };
    for (const auto& row : rows) {
        int status = 0;
        EXPECT_EQ(load(*v, row.url, &status), row.data) << row.url;
        EXPECT_EQ(status, row.status) << row.url;
    }
    // This one lies beside the program and not in the temporary folder, so the test has to clear
    // it away itself.
    std::filesystem::remove(beside);

    // The part before the comma is taken apart: the type comes out in lower case, "Text/HTML" as
    // "text/html", and the charset goes to the encoding instead of staying in the type.
    const tool::handle<request> r = new request("data:Text/HTML;charset=windows-1251,%EF", request::data_type::html);
    v->issue_request(r, true);
    EXPECT_EQ(r->mime_type, "text/html");
    EXPECT_EQ(r->encoding, "windows-1251");
}

TEST(Requests, ComeFromArchives) {
    std::string path = testing::TempDir() + "book.zip";
    std::vector<std::pair<tool::string, std::string>> items = {
        {"index.html", "<link rel=stylesheet href='a%20b.css'><body>x"},
        {"a b.css", "body { color: red }"},
        {"part/two.html", "<p id=two>"}};
    tool::array<tool::byte> zip;
    // The callback is asked for one item after another until it returns false. The counter i lives
    // in the lambda itself, which is why that is mutable: it gives items 0, 1 and 2, and the
    // fourth call ends the archive.
    ASSERT_TRUE(tool::zip_to_memory(
        [&, i = size_t(0)](tool::string& name, tool::array<tool::byte>& data, uint32_t&) mutable {
            if (i == items.size()) return false;
            name = items[i].first;
            const std::string& text = items[i++].second;
            data = tool::array<tool::byte>(tool::bytes(reinterpret_cast<const tool::byte*>(text.data()), text.size()));
            return true;
        },
        zip));
    // The stream is a temporary, so it is flushed and closed at the end of this statement, before
    // the view opens the file.
    std::ofstream(path).write(reinterpret_cast<const char*>(zip.data()), zip.size());

    tool::handle<view> v = new view;
    std::string base = "file://" + path;
    // An address that names just the archive opens its index.html, and the document's own address
    // then includes that name. The red body shows that the relative link to "a%20b.css" was
    // resolved within the archive and decoded to "a b.css".
    ASSERT_TRUE(v->load_url(tool::chars(base)));
    EXPECT_EQ(v->root()->url().source.to_slice(), tool::chars(base + "/index.html"));
    EXPECT_EQ(v->root()->get_body().used_style(*v).color.to_color(), gool::color(255, 0, 0));
    int status = 0;
    // As with plain files, the query does not take part in finding the item. Unlike them, an item
    // of an archive answers with 200 or 404, not with 0 or an errno value.
    EXPECT_EQ(load(*v, base + "/a%20b.css?v=2", &status), items[1].second);
    EXPECT_EQ(status, 200);
    EXPECT_EQ(load(*v, base + "/none.css", &status), "");
    EXPECT_EQ(status, 404);
    // With an archive, what follows # chooses the item to open instead of a place in the page.
    ASSERT_TRUE(v->load_url(tool::chars(base + "#part/two.html")));
    EXPECT_TRUE(v->root()->find_by_id(u"two"));

    tests::server s([&](const std::string&) {
        const std::string book(reinterpret_cast<const char*>(zip.data()), zip.size());
        return tests::answer(book, "Content-Type: application/zip\r\n");
    });
    v->load_url(s.address("/book#part/two.html").c_str());
    // The page loaded before has an element "two" as well, so finding that would prove nothing
    // yet. The wait is therefore for a root that is remote.
    tests::update_until(*v, [&] { return v->root()->is_remote(); });
    EXPECT_TRUE(v->root()->find_by_id(u"two"));

    tool::handle<tool::cabinet> cabinet = new tool::cabinet;
    cabinet->load_zip(zip);
    v->root()->mount_archive("none://host/book", cabinet);
    EXPECT_EQ(load(*v, "none://host/book/a b.css", &status), items[1].second);
    EXPECT_EQ(status, 200);
    EXPECT_EQ(load(*v, "none://host/bookshop", &status), "");
    EXPECT_EQ(status, 404);
    v->close();
}

// Follows the icon to its end: the page must load by its own scheme, and after the update the
// first background layer of .icon must hold an image, so a layer with nothing in it is not enough.
TEST(Requests, FindTheMessageBoxWithItsSheetAndIcon) {
    tool::handle<view> v = new view;
    v->on_size({400, 200});
    ASSERT_TRUE(v->load_url("fenlow:msgbox.htm"));
    v->update();
    element* icon = v->root()->select_first(u".icon");
    ASSERT_TRUE(icon);
    EXPECT_TRUE(icon->used_style(*v).background_layers.at(0).image.image());
    v->close();
}

// Answers from a thread of its own.
class slow_client final : public network_client {
public:
    // Only a reference comes in, so the handle keeps the request alive until the thread is done
    // with it. Assigning to a thread that is still joinable ends the program, so a test has to
    // join this one before it makes the next request.
    void send(request& r) override {
        tool::handle<request> held(&r);
        thread = std::thread([held] {
            held->append_data({reinterpret_cast<const tool::byte*>("late"), 4});
            held->succeeded();
        });
    }
    std::thread thread;
};

TEST(Requests, WaitForOtherThreadsAndAreDeliveredOnce) {
    tool::handle<view> v = new view;
    tool::handle<slow_client> client = new slow_client;
    set_network_client(client);
    // The load returns only after the other thread has answered, though nobody calls update here.
    // The join below frees the thread member for the second request.
    EXPECT_EQ(load(*v, "http://host/"), "late");
    client->thread.join();

    int calls = 0;
    tool::handle<request> r = new request("http://host/", request::data_type::data);
    // Counts the deliveries. The request may be complete long before, but the callback runs only
    // when the view is updated.
    r->add_callback([&](request& arrived) {
        EXPECT_EQ(arrived.data.size(), 4);
        return ++calls > 0;
    });
    v->issue_request(r);  // the thread may have answered already
    // After the join the answer is surely in, so the zero calls checked below mean that it waits
    // for the view, not that it is still on its way.
    client->thread.join();
    // The first outcome stays: the request has succeeded, so this changes neither the status,
    // still 200 at the end, nor the number of deliveries.
    r->failed(500);  // too late
    EXPECT_EQ(calls, 0);
    v->update();
    // The update has delivered the request already. Completing it once more must not call the
    // callback again, so the count stays 1.
    v->request_completed(*r);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(r->status, 200);
    set_network_client(nullptr);
}

TEST(Requests, GiveTheirDataAwayOnceNobodyElseHasThem) {
    const tool::handle<request> r = new request("file:///a.png", request::data_type::image);
    r->data = {1, 2, 3};
    // The address of the buffer tells whether take_data moved the data out or copied them.
    const tool::byte* const bytes = r->data.data();
    {
        // A second handle means that somebody else may still read the data, so take_data gives a
        // copy and the request keeps its three bytes. When the block ends, this handle goes, and
        // the next call hands over the very same buffer.
        const tool::handle<request> of_a_script = r;
        EXPECT_NE(r->take_data().data(), bytes);
        EXPECT_EQ(r->data.size(), 3);
    }
    EXPECT_EQ(r->take_data().data(), bytes);
}

TEST(Requests, ForSheetsDelayThePageUntilTheLastOneIsThere) {
    struct client final : network_client {
        void send(request& r) override {
            // The number of threads so far tells the requests apart: the first gets the colour at
            // once, the second gets the width after 30 ms. So there is a time when just one of the
            // two sheets is there.
            const std::string text = threads.empty() ? "p { color: red }" : "p { width: 20px }";
            const auto delay = std::chrono::milliseconds(threads.empty() ? 0 : 30);
            threads.emplace_back([held = tool::handle<request>(&r), text, delay] {
                std::this_thread::sleep_for(delay);
                held->append_data({reinterpret_cast<const tool::byte*>(text.data()), text.size()});
                held->succeeded();
            });
        }
        std::vector<std::thread> threads;
    };
    tool::handle<view> v = new view;
    tool::handle<client> network = new client;
    set_network_client(network);
    ASSERT_TRUE(
        v->load_url("data:text/html,<link rel=stylesheet href=http://h/a.css>"
                    "<link rel=stylesheet href=http://h/b.css><p>text"));
    // Nothing has been updated since the load, so neither sheet has been delivered. The loop that
    // follows ends only when the document waits for nothing more.
    EXPECT_FALSE(v->can_render()) << "nobody sees it without its sheets";
    while (v->is_waiting(*v->root())) v->update();
    EXPECT_TRUE(v->can_render());
    const style& s = v->root()->select_first(u"p")->used_style(*v);
    // The colour comes from one sheet and the width from the other, so the two checks together
    // show that both were applied before the page could be shown.
    EXPECT_EQ(s.color.to_color(), gool::color(255, 0, 0));
    EXPECT_EQ(s.width.number(), 20);
    // Destroying a joinable std::thread ends the program, so all are joined before the client
    // goes.
    for (std::thread& thread : network->threads) thread.join();
    set_network_client(nullptr);
}

// Answers when it is told to.
class patient_client final : public network_client {
public:
    // Just the latest request is kept. A test that needs an earlier one has to hold it before the
    // next is sent.
    void send(request& r) override { asked = &r; }
    tool::handle<request> asked;
};

TEST(Requests, OfAnImageServeAllWhoShowIt) {
    tool::handle<view> v = new view;
    tool::handle<patient_client> client = new patient_client;
    set_network_client(client);
    ASSERT_TRUE(
        v->load_url("data:text/html,<b style='background:url(http://h/a.png)'>x</b>"
                    "<img src=http://h/a.png><p><img src=http://h/a.png></p>"));
    v->update();
    const tool::array<tool::handle<element>> images = v->root()->select_all(u"img");
    ASSERT_EQ(images.size(), 2);
    // While the picture has not come, an image is laid out 16 wide; once it is there, its own
    // width of 1 counts.
    EXPECT_EQ(images[0]->layout().width, 16);
    // Changes one image while it still waits; it must get the picture all the same.
    images[1]->set_attribute(attr::title, u"styled again", v.get());
    // The request belongs to the element that asked first, the one with the background. That is
    // then removed, and the answer must still reach the two images that share the request.
    ASSERT_TRUE(client->asked->initiator == v->root()->select_first(u"b"));
    client->asked->initiator.get()->remove(true, v.get());
    v->update();
    client->asked->data = tool::base64_decode(
        "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==");
    client->asked->succeeded();
    v->update();
    v->update();
    for (const auto& e : images) EXPECT_EQ(e->layout().width, 1);
    set_network_client(nullptr);
}

TEST(Requests, EndWithTheDocumentThatMadeThem) {
    tool::handle<view> v = new view;
    tool::handle<patient_client> client = new patient_client;
    set_network_client(client);
    ASSERT_TRUE(v->load_url("data:text/html,<p>first"));
    // Returns true though nothing has arrived: the load is only under way. The next load replaces
    // the document from which it was made, so the answer given afterwards must not replace the
    // second page.
    EXPECT_TRUE(v->load_url("http://host/late.htm")) << "it will come";
    ASSERT_TRUE(v->load_url("data:text/html,<p>second"));
    client->asked->append_data({reinterpret_cast<const tool::byte*>("late"), 4});
    client->asked->succeeded();
    v->update();
    EXPECT_EQ(v->root()->url().source, "data:text/html,<p>second");
    set_network_client(nullptr);
}

// Files come at once, and don't show who gets a late answer.
TEST(Requests, AreAnsweredWhereTheyWereMadeOrNowhere) {
    const tool::handle<view> application = new view, other = new view;
    const tool::handle<patient_client> client = new patient_client;
    set_network_client(client);
    // Takes the handle by value, so the request stays alive whatever the views let go of. Both
    // views are updated, so that an answer delivered to the wrong one would show.
    auto answer = [&](tool::handle<request> r) {
        r->append_data(tool::bytes_of("<p id=late>"));
        r->succeeded();
        application->update();
        other->update();
    };
    ASSERT_TRUE(application->load_url("data:text/html,<p id=own><iframe src='http://h/a'></iframe>"));
    application->update();
    // Held here because the next request replaces the one that the client keeps. The frame is
    // removed before its answer comes, so that answer has nowhere to go.
    const tool::handle<request> of_frame = client->asked;
    application->root()->select_first(u"iframe")->remove(true, application.get());
    answer(of_frame);
    // The load is made in one view with the other's document as its second argument. The answer
    // must land in the view that loads: "late" appears there, and the application keeps its "own".
    EXPECT_TRUE(other->load_url("http://h/b", application->root()));
    answer(client->asked);
    EXPECT_TRUE(application->root()->select_first(u"#own"));
    EXPECT_FALSE(application->root()->select_first(u"#late"));
    ASSERT_TRUE(other->root());
    EXPECT_TRUE(other->root()->select_first(u"#late"));
    set_network_client(nullptr);
}

}  // namespace
}  // namespace html
