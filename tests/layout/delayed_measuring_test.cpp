// Large lists that are laid out a moment later, so that the page around them shows at once.
#include "layout/width_pass.h"
#include "tests/graphics/canvas.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

using html::element;

// Margins are zeroed so that heights simply add up: nine items make 90px, and the 5px high #after
// moves down by exactly what the list takes.
std::string list_of(int items, const char* style) {
    std::string markup = "<style>p { margin: 0; height: 10px } #list { " + std::string(style) + " }</style>";
    markup += "<div><div id=list>";
    for (int i = 0; i < items; ++i) markup += "<p></p>";
    return markup + "</div></div><hr id=after style='margin:0;border:none;height:5px'>";
}

// Gives up after 100 rounds of at least 5ms without failing the test, so callers must check the
// boxes afterwards. The last update also runs when the flag was clear from the start.
void wait_for_measuring(html::view& v, element& list) {
    for (int i = 0; i < 100 && list.has_flag(element::size_pass_deferred); ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        v.update();
    }
    v.update();
}

TEST(DelayedMeasuring, IsForLargeListsThatScroll) {
    const struct {
        int items;
        const char* style;
        bool is_deferred;
    } rows[] = {{8, "overflow:auto", false}, {9, "overflow:auto", true}, {9, "overflow:hidden", false}};
    for (const auto& row : rows) {
        tests::laid_out_page page(list_of(row.items, row.style));
        EXPECT_EQ(page.find(u"body")->update_style_or_defer(*page.view), row.is_deferred) << row.items << row.style;
        // The && makes the second call for deferred rows only, and it must return false because
        // the delay has already begun.
        EXPECT_FALSE(row.is_deferred && page.find(u"body")->update_style_or_defer(*page.view)) << "it is already";
    }
}

TEST(DelayedMeasuring, TouchesItemsOnlyWhenItsTimeHasCome) {
    tests::laid_out_page page(list_of(200, "overflow:auto;max-height:100px"));
    html::view& v = *page.view;
    element& list = *page.find(u"#list");
    list.clear(&v);
    EXPECT_EQ(page.boxes(u"#after"), "0,0 400x5");
    for (int i = 0; i < 200; ++i) list.append_child(new element(html::tag::p), &v);
    ASSERT_TRUE(list.update_style_or_defer(v));
    const unsigned before = html::layout::elements_laid_out();
    v.update();
    // A difference, so elements counted before this update don't matter. Laying out the 200 new
    // items would go far beyond 20.
    EXPECT_LT(html::layout::elements_laid_out() - before, 20u);
    tests::canvas picture({400, 300});
    v.render(*picture.graphics, {});
    wait_for_measuring(v, list);
    EXPECT_EQ(page.boxes(u"#list"), "0,0 400x100");
    EXPECT_EQ(page.boxes(u"#after"), "0,100 400x5");
}

TEST(DelayedMeasuring, EndsForListsThatHaveLeft) {
    tests::laid_out_page page(list_of(9, "overflow:auto"));
    tool::handle<element> list = page.find(u"#list");
    ASSERT_TRUE(list->update_style_or_defer(*page.view));
    // The handle keeps hold of the list while it is out of the tree. Nothing waits afterwards:
    // below the 5px of #after, all nine items must count at once.
    list->remove(true, page.view.get());
    page.find(u"body")->append_child(list, page.view.get());
    EXPECT_EQ(page.boxes(u"#list"), "0,5 400x90");
}

}  // namespace
