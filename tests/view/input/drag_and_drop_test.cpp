// What a page hears of data that is dragged over it.
#include "dom/element_state.h"
#include "platform/exchange/clipboard_items.h"
#include "tests/view/input/input_page.h"
#include "view/input/mouse.h"

#include <gtest/gtest.h>

namespace {

using tests::input_page;

// Drags a piece of text over a small page by calling the view's drag handler directly, then
// compares what the elements hear with what they show. Listeners have to be attached before the
// first step, since the elements are asked whether they take the data before each one. Events
// gather in one journal that is emptied by reading it, so an expectation tells only of the steps
// since the last reading.
constexpr std::u16string_view crossings = u"dragenter dragleave drag drop";

class DragAndDrop : public testing::Test {
protected:
    DragAndDrop() { data->add_item(new html::clipboard::text_item(u"dragged")); }

    // These take what is dragged over them.
    void let_take(std::initializer_list<const char16_t*> elements) {
        for (const char16_t* selector : elements) {
            page.listen(std::u16string(crossings), selector).answer = [](html::event&) { return true; };
            tests::listener& asked = page.listen(u"dragaccept", selector);
            // Looks at is_refused when the question is asked, not when the listener is set up, so
            // a test can change the answer between two steps. A refusal still returns true; only
            // the flag in code_word differs.
            asked.answer = [this](html::event& e) {
                if (is_refused) e.code_word |= html::event::default_prevented;
                return true;
            };
        }
    }
    std::string over(gool::point at) {
        int effect = 0;
        is_taken = page.view->mouse().drags.on_drag_over(effect, *data, at);
        return heard();
    }
    // Without the questions that come before each step.
    std::string heard() {
        std::string all;
        std::istringstream words(page.heard());
        for (std::string word; words >> word;) {
            // No crossing starts with this word, so "dragaccept#a dragenter#a drag#a" becomes
            // "dragenter#a drag#a".
            if (!word.starts_with("dragaccept")) all += (all.empty() ? "" : " ") + word;
        }
        return all;
    }
    // Those that show that the data would land there.
    std::string shown() {
        std::string all;
        for (const auto& e : page.view->root()->select_all(u":drag-over"))
            all += tool::utf8::from_wchars(e->get_attribute(html::attr::id)).c_str();
        return all;
    }

    // With its padding #o is 60 high: #a lies at 10 to 30, #b at 30 to 50, and #c follows at 60 to
    // 80. The tests aim at y 15, 35 and 70 for them.
    input_page page{
        "<div id=o style='padding: 10px'><p id=a style='margin: 0; height: 20px'><p id=b style='margin: 0; "
        "height: 20px'></div><p id=c style='margin: 0; height: 20px'>"};
    const tool::handle<html::clipboard::data> data = new html::clipboard::data;
    bool is_refused = false, is_taken = false;
};

TEST_F(DragAndDrop, GoesFromOneTargetToTheNext) {
    let_take({u"#a", u"#b"});
    EXPECT_EQ(over({20, 15}), "dragenter#a drag#a");
    EXPECT_TRUE(is_taken);
    EXPECT_EQ(shown(), "a");
    EXPECT_EQ(over({20, 35}), "dragleave#a dragenter#b drag#b");
    EXPECT_EQ(over({20, 15}), "dragleave#b dragenter#a drag#a");  // again
    EXPECT_EQ(over({20, 70}), "dragleave#a");                     // nobody there takes it
    EXPECT_FALSE(is_taken);
    EXPECT_EQ(over({20, 35}), "dragenter#b drag#b");
    page.view->mouse().drags.on_drag_leave();
    EXPECT_EQ(heard(), "dragleave#b");
    EXPECT_EQ(shown(), "");

    is_refused = true;
    EXPECT_EQ(over({20, 35}), "");
    EXPECT_FALSE(is_taken);
}

TEST_F(DragAndDrop, ShowsWhatIsDragged) {
    tests::input_page low("<p style='margin: 80px 0 0; height: 30px; font-size: 30px; color: red'>text");
    bool has_letters = false;
    low.view->mouse().drags.run_in_window = [&](html::drag_request& request) {
        // Row 18 is counted from the top of the picture, not of the page, where the text begins
        // below 80. The whole width is searched, as a single column could fall between two
        // letters.
        for (int x = 0; x < request.picture->get_size().width; ++x)
            has_letters |= request.picture->get_pixel(x, 18).red() > 200;
        return false;
    };
    int effects = html::drag_effect::copy;
    low.view->mouse().drags.start(*low.find(u"p"), *data, effects);
    EXPECT_TRUE(has_letters);
}

TEST_F(DragAndDrop, OffersFilesToThePageBeforeTheyBecomeText) {
    data->add_item(new html::clipboard::file_item({u"/etc/hostname"}));
    for (const bool page_takes_it : {true, false}) {
        input_page around("<input style='width: 100px'>");
        around.listen(u"drop").answer = [=](html::event&) { return page_takes_it; };
        int effect = 0;
        around.view->mouse().drags.on_drag_over(effect, *data, {20, 5});
        EXPECT_TRUE(around.view->mouse().drags.on_drop(effect, *data, {20, 5}));
        // The data holds the fixture's text besides the file. If the page takes the drop, the
        // field stays empty; if not, the field gets the text.
        EXPECT_EQ(around.find(u"input")->get_text_content(), page_takes_it ? u"" : u"dragged");
    }
}

TEST_F(DragAndDrop, WhoHoldsTheTargetHearsNoCrossing) {
    let_take({u"#o", u"#a"});
    EXPECT_EQ(over({20, 35}), "dragenter#o drag#o");
    // #a lies within #o, so #o hears no dragleave, yet the drag itself still rises to it.
    EXPECT_EQ(over({20, 15}), "dragenter#a drag#a drag#o");
    EXPECT_EQ(shown(), "a");
    EXPECT_EQ(over({20, 35}), "dragleave#a drag#o");
    EXPECT_EQ(shown(), "o");
}

TEST_F(DragAndDrop, DropsAndForgets) {
    let_take({u"#a"});
    // Called for its effect, and to empty the journal, so that only the drop is heard below.
    over({20, 15});
    int effect = 0;
    EXPECT_TRUE(page.view->mouse().drags.on_drop(effect, *data, {20, 15}));
    EXPECT_EQ(effect, html::drag_effect::copy);
    EXPECT_EQ(heard(), "drop#a");
    EXPECT_EQ(shown(), "");
    // Only the fixture's own handle is left: the drop has let go of the data.
    EXPECT_EQ(data->ref_count(), 1);
    EXPECT_FALSE(page.view->mouse().drags.on_drop(effect, *data, {20, 1000}));
}

}  // namespace
