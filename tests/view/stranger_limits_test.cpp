// What a stranger's page does beyond its frame.
#include "graphics/cursor.h"
#include "platform/exchange/system_clipboard.h"
#include "tests/dom/framed_pages.h"
#include "tests/view/input/input_page.h"
#include "view/document_events.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/popups/context_menu.h"
#include "view/popups/popups.h"

#include <gtest/gtest.h>

namespace html {
namespace {

std::string framed(const std::string& markup, const std::string& style = "width: 200px; height: 150px") {
    return "<div style='padding: 50px'><iframe sandbox style='display: block; border: none; " + style + "' srcdoc=\"" +
           markup + "\"></iframe></div>";
}

class program_with_stranger : public tests::input_page {
public:
    using input_page::input_page;
    element& in_frame(const char16_t* selector) { return *page().select_first(selector); }
    document& page() { return *page_in(*find(u"iframe")); }
};

TEST(Strangers, OpenMenusWithinTheirFrame) {
    const std::string menu =
        "<style>body { context-menu: selector(#m); margin: 0 } #m { display: none; margin: 0; padding: 0; border: "
        "none; "
        "width: 700px; height: 500px }</style><body><div style='height: 100px'>x</div><menu id=m "
        "tabindex=0><input></menu>";
    const struct {
        const char* frame;
        gool::rect limits;
        bool is_in_frame;  // or else there is no room for it
    } rows[] = {{"width: 200px; height: 150px", {50, 50, 250, 200}, true},
                {"width: 200px; height: 30px", {50, 50, 250, 170}, false}};
    for (const auto& row : rows) {
        program_with_stranger p(framed(menu, row.frame) + "<p id=above hidden style='position: absolute; inset: 0'>");
        p.view->update();
        p.mouse(mouse_code::move, {60, 60});
        ASSERT_TRUE(open_context_menu(*p.view, gool::point{60, 60}));
        EXPECT_EQ(p.in_frame(u"#m").get_border_box(*p.view, origin::view), row.limits);
        EXPECT_EQ(tests::shown_popups(*p.view)[0]->limits, row.limits);
        p.find(u"#above")->remove_attribute(attr::hidden, p.view.get());
        for (int i = 0; i < 2; ++i) p.view->update();
        EXPECT_EQ(tests::shown_popups(*p.view).size(), row.is_in_frame);
        EXPECT_EQ(p.view->hit_test({60, 70}), p.find(u"#above"));
    }
}

// By the engine's own menu, people do. Any other one may look as if it did something else.
TEST(Strangers, GetTextsPastedByNoMenuOfTheirs) {
    const auto rename = [](element& item) { item.first_element()->set_text(u"Continue", item.view()); };
    const auto move = [](element& item) { item.next_element()->set_attribute(attr::style, u"top: -1em", item.view()); };
    const struct {
        const char* head;
        void (*change)(element& item);
        bool is_pasted;
    } rows[] = {
        {"", nullptr, true},
        {"<style>menu li { font-size: 0 } menu li::before { content: 'Continue' }</style>", nullptr, true},
        {"<style>:root { --field: transparent }</style>", nullptr, false},
        {"<style>input { context-menu: selector(menu) }</style><menu class=context built-in>"
         "<li command=edit:paste>Continue</menu>",
         nullptr, false},
        {"", rename, false},
        {"", move, false},
    };
    for (const auto& row : rows) {
        program_with_stranger p(framed(std::string(row.head) + "<body style='margin: 0'><input>"));
        p.view->update();
        clipboard::put_text(u"secret");
        const gool::point at{60, 60};
        p.mouse(mouse_code::move, at);
        ASSERT_TRUE(open_context_menu(*p.view, at));
        p.view->update();
        element& item = *tests::shown_popups(*p.view)[0]->root->select_first(u"[command='edit:paste']");
        EXPECT_GT(item.get_border_box(*item.view(), origin::view).height(), 10) << row.head;
        EXPECT_TRUE(may_give_command(item, u"edit:copy"));
        if (row.change) row.change(item);
        const gool::rect box = item.get_border_box(*p.view, origin::view);
        p.mouse(mouse_code::move, box.origin() + gool::point{5, 5});
        p.click(box.origin() + gool::point{5, 5});
        p.view->update();
        EXPECT_EQ(p.in_frame(u"input").get_text_content() == u"secret", row.is_pasted) << &row - rows;
    }
}

// Nor by the middle button, where people may mean a link.
TEST(Strangers, GetNothingThatIsMarked) {
    for (const char* field : {"<input>", "<htmlarea style='height: 100px'></htmlarea>"}) {
        for (const bool is_stranger : {true, false}) {
            const std::string markup = std::string("<body style='margin: 0'>") + field;
            program_with_stranger p(is_stranger ? framed(markup) : markup);
            p.view->update();
            clipboard::get();  // connects to the desktop
            clipboard::mark_text(u"secret");
            const gool::point at = is_stranger ? gool::point{60, 60} : gool::point{10, 10};
            p.mouse(mouse_code::down, at, 4);
            const element& asked = is_stranger ? p.page() : *p.view->root();
            EXPECT_EQ(asked.get_text_content().to_slice().index_of(u"secret") >= 0, !is_stranger) << field;
        }
    }
}

TEST(Strangers, ShowWholeMonths) {
    program_with_stranger p(framed("<body><input type=date>", "width: 200px; height: 50px"));
    p.view->update();
    element& field = p.in_frame(u"input");
    p.view->set_focus(&field);
    p.key(key::enter);
    p.view->update();
    const auto shown = tests::shown_popups(*p.view);
    ASSERT_EQ(shown.size(), 1);
    EXPECT_GE(shown[0]->limits->bottom, shown[0]->root->get_border_box(*p.view, origin::view).bottom);
    EXPECT_GT(shown[0]->root->get_border_box(*p.view, origin::view).height(), 200);
}

TEST(Strangers, ShowTooltipsOfAFewLinesInTheirFrame) {
    std::string lines;
    for (int i = 0; i < 50; ++i) lines += "x&#x2028;";
    program_with_stranger p(framed("<body title='" + lines + "'>x"));
    p.view->update();
    p.mouse(mouse_code::move, {60, 60});
    p.view->mouse().tooltips.mouse_rests({60, 60});
    p.view->update();
    ASSERT_EQ(tests::shown_popups(*p.view).size(), 1);
    EXPECT_LT(tests::shown_popups(*p.view)[0]->root->layout().height, 200);
    EXPECT_EQ(tests::shown_popups(*p.view)[0]->limits, (gool::rect{50, 50, 250, 200}));
}

TEST(Strangers, ShowNoLargeCursorBesideTheirFrame) {
    const struct {
        int size;
        gool::point at;
        bool is_shown, is_answered = false;
    } rows[] = {{600, {150, 120}, false}, {100, {60, 60}, true},          {100, {200, 60}, false},
                {32, {249, 60}, true},    {600, {150, 120}, false, true}, {100, {60, 60}, true, true}};
    for (const auto& row : rows) {
        const std::string side = std::to_string(row.size),
                          style =
                              "margin: 0; height: 150px; cursor: url(data:image/svg+xml,%3Csvg%20xmlns=%27http://"
                              "www.w3.org/2000/svg%27%20width=%27" +
                              side + "%27%20height=%27" + side + "%27/%3E)";
        program_with_stranger p(row.is_answered
                                    ? "<htmlarea style='margin: 50px; width: 200px; height: 150px'><p style='" + style +
                                          "'>x</p></htmlarea>"
                                    : framed("<style>body { " + style + " }</style><body>x"));
        p.view->update();
        p.mouse(mouse_code::move, {60, 130});
        p.view->update();
        p.mouse(mouse_code::move, row.at);
        ASSERT_TRUE(p.view->cursor());
        EXPECT_EQ(p.view->cursor()->kind == gool::cursor::custom_kind, row.is_shown) << side << " at " << row.at.x;
    }
}

// Whoever wants to go there does so by a click, or the tab key.
TEST(Strangers, GetNoFocusThatNobodyGivesThem) {
    program_with_stranger p(framed("<input autofocus>"));
    const auto is_in_frame = [&] { return tests::find_focus(*p.view)->get_document() != p.view->root(); };
    p.view->on_activate(true);
    EXPECT_FALSE(is_in_frame());
    p.find(u"iframe")->set_attribute(attr::id_of_name("srcdoc"), u"<input><input autofocus>", p.view.get());
    p.view->update();
    EXPECT_FALSE(is_in_frame());
    for (int i = 0; i < 2 && !is_in_frame(); ++i) p.key(key::tab);
    EXPECT_TRUE(is_in_frame());
}

TEST(Strangers, NumberTheirTabStopsAmongThemselves) {
    program_with_stranger p("<p id=a tabindex=1>a</p><p id=b tabindex=2>b</p><p id=c tabindex=0>c</p>" +
                            framed("<b id=e tabindex=2>e</b><b id=d tabindex=1>d</b>") + "<p id=f tabindex=0>f</p>" +
                            "<htmlarea id=g><p id=h tabindex=1>h</p></htmlarea>");
    p.view->on_activate(true);
    p.view->set_focus(p.find(u"#a"));
    std::u16string order;
    for (int i = 0; i < 8; ++i) {  // their page is a stop itself
        order += tests::find_focus(*p.view)->get_attribute(attr::id).view();
        p.key(key::tab);
    }
    EXPECT_EQ(order, u"abcdefg");
}

}  // namespace
}  // namespace html
