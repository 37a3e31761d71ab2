// Outlines of pages become those of their windows.
#include "graphics/path.h"
#include "platform/application.h"
#include "platform/x11/shapes.h"

#include <gtest/gtest.h>

namespace x11 {
namespace {

TEST(WindowShape, KeepsCurvesAndHoles) {
    tool::handle<gool::path> path = gool::application::instance().create_path();
    // An empty path has no region, which is null rather than an empty one.
    EXPECT_EQ(path_to_region(*path), nullptr);
    path->add_rounded_rect({0, 0, 100, 60}, {{20, 20}, {20, 20}, {20, 20}, {20, 20}});
    path->add_rect({40, 20, 60, 40});
    Region region = path_to_region(*path);
    ASSERT_TRUE(region);
    // The corner's circle has its center at 20, 20: from there 4, 4 is about 22.6 away, beyond the
    // radius of 20, and 8, 8 about 17. The point 50, 30 lies in the hole.
    const struct {
        int x, y;
        bool inside;
    } rows[] = {{1, 1, false},   {4, 4, false},  {8, 8, true},   {50, 10, true},
                {50, 30, false}, {95, 30, true}, {98, 58, false}};
    for (const auto& row : rows)
        EXPECT_EQ(bool(XPointInRegion(region, row.x, row.y)), row.inside) << row.x << "," << row.y;
    // The caller owns the region.
    x().XDestroyRegion(region);
}

}  // namespace
}  // namespace x11
