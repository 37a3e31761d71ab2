// Whatever changes, the page looks as if it had always been so. benchmarks/fuzz/page_changes.cpp tries more.
#include "tests/view/changing_page.h"

#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace {

TEST(ChangingPage, LooksAsIfLoadedAnew) {
    // The answer is empty when both pages agree. The seed in the message is enough to try a
    // failing page again.
    for (unsigned seed = 0; seed < 55; ++seed) EXPECT_EQ(tests::difference_after_changes(seed), "") << "seed " << seed;
}

// The second sheet takes its names from the first, so a change there has to reach a sheet whose
// own text stays the same. Without the names both declarations fall away: the empty p is as wide
// as the page and has no height.
TEST(ChangingPage, ReadsAgainWhatRefersToOtherSheets) {
    tests::laid_out_page page(
        "<style id=names>@const wide: 10px; @mixin tall { height: 5px }</style>"
        "<style>p { margin: 0; width: @wide; @tall }</style><p>");
    EXPECT_EQ(page.boxes(u"p"), "0,0 10x5");
    page.find(u"#names")->set_text(u"@const wide: 20px; @mixin tall { height: 7px }", page.view.get());
    EXPECT_EQ(page.boxes(u"p"), "0,0 20x7");
    page.find(u"#names")->remove(true, page.view.get());
    EXPECT_EQ(page.boxes(u"p"), "0,0 400x0");
}

// Two of 45 fit beside each other in 100, so five need three rows, 60 high, which is more than 42
// and brings a bar. Four need two rows, 40 high, and no bar. But while the old bar takes its room
// they stand in one column, 80 high, and would seem to need it, so layout has to try without it.
TEST(ChangingPage, TakesBarsAwayThatNothingNeedsAnyMore) {
    tests::laid_out_page page(
        "<style>div { width: 100px; height: 42px; overflow: auto; font: 1px/1px sans-serif } "
        "i { display: inline-block; vertical-align: top; width: 45px; height: 20px }</style>"
        "<div><i></i><i></i><i></i><i id=fourth></i><i id=more></i></div>");
    EXPECT_EQ(page.boxes(u"#fourth"), "0,60 45x20");  // beside a bar there is room for one
    page.find(u"#more")->remove(true, page.view.get());
    EXPECT_EQ(page.boxes(u"#fourth"), "45,20 45x20");
}

TEST(ChangingPage, KeepsASheetWhileALinkNamesIt) {
    tests::laid_out_page page("<link rel=stylesheet href='data:text/css,p{width:30px;height:4px;margin:0}'><p>");
    tool::handle<html::element> first = page.find(u"link");
    // The clone comes in before the first link goes, so at no moment is the sheet without a link.
    first->parent()->append_child(first->clone(), page.view.get());
    first->remove(true, page.view.get());
    EXPECT_EQ(page.boxes(u"p"), "0,0 30x4");
    page.find(u"link")->remove(true, page.view.get());
    EXPECT_NE(page.boxes(u"p"), "0,0 30x4");
}

}  // namespace
