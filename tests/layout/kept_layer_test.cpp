// What "layer: force" keeps of an element looks like the element.
#include "tests/graphics/canvas.h"
#include "tests/layout/laid_out_page.h"
#include "view/events/behavior.h"

#include <gtest/gtest.h>

namespace html {
namespace {

// Its counter tells a real drawing of the content from a copy of an earlier one, and the blue bar
// makes a lost drawing visible in the picture.
struct stripe final : tool::resource_x<stripe, ctl> {
    tool::string name() const override { return "stripe"; }
    bool draw_content(view&, element&, gool::graphics& g, gool::point at) override {
        ++drawn;
        return g.fill_rect(gool::color(0, 0, 255).to_argb(), gool::rect::at(at, {20, 5})), true;
    }
    int drawn = 0;
};

TEST(KeptLayer, LooksLikeTheElement) {
    // Renders one unchanged page twice, each time on a new canvas, so that the second picture
    // can't borrow pixels from the first.
    auto pictures_of = [](const std::string& layer, const std::string& transform) {
        tests::laid_out_page page("<div id=self style='margin:10px;height:20px;" + layer + "'></div><div style='" +
                                      layer + transform +
                                      "margin:10px;width:40px;height:20px;background:#eee'>text"
                                      "<p style='margin:0 0 0 30px;width:40px;height:30px;background:red'></p></div>",
                                  {100, 100});
        tool::handle<stripe> drawing = new stripe;
        page.find(u"#self")->attach_behavior(*page.view, drawing);
        std::vector<std::vector<uint32_t>> both;
        for (int i = 0; i < 2; ++i) {
            tests::canvas canvas({100, 100});
            page.view->render(*canvas.graphics, {});
            const auto pixels = canvas.pixels->pixels();
            both.emplace_back(pixels.begin(), pixels.end());
        }
        // Without a layer both renders reach draw_content. With one, the second must be made from
        // what was kept, so the count stays at 1.
        EXPECT_EQ(drawing->drawn, layer.empty() ? 2 : 1);
        return both;
    };
    auto differences = [](const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
        int count = 0;
        for (size_t i = 0; i < a.size(); ++i) {
            // Compares the three low bytes of a pixel and leaves out the top one. Rounding may
            // cost 2 steps: 255 against 253 passes, 255 against 252 counts.
            for (int shift : {0, 8, 16}) count += std::abs(int(a[i] >> shift & 0xFF) - int(b[i] >> shift & 0xFF)) > 2;
        }
        return count;
    };
    for (const char* transform : {"", "transform:rotate(10deg);"}) {
        const auto plain = pictures_of("", transform), kept = pictures_of("layer:force;", transform);
        EXPECT_EQ(differences(plain[0], kept[0]), 0) << transform;
        // kept[0] is the picture during which the layer came to be, kept[1] the one taken from it.
        EXPECT_EQ(differences(plain[0], kept[1]), 0) << transform;
    }
}

}  // namespace
}  // namespace html
