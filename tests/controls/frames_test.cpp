// Frames with pages from a server: where links lead, what is out of reach, the way back.
#include "foundation/encodings.h"
#include "source_folder.h"
#include "tests/controls/control_page.h"
#include "tests/dom/framed_pages.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"
#include "view/scrolling/scroll_context.h"

namespace html {
namespace {

using tests::answer, tests::control_page, tests::server, tests::update_until;

// Each path has the text of a page.
class site {
public:
    explicit site(std::vector<std::pair<std::string, std::string>> pages)
        : pages_(std::move(pages)), server_([this](const std::string& request) {
              for (const auto& [path, markup] : pages_) {
                  if (request.starts_with("GET " + path + " ")) return answer("<meta charset=utf-8>" + markup);
              }
              return answer("none", {}, "404 Not Found");
          }) {}
    std::string address(const std::string& path) const { return server_.address(path); }
    size_t request_count() const { return server_.requests().size(); }

private:
    const std::vector<std::pair<std::string, std::string>> pages_;
    server server_;
};

class frame_page : public control_page {
public:
    using control_page::control_page;
    element* find(const char16_t* selector) const { return tests::find_in_frames(*view->root(), selector); }
    void wait_for(const char16_t* selector) {
        update_until(*view, [&] { return find(selector); });
    }
    void follow(const char16_t* selector) {
        method_call click;
        find(selector)->call_behavior_method(*view, click);
        view->update();
    }
};

// A mail's links say nothing of the frames around it, not even of those that show nothing yet.
TEST(Frames, LeadWhereTheirLinksSay) {
    const site s(
        {{"/a",
          "<body id=a><a id=own href=b></a><a id=other href=b target=second></a><a id=up href=b target=_top></a>"},
         {"/b", "<body id=b><p>"}});
    frame_page p(("<iframe id=first src='" + s.address("/a") + "'></iframe><iframe name=second></iframe>").c_str());
    p.wait_for(u"#first #a");
    p.follow(u"#other");
    p.wait_for(u"[name=second] #b");
    EXPECT_TRUE(p.find(u"#first #a"));
    p.follow(u"#own");
    p.wait_for(u"#first #b");

    frame_page mail(("<iframe id=first sandbox src='" + s.address("/a") + "'></iframe><iframe name=second>").c_str());
    mail.wait_for(u"#first #a");
    mail.follow(u"#other");
    mail.wait_for(u"#b");
    EXPECT_TRUE(mail.find(u"#first #b"));
}

TEST(Frames, DontFrameThemselves) {
    const site s({{"/a", "<iframe src=b></iframe><iframe src=b></iframe>"}, {"/b", "<iframe src=a#x></iframe><p>"}});
    frame_page p(("<iframe src='" + s.address("/a") + "'></iframe>").c_str());
    auto count = [&] {
        const element* page = page_in(*p.find(u"iframe"));
        int framed = 0;
        for (const auto& e : page ? page->select_all(u"iframe") : tool::array<tool::handle<element>>())
            framed += page_in(*e) && page_in(*e)->select_first(u"p");
        return framed;
    };
    update_until(*p.view, [&] { return count() == 2; });
    for (int i = 0; i < 5; ++i) p.view->update();
    EXPECT_EQ(s.request_count(), 3u);
}

// However long the server takes for what was asked for before.
TEST(Frames, ShowWhatWasAskedForLast) {
    std::atomic<bool> is_next_there = false, is_late = false;
    server s([&](const std::string& request) {
        if (request.starts_with("GET /next")) return answer("<p id=next>", "Content-Type: text/html\r\n");
        while (!is_next_there) usleep(1000);
        is_late = true;
        return answer("<p id=late>", "Content-Type: text/html\r\n");
    });
    frame_page p(("<iframe src='" + s.address("/late") + "'></iframe>").c_str());
    update_until(*p.view, [&] { return s.requests().size() == 1; });
    p.find(u"iframe")->set_attribute(attr::src, tool::utf8::to_wide_string(s.address("/next").c_str()), p.view.get());
    p.wait_for(u"#next");
    is_next_there = true;
    update_until(*p.view, [&] { return bool(is_late); });
    for (int i = 0; i < 10; ++i) p.view->update(), p.view->dispatch().wait(10);
    EXPECT_TRUE(p.find(u"#next"));
}

// Or by ever new addresses.
TEST(Frames, LieOnlySoDeepInEachOther) {
    server s([](const std::string& request) {
        return answer("<iframe src='/" + std::to_string(std::stoi(request.substr(5)) + 1) + "'></iframe>",
                      "Content-Type: text/html\r\n");
    });
    frame_page p(("<iframe src='" + s.address("/1") + "'></iframe>").c_str());
    update_until(*p.view, [&] { return s.requests().size() == 16; });
    for (int i = 0; i < 10; ++i) p.view->update(), p.view->dispatch().wait(10);
    EXPECT_EQ(s.requests().size(), 16u);
}

TEST(Frames, ShowPicturesThatLieBesideThePageAround) {
    frame_page p(R"(<iframe srcdoc="<img src='parent:data:image/svg+xml,<svg width=7 height=7></svg>'>"></iframe>)");
    update_until(*p.view,
                 [&] { return p.find(u"img") && p.find(u"img")->has_box() && p.find(u"img")->layout().width == 7; });
}

// Neither by its own address, nor by that of the page around it, nor by a link.
TEST(Frames, GetNoLocalFilesForPagesOfTheNetwork) {
    const std::string secret = "file://" SOURCE_FOLDER "/examples/welcome/index.html";
    const site s({{"/a", "<iframe src='" + secret +
                             "'></iframe><iframe src='parent:index.html'></iframe>"
                             "<a href='" +
                             secret + "'></a><p>"}});
    const std::string outer = "<iframe id=outer src='" + s.address("/a") + "'></iframe>";
    const tool::handle<view> v = new view;
    v->on_size({400, 300});
    v->load_markup({reinterpret_cast<const tool::byte*>(outer.data()), outer.size()},
                   "file://" SOURCE_FOLDER "/examples/welcome/page.html");
    update_until(*v, [&] { return tests::find_in_frames(*v->root(), u"#outer p"); });
    method_call click;
    tests::find_in_frames(*v->root(), u"a")->call_behavior_method(*v, click);
    for (int i = 0; i < 20; ++i) v->update();
    EXPECT_TRUE(tests::find_in_frames(*v->root(), u"#outer p"));
    EXPECT_FALSE(tests::find_in_frames(*v->root(), u"#outer iframe html"));
    // The page around it may.
    v->root()->select_first(u"#outer")->set_attribute(attr::src, tool::utf8::to_wide_string(secret.c_str()), v.get());
    update_until(*v, [&] { return tests::find_in_frames(*v->root(), u"#outer h1"); });
    v->close();
}

TEST(Frames, GoBackAndForwardToPagesAsTheyWere) {
    const std::string tall = "<div style='height: 1000px'></div>";
    const site s({{"/a", "<body id=a><input id=typed><a id=to_b href=b></a>" + tall},
                  {"/b", "<body id=b><a id=down href='#end'></a>" + tall + "<p id=end>x</p>" + tall},
                  {"/c", "<body id=c>"}});
    frame_page p(
        ("<div id=all style='behavior: history'><iframe src='" + s.address("/a") + "'></iframe></div>").c_str());
    auto scrolled = [&] { return get_scroll_position(*page_in(*p.find(u"iframe"))).y; };
    p.wait_for(u"#a");
    const tool::handle<element> field = p.find(u"#typed");
    p.view->set_focus(field.get());
    p.view->update();  // the field has come into view before somebody scrolls on
    field->view()->scroll_to(*field->get_document(), {0, 200}, false);
    p.follow(u"#to_b");
    p.wait_for(u"#b");
    EXPECT_EQ(scrolled(), 0);
    p.follow(u"#down");
    const int at_end = scrolled();
    EXPECT_GT(at_end, 900);

    auto step = [&](int key) {
        p.key(key, key_modifier::left_alt);
        p.view->update();
        p.view->update();
    };
    step(key::left);
    EXPECT_EQ(scrolled(), 0);
    EXPECT_TRUE(p.find(u"#b"));
    step(key::left);
    EXPECT_EQ(p.find(u"#typed"), field);
    usleep(50'000);  // long enough to begin to glide
    p.view->update();
    EXPECT_EQ(scrolled(), 200);
    EXPECT_EQ(tests::find_focus(*p.view), field);
    step(key::left);
    EXPECT_TRUE(p.find(u"#a"));
    step(key::right);
    step(key::right);
    EXPECT_TRUE(p.find(u"#b"));
    EXPECT_EQ(scrolled(), at_end);
    step(key::left);
    step(key::left);
    p.find(u"iframe")->set_attribute(attr::src, tool::utf8::to_wide_string(s.address("/c").c_str()), p.view.get());
    p.wait_for(u"#c");
    step(key::right);
    EXPECT_TRUE(p.find(u"#c"));
}

TEST(Frames, ComeBackWithoutTheFocusWhereSomebodyWritesElsewhere) {
    const site s({{"/a", "<body id=a><input id=typed><a id=to_b href=b></a>"}, {"/b", "<body id=b>"}});
    frame_page p(
        ("<div style='behavior: history'><input id=own><iframe src='" + s.address("/a") + "'></iframe></div>").c_str());
    p.wait_for(u"#a");
    p.view->set_focus(p.find(u"#typed"));
    p.follow(u"#to_b");
    p.wait_for(u"#b");
    element* const own = p.find(u"#own");
    p.view->set_focus(own);
    p.key(key::left, key_modifier::left_alt);
    p.wait_for(u"#a");
    EXPECT_EQ(tests::find_focus(*p.view), own);
}

TEST(Frames, GoOnWithoutThePagesThatHaveLeft) {
    frame_page p("<div style='behavior: history'><iframe></iframe></div>");
    auto show = [&](std::string_view markup) {
        p.find(u"iframe")->set_value(p.view.get(), tool::value::make_bytes(tool::bytes_of(markup)));
    };
    show("<a href='data:text/html,other'>away</a>");
    const tool::handle<element> link = p.find(u"a");
    method_call click;
    link->call_behavior_method(*p.view, click);
    show("<p id=b>");  // by a handler of the click, for instance
    p.view->update();
    EXPECT_TRUE(p.find(u"iframe #b")) << "the link replaces nobody else's page";

    auto step = [&](int key) { p.key(key, key_modifier::left_alt), p.view->update(), p.view->update(); };
    p.find(u"iframe")->clear(p.view.get());
    p.view->set_focus(p.find(u"iframe"));
    step(key::left);
    EXPECT_TRUE(p.find(u"iframe a"));
    step(key::right);
    EXPECT_FALSE(p.find(u"iframe")->first_element());
    step(key::left);
    show("<p id=c>");
    EXPECT_TRUE(p.find(u"iframe #c"));
}

TEST(Frames, ForgetTheChangesOfTheirLastPage) {
    frame_page p("<iframe></iframe><p id=p></p>");
    const tool::value markup = tool::value::make_bytes({reinterpret_cast<const tool::byte*>("<p>"), 3});
    p.find(u"iframe")->set_value(p.view.get(), markup);
    const tool::handle<element> last = p.find(u"iframe")->first_element();
    p.view->mark_content_changed(*last->first_element(), element::content_added);
    p.find(u"iframe")->set_value(p.view.get(), markup);
    p.view->mark_content_changed(*p.find(u"#p"), element::content_added);
    p.view->update();
    EXPECT_NE(p.find(u"iframe")->first_element(), last);
}

// Also when the page around them goes.
TEST(Frames, TellTheirPagesOfTheEnd) {
    class ends final : public ctl {
    public:
        tool::string name() const override { return "ends"; }
        bool handle_behavior_event(view&, element& e, event_behavior& what) override {
            if (what.target == &e && !what.is_sinking() && what.code() >= behavior_code::document_close)
                heard.push(what.code());
            return false;
        }
        tool::array<int> heard;
    };
    frame_page p("<iframe></iframe>");
    const tool::value markup = tool::value::make_bytes({reinterpret_cast<const tool::byte*>("<p>"), 3});
    p.find(u"iframe")->set_value(p.view.get(), markup);
    const tool::handle<ends> inner = new ends;
    p.find(u"iframe")->first_element()->attach_behavior(*p.view, inner);
    p.view->update();
    inner->heard.clear();
    p.view->load_markup({reinterpret_cast<const tool::byte*>("<p>"), 3}, "");
    EXPECT_EQ(inner->heard, (tool::array<int>{behavior_code::document_before_unload, behavior_code::document_close}));
}

// From the inside out, and nobody who stays.
TEST(Frames, AskThePagesThatGo) {
    tests::script_page p("<iframe id=f></iframe><iframe sandbox srcdoc='<p>'></iframe>");
    p.settle();
    p.eval(
        "var heard = '', keeper; const tell = (page, name) => page.on('closerequest', e => {"
        "  heard += name; if (keeper == name) e.preventDefault() });"
        "const f = document.$('#f').frame; tell(document, 'o'); tell(Window.this, 'w');"
        "const load = () => { f.loadHtml('<iframe srcdoc=\"<p>\">'); tell(f.document, 'f') }; load()");
    p.settle();
    p.eval("tell(f.document.$('iframe').frame.document, 'i'); tell(document.$('[sandbox]').frame.document, 's')");
    const auto may_close = [&](const char* who) {
        p.eval((std::string("heard = ''; keeper = '") + who + "'").c_str());
        return p.view->may_close(*p.view->root()) ? "goes " + p.eval("heard") : "stays " + p.eval("heard");
    };
    EXPECT_EQ(may_close("i"), "stays i");
    EXPECT_EQ(may_close("f"), "stays if");
    EXPECT_EQ(may_close("s"), "goes ifsow") << "strangers hold nobody";
    p.expect(
        {{"heard = ''; keeper = 'i'; load(); heard + f.document.$$('iframe').length", "i1"},
         {"heard = ''; keeper = ''; f.loadHtml('<p>'); heard[0] + heard[1] + f.document.$$('iframe').length", "if0"}});
}

// It would have to go again, and so on.
TEST(Frames, ShowNothingThatSomebodyAsksForAsTheirPageGoes) {
    tests::script_page p("<iframe></iframe>");
    p.eval(
        "var gone = 0; const e = document.$('iframe'), f = e.frame; f.loadHtml('<p>a');"
        "e.on('unload', () => { ++gone; f.loadHtml('<p>b') })");
    p.expect({{"f.loadHtml('<p>c'); f.document.$('p').textContent + gone", "c1"},
              {"f.loadEmpty(); f.document?.$('p') + ' ' + gone", "null 2"}});
}

TEST(Frames, StandForThemselvesOutsideOfAPage) {
    frame_page p("<iframe srcdoc='<p>a'></iframe>");
    p.wait_for(u"iframe p");
    const tool::handle<element> frame = p.find(u"iframe");
    const tool::handle<document> inner = p.find(u"iframe p")->get_document();
    EXPECT_EQ(inner->host_element(), frame);
    frame->remove(false, p.view.get());
    ASSERT_EQ(inner->parent(), frame);
    tool::ustring text;
    EXPECT_FALSE(inner->resolve_entity("none", text));
    EXPECT_EQ(inner->media_vars_generation_total(), inner->media_vars_generation);
}

// The program isn't told where, but that people have written in a mail.
TEST(Frames, HearWhatPeopleChange) {
    tests::script_page p("<iframe sandbox srcdoc='<input><button>x</button>'></iframe>");
    p.settle(20);
    p.eval("var heard = ''; document.$('iframe').on('change', e => { heard += e.target.tag })");
    p.view->set_focus(tests::find_in_frames(*p.view->root(), u"input"));
    p.view->on_key(event_key::character, 'a', 0);
    p.view->set_focus(tests::find_in_frames(*p.view->root(), u"button"));
    p.settle(20);
    p.expect({{"heard.startsWith('iframe')", "true"}});
}

// Their content makes room for the page, and the SVG shows its part once more.
TEST(Frames, EndWithWhatTheyReplace) {
    tests::script_page p(
        "<iframe sandbox srcdoc='<svg><rect id=g><iframe srcdoc=in>x</iframe></rect><use href=#g /></svg>'>");
    p.settle(50);
    p.expect({{"document.$('iframe').frame.document.$$('use').length", "1"}});
}

TEST(Frames, AnswerToAccessKeys) {
    frame_page p(
        "<input id=field><iframe srcdoc='<button accesskey=X>x</button><button "
        "role=cancel-button>no</button>'></iframe>");
    p.wait_for(u"iframe button");
    p.view->set_focus(p.find(u"#field"));
    constexpr unsigned alt = 0x100;
    p.key('X', alt);
    p.key(key::escape);
    EXPECT_EQ(p.notices_heard(), "click2 click2");
}

TEST(FrameSets, ShareTheRoomAndGiveItWay) {
    control_page p(
        "<frameset cols='25%,75%' style='width: 800px; height: 100px; border-spacing: 0'>"
        "<frame id=a><splitter style='width: 10px'></splitter><frame id=b style='min-width: 300px'></frameset>");
    p.view->on_size({800, 300});
    EXPECT_EQ(p.boxes(u"frame"), "0,0 198x100 / 208,0 592x100");
    auto drag_by = [&](int way) {
        const gool::point from = p.middle(u"splitter");
        p.mouse(mouse_code::move, from);
        p.mouse(mouse_code::down, from, 1);
        p.mouse(mouse_code::move, {from.x + way, from.y}, 1);
        p.mouse(mouse_code::up, {from.x + way, from.y}, 1);
    };
    drag_by(100);
    EXPECT_EQ(p.boxes(u"frame"), "0,0 298x100 / 308,0 492x100");
    drag_by(-150);
    EXPECT_EQ(p.boxes(u"frame"), "0,0 148x100 / 158,0 642x100");
    drag_by(600);
    EXPECT_EQ(p.boxes(u"#b"), "500,0 300x100");
}

}  // namespace
}  // namespace html
