// What scripts draw, as pixels.
#include "tests/script/graphics/drawing_page.h"

namespace {

using tests::blue, tests::drawing_page, tests::green, tests::red, tests::white;

// A place in the bitmap and its colour as 0xAARRGGBB, so 0 is wholly transparent and differs from
// white.
struct pixel {
    int x, y;
    uint32_t color;
};

// The rows check geometry by a few pixels on either side of an edge. In the first, moveTo(10, 20)
// is placed before the translation and lineTo(10, 20) after it, so the line runs from x = 10 to
// 20; being 4 wide, it covers y = 18 to 22. Hence (11, 20) and (18, 19) are red, while (8, 20) and
// (22, 20) stay white.
TEST(ScriptDrawing, PaintsPixels) {
    // With scale(2, 1) and a quarter turn, a point (x, y) lands on (-2y, x). The ellipse around
    // (50, -25) therefore has its centre at (50, 50), reaching 10 to the sides and 30 up and down:
    // (58, 50) is inside, (62, 50) is not.
    const struct {
        const char* script;
        // Colours follow from the blending: half of red over white is FF7F7F. In the reduced
        // picture one column of eight is black, so each pixel is 7/8 of 255, or 223, which is DF.
        // clearRect clears whole pixels, here the columns 1 to 10 and the rows 1 to 11, with no
        // half-cleared edge.
        std::vector<pixel> pixels;
    } rows[] = {
        {"g.lineWidth = 4; g.strokeStyle = 'red'; g.moveTo(10, 20); g.translate(10, 0); g.lineTo(10, 20); g.stroke()",
         {{8, 20, white}, {11, 20, red}, {18, 19, red}, {22, 20, white}}},
        {"g.save(); g.translate(10, 10); g.moveTo(0, 0); g.restore(); g.lineTo(0, 10); g.lineTo(0, 0); g.fill()",
         {{2, 5, tests::black}, {8, 9, tests::black}, {9, 3, white}}},
        {"g.arc(50, 50, 20, 0, Math.PI / 2, true); g.fillStyle = 'blue'; g.fill()",
         {{40, 40, blue}, {60, 40, blue}, {40, 60, blue}, {62, 62, white}}},
        {"g.scale(2, 1); g.rotate(Math.PI / 2); g.beginPath(); g.ellipse(50, -25, 30, 5, 0, 0, 2 * Math.PI); g.fill()",
         {{50, 25, tests::black}, {58, 50, tests::black}, {62, 50, white}, {50, 18, white}}},
        {"g.ellipse(50, 50, 30, 5, Math.PI / 2, 0, 2 * Math.PI); g.fill()", {{50, 25, tests::black}, {25, 50, white}}},
        {"g.pushLayer(0, 0, 50, 50, 0.5); g.fillStyle = 'red'; g.fillRect(0, 0, 100, 100); g.popLayer()",
         {{10, 10, 0xFFFF7F7F}, {60, 10, white}}},
        {"g.fillRect(0, 0, 50, 50); g.clearRect(0.5, 0.5, 10.4, 10.6)",
         {{0, 5, tests::black}, {1, 1, 0}, {10, 11, 0}, {11, 5, tests::black}, {5, 12, tests::black}}},
        {"g.fillStyle = 'lime'; g.fillPolygon(0, 0, [40, 0], new Graphics.Point(40, 40)); g.fillStyle = 'nonsense';"
         "g.fillStyle = undefined;"
         "g.fillRect(0, 90, 10, 10); g.fillStyle = null; g.fillRect(0, 0, 100, 100)",
         {{30, 10, green}, {10, 30, white}, {5, 95, green}}},
        // More is taken back than was there.
        {"g.clip(new Path2D('M0 0 h50 v50 h-50z')); g.restore(); g.popLayer(); g.fillRect(0, 0, 100, 100)",
         {{10, 10, tests::black}, {60, 10, white}}},
        {"const p = new Path2D('M0 0h40v40h-40z M10 10h20v20h-20z'); g.fill(p, 'evenodd')",
         {{5, 5, tests::black}, {15, 15, white}}},
        {"const b = g.createLinearGradient(0, 0, 100, 0); b.addColorStop(0, 'red').addColorStop(1, 'blue');"
         "g.fillStyle = b; g.fillRect(0, 0, 100, 10); g.globalCompositeOperation = 'destination-out';"
         "g.fillRect(0, 0, 10, 10)",
         {{0, 0, 0}, {99, 5, 0xFF0100FE}}},
        // What lies outside of the shape is blended, too.
        {"g.fillRect(0, 0, 50, 50); g.globalCompositeOperation = 'destination-in'; g.arc(25, 25, 20, 0, 7); g.fill()",
         {{25, 25, tests::black}, {2, 2, 0}, {80, 80, 0}}},
        {"g.globalCompositeOperation = 'source-out'; g.font = '60px monospace'; g.fillText('\u2588', 0, 50)",
         {{10, 30, 0}, {80, 80, 0}}},
        {"const b = g.createRadialGradient(50, 50, 0, 50, 50, 40); b.addColorStop(0, 'red');"
         "b.addColorStop(0.5, 'hsl(0deg 100% 50%)'); b.addColorStop(1, 'blue'); g.fillStyle = b;"
         "g.fillRect(0, 0, 100, 100)",
         {{50, 60, red}, {95, 50, blue}}},
        // Each eighth column is black: reduced to an eighth, all is grey.
        {"const i = new Graphics.Image(400, 400, 'white', p => { for (let x = 0; x < 400; x += 8)"
         "p.fillRect(x, 0, 1, 400) }); g.drawImage(i, 0, 0, 50, 50)",
         {{20, 20, 0xFFDFDFDF}}},
        {"g.setTransform(1, 0, 0, 1, 50, 0); g.fillRect(0, 0, 10, 10); g.resetTransform(); g.fillRect(0, 0, 5, 5)",
         {{55, 5, tests::black}, {2, 2, tests::black}, {30, 2, white}}},
        {"g.moveTo(NaN, 5); g.lineTo(10, 10); g.lineTo(30, 10); g.lineTo(30, 30); g.fill()",
         {{25, 15, tests::black}, {5, 5, white}}},
    };
    for (const auto& row : rows) {
        // A new page for each row, so that no paint, path or style is left from the row before.
        drawing_page page;
        // These scripts return nothing, which reads "undefined". If one throws, draw answers with
        // the page's messages instead, and they show up here.
        EXPECT_EQ(page.draw(row.script), "undefined") << row.script;
        for (const pixel& p : row.pixels)
            EXPECT_EQ(page.picture.at(p.x, p.y), p.color) << row.script << "\nat " << p.x << "," << p.y;
    }
}

TEST(ScriptDrawing, CutsLayersByBoxes) {
    // The border and the radius make the boxes differ. With the content's corner at (40, 40), the
    // border box begins at (30, 30). The point (32, 32) is in that box but outside of its rounded
    // corner: 'border-box' paints it, 'background-area' does not.
    constexpr char markup[] = "<html style='margin: 0; border: 10px solid; border-radius: 30px'>";
    const struct {
        // The arguments of pushLayer up to the closing bracket: a box or a path, then an opacity
        // or a list of filters. invert(1) turns the red into 00FFFF, and with opacity 0 nothing is
        // seen even inside the path.
        const char* layer;
        std::vector<pixel> pixels;  // around the place of the content's corner, which is (40, 40)
    } rows[] = {
        {"'content-box'", {{42, 42, red}, {38, 60, white}}},
        {"'border-box', 0.5", {{32, 32, 0xFFFF7F7F}, {28, 60, white}}},
        {"'background-area', ['invert(1)']", {{32, 80, 0xFF00FFFF}, {32, 32, white}}},
        {"new Path2D('M0 0h10v10h-10z'), 0", {{45, 45, white}}},
    };
    for (const auto& row : rows) {
        drawing_page page(markup);
        // The rectangle covers the whole bitmap, from (0, 0) to (100, 100) after the translation,
        // so whatever stays white was cut off by the layer.
        const std::string script = std::string("g.translate(40, 40); g.fillStyle = 'red'; g.pushLayer(") + row.layer +
                                   "); g.fillRect(-40, -40, 100, 100)";
        EXPECT_EQ(page.draw(script), "undefined") << script;
        for (const pixel& p : row.pixels)
            EXPECT_EQ(page.picture.at(p.x, p.y), p.color) << row.layer << " at " << p.x << "," << p.y;
    }
}

// Letters stand around their point, and look alike at each resolution, only larger.
TEST(ScriptDrawing, DrawsText) {
    constexpr char script[] =
        "const b = g.createLinearGradient(0, 0, 100, 0); b.addColorStop(0, 'red').addColorStop(1, 'blue');"
        "g.font = 'bold 60px sans-serif'; g.textAlign = 'center'; g.textBaseline = 'middle'; g.fillStyle = b;"
        "g.fillText('HH', 60, 50); g.pushLayer(100, 0, 50, 50, 'blur(4px)'); g.fillStyle = 'green';"
        "g.fillRect(110, 10, 30, 30); g.popLayer()";
    for (int ppi : {96, 144, 192}) {
        drawing_page page("<body>", ppi, {160, 100});
        EXPECT_EQ(page.draw(script), "undefined");
        page.show(("text-" + std::to_string(ppi)).c_str());
        // Takes places at 96 pixels per inch to those of the bitmap. It multiplies before it
        // divides, as 144 / 96 alone would be 1 in whole numbers: x = 26 becomes 3744 / 96 = 39.
        auto at = [&](int x, int y) { return page.picture.at(x * ppi / 96, y * ppi / 96); };
        // The gradient runs from red to blue, so the left letter must have more red than the right
        // one. The mask also keeps the alpha, which is the same for both as they are opaque.
        EXPECT_GT(at(26, 50) & red, at(94, 50) & red);
        // The two points lie 18 above and 18 below y = 50, so the letters reach both ways from the
        // point, as textBaseline 'middle' asks.
        EXPECT_NE(at(26, 32), white);
        EXPECT_NE(at(94, 68), white);
        // x = 60 is where the text is centred, which is the gap between the two letters. If the
        // text began or ended there, a letter would be near.
        for (int y : {24, 40, 60, 76}) EXPECT_EQ(at(60, y), white) << ppi << ", " << y;
        // The middle of the square is 15 away from its edges, too far for a blur of 4px to lighten
        // it.
        EXPECT_EQ(at(125, 25), 0xFF008000);
    }
}

// A ring chart of a web library, drawn by its calls of the context, and from its text for SVG.
TEST(ScriptDrawing, ShowsTheChartsOfLibraries) {
    const char* markup =
        "<body><script type=module>import { pie, arc } from 'd3-shape';"
        "const colors = ['#1f77b4', '#ff7f0e', '#2ca02c', '#d62728'];"
        "globalThis.draw = (g, show) => { const ring = arc().innerRadius(40).outerRadius(90).cornerRadius(8)"
        "  .padAngle(0.04); g.translate(100, 100);"
        "  pie()([5, 3, 2, 1]).forEach((part, i) => { g.fillStyle = colors[i]; show(g, ring, part); }) }"
        "</script>";
    // The address lies in the folder of the web modules, so that the import of 'd3-shape' can be
    // found from there.
    const char* address = "file://" WEB_MODULES "/page.html";
    drawing_page by_calls(markup, 96, {200, 200}, address), by_text(markup, 96, {200, 200}, address);
    // Modules run later than the page is made, and draw does not exist until this one has run.
    for (drawing_page* page : {&by_calls, &by_text}) page->page.settle();
    // With a context set, the ring calls g itself and gives no text. beginPath is needed for each
    // part: otherwise the earlier parts would still be in the path and be filled again in the
    // later colour.
    EXPECT_EQ(by_calls.draw("draw(g, (g, ring, part) => { g.beginPath(); ring.context(g)(part); g.fill() })"),
              "undefined");
    // Without a context, the ring returns its outline as path data, which Path2D has to read.
    EXPECT_EQ(by_text.draw("draw(g, (g, ring, part) => { g.fill(new Path2D(ring(part))) })"), "undefined");
    by_calls.show("ring-by-calls");
    by_text.show("ring-by-text");
    int farthest = 0;
    for (int i = 0; i < 200 * 200; ++i) {
        const uint32_t a = by_calls.picture.at(i % 200, i / 200), b = by_text.picture.at(i % 200, i / 200);
        // Compares blue, green and red one by one and keeps the largest difference of the whole
        // picture; alpha is left out.
        for (int shift : {0, 8, 16})
            farthest = std::max(farthest, std::abs(int(a >> shift & 255) - int(b >> shift & 255)));
    }
    EXPECT_LT(farthest, 100);  // arcs are drawn within a quarter of a pixel, and the two are cut in other pieces
    // Two empty pictures would be alike as well, so one point is checked for its colour. It is 65
    // to the right of the centre, between the radii 40 and 90. The first part takes 5/11 of the
    // circle, about 164 degrees clockwise from the top, and so includes this point at 90 degrees.
    EXPECT_EQ(by_calls.picture.at(165, 100), 0xFF1F77B4);
}

TEST(ScriptDrawing, EndsWithItsTurn) {
    drawing_page page;
    // Leaves as much open as it can: two saves, a moved origin, a layer and a clip to an empty
    // path, under which nothing could be painted. It also keeps g beyond its turn.
    page.draw("kept = g; g.save(); g.save(); g.translate(50, 50); g.pushLayer(0, 0, 10, 10); g.clip(new Path2D)");
    // The script has restored nothing, so the end of the turn must have done it.
    EXPECT_EQ(page.picture->state_depth(), 0);
    EXPECT_TRUE(page.picture->transform().is_identity());
    // A kept context may still be called, and its calls can be chained, but they paint nothing.
    // The new g paints its small square, which shows that the old clip is gone.
    EXPECT_EQ(page.draw("kept.fillRect(0, 0, 100, 100).restore(); g.fillRect(0, 0, 10, 10)"), "undefined");
    EXPECT_EQ(page.picture.at(5, 5), tests::black);
    EXPECT_EQ(page.picture.at(50, 50), white);
    page.page.expect({{"typeof kept.fillStyle", "undefined"}, {"new Graphics().moveTo(1, 2)", "null"}});
}

TEST(ScriptDrawing, AnswersItsState) {
    // A context begins with the style of the root. Fonts are answered in points: 20px * 72 / 96 =
    // 15pt.
    drawing_page page("<html style='stroke: red; stroke-width: 2px; font: 20px monospace'>");
    const struct {
        // The array that a script returns becomes text with commas. Values that are not understood
        // leave the old ones in place: an alpha of 1.5 keeps 0.25, and the font '?' keeps the one
        // before.
        const char *script, *gives;
    } rows[] = {
        {"return [g.strokeStyle, g.lineWidth, g.fillStyle, g.lineCap, g.font, g.textAlign, g.textBaseline]",
         "#FF0000,2,#000000,butt,15pt monospace,left,baseline"},
        {"g.lineCap = 'ROUND'; g.strokeJoin = 'none'; g.strokeWidth = 3; return [g.strokeCap, g.lineJoin, g.lineWidth]",
         "round,miter,3"},
        {"g.textAlign = 'End'; g.textBaseline = 'alphabetic'; g.save(); g.textAlign = 'middle'; g.restore();"
         "return [g.textAlign, g.textBaseline]",
         "auto,baseline"},
        {"g.globalAlpha = 0.25; g.globalAlpha = 1.5; g.globalCompositeOperation = 'XOR';"
         "return [g.globalAlpha, g.globalCompositeOperation]",
         "0.25,xor"},
        {"g.strokeStyle = {width: 5, color: 'lime'}; g.fillStyle = 5; return [g.lineWidth, g.strokeStyle, g.fillStyle]",
         "5,#00FF00,"},
        {"g.font = 'italic bold 10px serif'; const first = g.font; g.font = '?'; const same = g.font == first;"
         "g.font = '12px serif'; return [first, same, g.font]",
         "700 italic 7.5pt serif,true,9pt serif"},
        {"return [g.setLineDash([]), g.createLinearGradient().type, g.beginPath() === g]", "true,2,true"},
    };
    for (const auto& row : rows) EXPECT_EQ(page.draw(row.script), row.gives) << row.script;
    const struct {
        const char *script, *error;
    } faults[] = {
        {"g.fillRect(0, 0, 10)", "Cannot coerce paremters to rect"},
        {"g.lineTo({})", "Cannot coerce the value to point"},
        {"g.setLineDash(5)", "Array expected"},
        {"g.pushLayer(0, 0, '10', 10)", "width shall be a number"},
        {"g.pushLayer('box')", "unknown box specifier"},
        {"g.pushLayer()", "unrecognized parameters"},
    };
    // A script that throws makes draw answer with what the page has reported, so the error is
    // searched for within that text.
    for (const auto& row : faults) EXPECT_NE(page.draw(row.script).find(row.error), std::string::npos) << row.script;
}

}  // namespace
