// What has changed in a view is gathered, and mended in one commit.
#include "dom/document.h"
#include "view/view.h"

#include <gtest/gtest.h>

namespace html {
namespace {

TEST(View, IsCurrentForAScope) {
    tool::handle<view> outer = new view, inner = new view;
    EXPECT_EQ(view::current(), nullptr);
    {
        current_view_scope first(*outer);
        {
            current_view_scope second(*inner);
            EXPECT_EQ(view::current(), inner.get());
        }
        EXPECT_EQ(view::current(), outer.get());
    }
    EXPECT_EQ(view::current(), nullptr);
}

TEST(View, GathersDamageInsideItsBox) {
    tool::handle<view> v = new view;
    v->on_size({100, 50});
    EXPECT_EQ(v->dirty_area(), (gool::rect{0, 0, 100, 50}));
    EXPECT_EQ(v->viewport_size(), (gool::size{100, 50}));
}

}  // namespace
}  // namespace html
