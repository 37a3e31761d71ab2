// Scripts paint elements, canvases and pictures.
#include "tests/graphics/canvas.h"
#include "tests/script/script_page.h"

namespace {

using tests::script_page;

using tests::white, tests::red, tests::green, tests::blue;

// What the view shows.
class shown {
public:
    // The picture takes the client size before the update, then the update lets scripts and layout
    // catch up before rendering. Each instance is one frame, so a test that needs several pixels
    // of the same frame keeps one instance, while shown(page).at(x, y) renders anew with every
    // use.
    explicit shown(script_page& page) : picture_(new gool::bitmap(page.view->client_size(), true)) {
        page.view->update();
        page.view->render_to_image(*picture_);
    }
    // Coordinates count pixels of the rendered picture, so tests that run at 192 ppi multiply
    // theirs by ppi / 96.
    uint32_t at(int x, int y) const { return picture_->row(y)[x]; }

private:
    tool::handle<gool::bitmap> picture_;
};

// Five boxes of 50 by 20 stand below each other, so a starts at row 0, b at 20, c at 40, d at 60
// and e at 80. Each gets a different painter, and the lime background shows where the default
// painting still happened.
TEST(ScriptPainting, PaintsTheLayersOfElements) {
    script_page page(
        "<style>html { background: white } body { margin: 0 } div { width: 50px; height: 20px; background: lime; "
        "stroke: red; stroke-width: 2px; color: black }</style>"
        "<body><div id=a></div><div id=b></div><div id=c></div><div id=d></div><div id=e></div>");
    page.eval(
        "var $ = s => document.$(s), kept;"
        // The style's line, from the corner of the element.
        "$('#a').paintContent = g => { g.moveTo(0, 10); g.lineTo(50, 10); g.stroke(); kept = g };"
        // true: there is no other background.
        "$('#b').paintBackground = g => { g.fillStyle = 'blue'; g.fillRect(0, 0, 10, 10); g.pushLayer(0, 0, 5, 5); "
        "g.save(); return true };"
        "$('#c').paintBackground = g => { g.fillStyle = 'blue'; g.fillRect(0, 0, 50, 20); throw 'oops' };"
        // Whoever is being painted isn't painted within that.
        "$('#d').paintForeground = function(g) { g.draw(this); g.draw($('#b'), {x: 20, y: 0}); };"
        "$('#e').paintContent = 5");
    const shown s(page);
    // A stroke 2 wide that is centred on y = 10 covers rows 9 and 10, and nothing of rows 8 and
    // 11. That holds only if the width and colour of the style reach the painter, which sets
    // neither.
    EXPECT_EQ(s.at(25, 8), green);
    EXPECT_EQ(s.at(25, 9), red);
    EXPECT_EQ(s.at(25, 10), red);
    EXPECT_EQ(s.at(25, 11), green);
    // The blue square covers rows 20 to 29 of the page. At x = 30 the page shows through, since
    // returning true suppresses the lime. The layer and the save that this painter leaves open
    // must not clip or shift the elements after it.
    EXPECT_EQ(s.at(5, 25), blue);
    EXPECT_EQ(s.at(30, 25), white);
    // The painter had covered the whole box in blue before it threw. A throw doesn't count as
    // returning true, so the lime background is still painted over it.
    EXPECT_EQ(s.at(25, 50), green);
    // Drawing itself within its own painter must end rather than recurse. The box of d keeps its
    // lime, and the blue square of b appears 20 to the right, over x = 20 to 29 and y = 60 to 69.
    EXPECT_EQ(s.at(5, 65), green);
    EXPECT_EQ(s.at(25, 65), blue);
    // A painter that isn't a function is passed over, and the element looks as if it had none.
    EXPECT_EQ(s.at(25, 90), green);
    EXPECT_EQ(page.take_messages().substr(0, 4), "oops");
    // The graphics object outlives the painting it was made for: calls on it still return it for
    // chaining, and it still knows its element. Its line width then reads 0, no longer the 2 of
    // the style.
    EXPECT_EQ(page.eval("kept.fillRect(0, 0, 9, 9).canvas.id + kept.lineWidth"), "a0");
}

// A hand that is longer than its clock: with each step, the whole of it is painted anew.
TEST(ScriptPainting, PaintsBeyondTheBoxOfAnElement) {
    // The margin puts the box at 40 to 60 both ways. With x = 50 the painter fills 90 to 100,
    // wholly to the right of it.
    script_page page(
        "<style>html { background: white } body { margin: 0 } div { margin: 40px; size: 20px }</style><div>");
    page.eval(
        "var d = document.$('div'), x = 50; d.paintForeground = g => { g.fillStyle = 'red'; g.fillRect(x, 0, 10, 10) "
        "}");
    EXPECT_EQ(shown(page).at(95, 45), red);
    page.view->update();
    // The pixel doesn't matter here. The frame is rendered for its side effect, after which
    // nothing may be left to paint.
    shown(page).at(0, 0);
    EXPECT_TRUE(page.view->dirty_area().is_empty());
    // Now the rectangle covers 10 to 20, to the left of the box.
    page.eval("x = -30; d.requestPaint()");
    page.view->update();
    // The area to paint must reach the old place, which ended at 100, or the former rectangle
    // would stay on the screen.
    EXPECT_GE(page.view->dirty_area().right, 100);
    EXPECT_EQ(shown(page).at(15, 45), red);
    page.view->update();
    EXPECT_LE(page.view->dirty_area().left, 10) << "where it is now, only a part may have been painted";
}

// The painter of the first paragraph adds siblings to the svg while the svg is being painted, so
// the list of children grows under whoever walks it. It starts with the three paragraphs that were
// moved in and stops at 50, which keeps later frames from adding more.
TEST(ScriptPainting, MayChangeThePictureAroundIt) {
    script_page page("<body><p>a</p><p>b</p><p>c</p><svg width=50 height=50></svg>");
    page.eval(
        "var a = document.$('p'), svg = document.$('svg'); document.$$('p').forEach(p => svg.append(p));"
        "a.paintBackground = () => { while (svg.childElementCount < 50) svg.append(document.createElement('p')) }");
    // Rendering is what runs the painter. The colour of the pixel is of no interest.
    shown(page).at(0, 0);
    page.expect({{"svg.childElementCount", "50"}});
}

// Outside of pages and hidden in them, as games keep theirs.
TEST(ScriptPainting, DrawsPicturesThatNobodySees) {
    constexpr char red_dot[] = "data:image/gif;base64,R0lGODlhAQABAPAAAP8AAAAAACwAAAAAAQABAAACAkQBADs=";
    script_page page(std::string("<body><img hidden src='") + red_dot + "'><canvas width=40 height=20></canvas>");
    // Three pictures load: one hidden in the page, one held only by its own listener within a
    // function that has returned, and one whose source can't be found. Each listener notes its
    // call, and the first two also draw the dot, enlarged to 5 by 5, at x = 0 and x = 10.
    page.eval(
        (std::string("var heard = [], g = document.$('canvas').getContext('2d'), hidden = document.$('img');"
                     "hidden.addEventListener('load', () => { heard.push('hidden'); g.drawImage(hidden, 0, 0, 5, 5) });"
                     "(() => { const i = document.createElement('img'); i.src = '") +
         red_dot +
         "'; i.addEventListener('load', () => { heard.push(i.width); g.drawImage(i, 10, 0, 5, 5);"
         "  document.body.append(i) }) })();"
         "const none = document.createElement('img'); none.addEventListener('error', () => heard.push('none'));"
         "none.src = 'nowhere.png'")
            .c_str());
    page.settle();
    // The loads may end in any order, so the notes are sorted before they are compared. The
    // samples at x = 2 and x = 12 lie within the two enlarged dots.
    page.expect({{"heard.sort().join()", "1,hidden,none"},
                 {"[2, 12].map(x => createImageBitmap(g.canvas).colorAt(x, 2).R).join()", "255,255"}});
}

// Sizes and drawing use CSS pixels, but a picture's width and colorAt count device pixels. The
// helper at() therefore multiplies by devicePixelRatio, so that the same expectations hold for
// both resolutions. The resolution is set first, as the picture is made for the one in force.
TEST(ScriptPainting, FillsPictures) {
    for (int ppi : {96, 192}) {
        script_page page;
        page.view->on_resolution_changed({ppi, ppi});
        page.eval(
            "var {Image} = Graphics, at = (i, x, y) => { var c = i.colorAt(x * devicePixelRatio, y * "
            "devicePixelRatio); return [c.R, c.G, c.B, c.A].join() };"
            "var i = new Image(20, 10, 'rgba(255, 0, 0, 0.5)', g => g.fillRect(10, 0, 10, 10))");
        // The entries build on each other, as they share i. An update without a colour paints over
        // what is there, so (5, 5) keeps its half red; one with a colour starts anew. When
        // drawImage gets eight numbers, the first four are the source and the rest the target: 2,
        // 2, 6, 6 fills 2 up to 8, so 7 is red and 8 is empty. The picture given to pushLayer acts
        // as a mask: its red never shows, only the black that is drawn where it has pixels.
        page.expect({
            {"[i.width / devicePixelRatio, at(i, 5, 5), at(i, 15, 5)].join('|')", "20|255,0,0,127|0,0,0,255"},
            {"i.update(g => { g.fillStyle = 'blue'; g.fillRect(0, 0, 5, 5) }); [at(i, 2, 2), at(i, 5, 5)].join('|')",
             "0,0,255,255|255,0,0,127"},
            {"i.update(() => 1, 'lime'); at(i, 2, 2)", "0,255,0,255"},
            {"i.update(5)", "TypeError: painter is not a function"},
            {"i.update(g => { throw 'oops' })", "oops"},
            {"i = new Image('10dip', '10dip', g => g.draw(new Graphics.Text('\\u2588'), {alignment: 5, x: 5, y: 5, "
             "fill: "
             "'red'})); at(i, 5, 5)",
             "255,0,0,255"},
            {"i = new Image(10, 10, g => g.drawImage(new Image(4, 4, 'red', () => 1), 0, 0, 4, 4, 2, 2, 6, 6));"
             "[at(i, 1, 1), at(i, 2, 2), at(i, 7, 7), at(i, 8, 8)].join('|')",
             "0,0,0,0|255,0,0,255|255,0,0,255|0,0,0,0"},
            {"i = new Image(10, 10, g => { g.pushLayer(new Image('5ppx', '10ppx', 'red', () => 1), true);"
             "g.fillRect(0, 0, 10, 10); g.popLayer() }); [at(i, 2, 2), at(i, 7, 2)].join('|')",
             "0,0,0,255|0,0,0,0"},
            {"var w; new Image(10, 10, g => { g.font = '20px monospace'; w = g.measureText('abcd') });"
             "[w.width.toFixed(2), w.actualBoundingBoxLeft, w.alphabeticBaseline, w].join()",
             "48.01,0,0,[object Graphics.TextMetrics]"},
        });
    }
}

TEST(ScriptPainting, ShowsChartsOfTheWeb) {
    for (int ppi : {96, 192}) {
        // The page gets a file address among the modules, so that the relative path of the script
        // resolves.
        script_page page(
            "<style>html { background: white } body { margin: 0 }</style><script "
            "src='modules/chart.js/dist/chart.umd.js'></script><body><canvas id=c width=200 height=100></canvas>",
            "file://" WEB_MODULES "/page.html");
        page.view->on_resolution_changed({ppi, ppi});
        page.eval(
            "new Chart(document.getElementById('c'), {type: 'bar', data: {labels: ['a', 'b'], datasets: [{data: [1, "
            "4], "
            "backgroundColor: ['red', 'blue']}]}, options: {responsive: false, animation: {duration: 50}, plugins: "
            "{legend: {display: false}}, scales: {y: {ticks: {callback: String}}}}})");
        // The wait outlasts the animation of 50 ms, so the bars have their final height.
        page.settle(300);
        const shown s(page);
        const int x = ppi / 96;
        // The values are 1 and 4, so the red bar ends well below the middle: row 65 is within it
        // and row 50 above it. The blue one still covers row 12.
        EXPECT_EQ(s.at(60 * x, 65 * x), red);  // a quarter of the other bar
        EXPECT_EQ(s.at(60 * x, 50 * x), white);
        EXPECT_EQ(s.at(140 * x, 60 * x), blue);
        EXPECT_EQ(s.at(140 * x, 12 * x), blue);
        EXPECT_EQ(page.take_messages(), "");
    }
}

// A canvas keeps its pixels between frames, unlike a painted element, whose painter runs again.
// The blue is filled once, ahead of the loop, and must survive three rounds of clearing, drawing
// and rendering.
TEST(ScriptPainting, KeepsWhatIsOnACanvas) {
    for (int ppi : {96, 192}) {
        script_page page(
            "<style>html { background: white } body { margin: 0 }</style><body><canvas width=40px height=20>");
        page.view->on_resolution_changed({ppi, ppi});
        const int x = ppi / 96;
        page.eval(
            "var c = document.$('canvas'), g = c.getContext('2d'), loose = document.createElement('canvas');"
            "g.fillStyle = 'blue'; g.fillRect(0, 0, 40, 20)");
        for (int i = 0; i < 3; ++i) {
            EXPECT_EQ(
                page.eval("g.clearRect(0, 0, 10, 10); g.fillStyle = 'red'; g.fillRect(5, 0, 5, 10); g.canvas === c"),
                "true");
            const shown s(page);
            // Clearing makes the pixels transparent, so the white page shows at 2. The red covers
            // 5 to 10, and the blue goes on to the last pixel at 39.
            EXPECT_EQ(s.at(2 * x, 2 * x), white);
            EXPECT_EQ(s.at(7 * x, 2 * x), red);
            EXPECT_EQ(s.at(12 * x, 2 * x), blue);
            EXPECT_EQ(s.at(39 * x, 19 * x), blue);
            EXPECT_EQ(s.at(40 * x, 19 * x), white);
        }
        // The canvas has 40 by 20 pixels of its own at either resolution, so these coordinates
        // aren't scaled. Drawn on itself, it must be read as it was before the call: the red of 5
        // to 10 lands on 10 to 15, where 12 is sampled. Drawing the body, which contains the
        // canvas, must not recurse.
        page.expect({
            {"[c.getContext('2D'), c.getContext('webgl'), c.width, c.height, c.offsetWidth].join()", ",,40,20,40"},
            {"var i = createImageBitmap(c), p = i.colorAt(7, 2); [i.width, p.R, p.B, i.colorAt(0, 0).A].join()",
             "40,255,0,0"},
            // One that stands in no page, as a sheet of parts.
            {"loose.width = 10; loose.height = 10; var l = loose.getContext('2d'); l.font == g.font", "true"},
            {"l.fillStyle = 'lime'; l.fillRect(0, 0, 10, 10); g.drawImage(loose, 5, 5, 5, 5, 20, 0, 20, 20);"
             "p = createImageBitmap(c).colorAt(30, 10); [p.R, p.G].join()",
             "0,255"},
            {"[createImageBitmap(loose).width, createImageBitmap(loose).colorAt(1, 1).G].join()", "10,255"},
            // On itself: shifted by five, and not at all within what it stands in.
            {"g.drawImage(c, 5, 0); g.draw(document.body, {x: 100, y: 0}); p = createImageBitmap(c); [p.colorAt(12, "
             "2).R, "
             "p.colorAt(34, 10).G].join()",
             "255,255"},
            {"document.body.append(loose); c.canvasUpdate(g => g.fillRect(0, 0, 1, 1))", "true"},
        });
        const shown s(page);
        EXPECT_EQ(s.at(30 * x, 10 * x), green);
        // The loose canvas now stands right of the first, over x = 40 to 49, and shows what was
        // drawn before it had a place.
        EXPECT_EQ(s.at(45 * x, 15 * x), green);
        // Setting the width resets the canvas even when the number is the same, and until
        // something is drawn there is no picture to take. The context keeps working once its
        // element is removed and the script has let go of it.
        page.expect({{"c.width = 40; createImageBitmap(c).width",
                      "TypeError: createImageBitmap: cannot get an image from source"},
                     {"c.remove(); c = null; g.fillRect(0, 0, 5, 5).lineWidth", "1"}});
        // With the first canvas gone, the loose one moves to the left edge.
        EXPECT_EQ(shown(page).at(2 * x, 8 * x), green);
    }
}

// Path, colours and font outlast its frames, and it may stand elsewhere meanwhile.
TEST(ScriptPainting, GoesOnWhereACanvasWasLeft) {
    script_page page("<style>body { margin: 0 }</style><body><canvas width=40 height=20></canvas><div>");
    page.eval(
        "var c = document.$('canvas'), g = c.getContext('2d'); g.fillStyle = 'red'; g.font = '20px monospace';"
        "g.scale(2, 2); g.moveTo(0, 0); g.lineTo(10, 0); g.lineTo(10, 5); var letters = g.measureText('a  b ').width");
    // Nobody reads this frame. It is rendered to put a frame between the points of one path.
    const shown before(page);
    page.eval("g.lineTo(0, 5); g.fill(); document.$('div').append(c)");
    const shown after(page);
    // The finished path is a box of 10 by 5, doubled by the scale to 20 by 10. If the frame or the
    // move had dropped the path or the scale, (18, 8) would be unpainted.
    EXPECT_EQ(after.at(18, 8), red);
    // Drawing goes on while the canvas stands nowhere. 20px reads back as 15pt, and at about 12
    // for each character the five take some 60, so more than 50 proves that the spaces count.
    page.expect(
        {{"c.remove(); g.fillRect(10, 0, 1, 1); document.body.prepend(c);"
          "[g.font == '15pt monospace', g.measureText('a  b ').width == letters, letters > 50].join()",
          "true,true,true"}});
    const shown back(page);
    // The unit square at 10 covers 20 and 21 after scaling.
    EXPECT_EQ(back.at(21, 1), red);
    page.expect({{"c.width = c.width; [g.fillStyle, g.measureText('').width].join()", "#000000,0"}});
    // The reset also cleared the pixels. The corner at (39, 19) was never drawn on, so it tells
    // how an empty canvas looks on this page.
    EXPECT_EQ(shown(page).at(18, 8), back.at(39, 19));
}

}  // namespace
