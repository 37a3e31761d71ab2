// What is seen through a blurred backdrop leaves no seam when only a part of it is painted again.
#include "tests/graphics/canvas.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace html {

TEST(Backdrops, ArePaintedAsAWhole) {
    tests::laid_out_page page(
        "<style>div{position:absolute;left:80px;top:90px;width:20px;height:20px;background:red}"
        ".late{background:blue}b{position:absolute;left:60px;top:60px;width:80px;height:80px;"
        "backdrop-filter:blur(10px)}</style><div></div><b></b>",
        {200, 200});
    tests::canvas repainted({200, 200}), fresh({200, 200});
    page.view->render(*repainted.graphics, {});
    page.find(u"div")->set_attribute(attr::class_, u"late", page.view.get());
    page.view->update();
    const gool::rect dirty = page.view->dirty_area();
    EXPECT_FALSE(dirty.is_empty());
    page.view->render(*repainted.graphics, dirty);
    page.view->render(*fresh.graphics, {});
    for (int x = 0; x < 200; x += 3) {
        for (int y = 0; y < 200; y += 3) ASSERT_EQ(repainted.at(x, y), fresh.at(x, y)) << x << "," << y;
    }
}

}  // namespace html
