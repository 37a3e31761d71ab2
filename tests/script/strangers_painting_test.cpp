// How strangers' pages are painted: as far as they are quick, and when they have changed.
#include "foundation/scope.h"
#include "tests/dom/framed_pages.h"
#include "tests/graphics/canvas.h"
#include "tests/script/script_page.h"
#include "view/strangers_work.h"

namespace {

// Nobody could end these in the middle. The program draws whatever it wants.
TEST(Strangers, DrawNothingThatTakesEndlessly) {
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    p.eval(R"(theirs = document.$("iframe").frame.document.globalThis;
        draw = `tangle = new Path2D("M0 0" + "L40 40L0 40L40 0L0 0".repeat(2e3));
            new Graphics.Image(40, 40, g => { g.fillStyle = "red"; g.fill(tangle) }).colorAt(20, 5).A`)");
    const char* too_long = "RangeError: the text is too long";
    // The program gets 255 for the drawing that gives strangers 0, and its own text of a million
    // letters is kept whole, so the limits depend on who asks. In the last row the rectangle
    // starts at x 50, and a blur of 9px would leave some alpha at x 45; 0 means that none got
    // there.
    p.expect(
        {{"[eval(draw), theirs.eval(draw)].join()", "255,0"},
         {"theirs.eval('tangle.combine(`union`, tangle)')", "RangeError: the paths have too many lines that cross"},
         {"theirs.eval('new Graphics.Image(5000, 5000, `red`, () => 1).toBytes(`webp`)')",
          "RangeError: dimensions are too large"},
         {"theirs.eval('new Graphics.Text(`x`.repeat(1e6))')", too_long},
         {"theirs.eval('new Graphics.Image(9, 9, g => g.measureText(`x`.repeat(1e6)))')", too_long},
         {"new Graphics.Text('x'.repeat(1e6)).chars.length", "1000000"},
         {"theirs.eval('new Graphics.Image(400, 400, g => { g.pushLayer(0, 0, 400, 400, `blur(9px) `.repeat(300));"
          "g.fillRect(50, 50, 300, 300); g.popLayer() }).colorAt(45, 200).A')",
          "0"}});
}

// Nor do their pictures fill the memory.
TEST(Strangers, HaveNoRoomForEndlessPictures) {
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    // The limit starts from what is in use by now, so pictures left by other tests don't count. Of
    // the 41,943,040 bytes added, two pictures of 2000 by 2000 take 32,000,000 at four bytes a
    // pixel, and a third would need 48,000,000.
    const tool::auto_state most(html::most_memory_of_strangers, html::strangers_work::memory() + (40 << 20));
    p.eval("theirs = document.$('iframe').frame.document.globalThis");
    // The array holds on to its pictures, so the three have to fit at the same time. The program
    // runs the very same text and gets its 3, though it would be beyond the limit too.
    const char* text = "[1, 2, 3].map(() => new Graphics.Image(2000, 2000, () => 1)).length";
    p.expect(
        {{text, "3"}, {("theirs.eval(`" + std::string(text) + "`)").c_str(), "RangeError: dimensions are too large"}});
}

// Nor when it takes long to paint: the rest of the program is there.
TEST(Strangers, ArePaintedAsFarAsTheyAreQuick) {
    // The frame covers y 0 to 100 and the paragraph of the program y 100 to 150. The shadows
    // belong to boxes 50px wide and reach some 60px beyond them, so a look at x 200 sees the red
    // bars and no lime.
    tests::script_page p(R"(<style>* { margin: 0; border: none } iframe { display: block; width: 300px; height: 100px }
        p { height: 50px; background: #f00 }</style><iframe sandbox=allow-scripts srcdoc="<style>body { margin: 0 }
        div { height: 5px; background: #f00 } i { display: block; width: 50px; height: 0;
        box-shadow: 0 0 30px 30px lime }</style>"></iframe><p></p>)");
    p.settle(10);
    // The first bar takes y 0 to 5, the 3000 shadows have no height, and the other 19 bars fill y
    // 5 to 100. The last bar can therefore be painted only by going on past the shadows.
    p.eval(
        "document.$('iframe').frame.document.body.innerHTML = '<div></div>' + '<i></i>'.repeat(3000) + "
        "'<div></div>'.repeat(19)");
    p.view->update();
    // A fresh canvas for each look keeps pixels of an earlier painting from passing for new ones.
    const auto is_painted = [&](int y) {
        const tests::canvas picture({300, 200});
        p.view->render(*picture.graphics, {});
        return picture.at(200, y) == tests::red;
    };
    EXPECT_TRUE(is_painted(97));
    // These limits are set after the check above, which needs the usual ones. Now the first bar at
    // y 2 is still painted and the last one at y 97 is not, while the paragraph at y 120 is there
    // although it follows the frame.
    const tool::auto_state none(html::longest_work_of_strangers, -1), at_once(html::least_work_of_strangers, 1);
    EXPECT_TRUE(is_painted(2));
    EXPECT_FALSE(is_painted(97));
    EXPECT_TRUE(is_painted(120));
}

// Nobody but they write sizes without end, and boxes of no size.
TEST(Strangers, ArePaintedWhateverTheySay) {
    // Each of the 60 nested elements resets the counter again, so `counters` joins one more number
    // at every level. The innermost joins 60 numbers with 59 separators of 1000 letters, and all
    // levels together come to about 1.77 million letters.
    std::string counted =
        "<style>b::before { content: counters(a, '" + std::string(1000, 'x') + "'); counter-increment: a }</style>";
    for (int i = 0; i < 60; ++i) counted += "<b style='counter-reset: a'>";
    for (const std::string& markup :
         {std::string("<iframe srcdoc=x style='border: 2px solid; border-radius: 1px; height: 15px'></iframe>"),
          std::string("<div style='mask: linear-gradient(red, transparent)'><p style='border: 1e9px solid'>x</div>"),
          std::string("<div style='height: 1e9px; background: linear-gradient(red, blue) repeat 100px 1e5px'>"),
          counted}) {
        // The red strip is the program's and fixed over the top of the view, so (200, 5) is red if
        // painting got through the frame's content and went on.
        tests::script_page p(
            "<style>* { margin: 0 }</style><iframe sandbox></iframe><p style='position: fixed; inset: 0; height: 9px; "
            "background: #f00'>");
        p.settle(10);
        p.eval(("document.$('iframe').frame.loadHtml(`" + markup + "`)").c_str());
        // The second round paints a page that has been painted before, where things kept from the
        // first time may be used again.
        for (int i = 0; i < 2; ++i) {
            p.settle(10);
            const tests::canvas picture({300, 200});
            p.view->render(*picture.graphics, {});
            EXPECT_EQ(picture.at(200, 5), tests::red) << markup.substr(0, 99);
        }
    }
}

// When their scripts are called to paint tells nothing of the program, as where a letter was typed above them.
TEST(Strangers, PaintWhenTheirPageHasChanged) {
    // Thirty strips of 10px fill the 300px of the frame, and the field lies over about the sixth
    // to the ninth. If typing called just the strips beneath it, the page could tell where
    // something happens, so the rows below expect either no call or one from every strip.
    tests::script_page p(
        R"(<body style="margin: 0"><input style="position: absolute; z-index: 1; width: 40px; left: 50px">
        <iframe sandbox=allow-scripts style="display: block; border: none; width: 300px; height: 100px" srcdoc="<style>
        body { margin: 0 } i { position: absolute; top: 0; width: 10px; height: 100px } u { display: block; overflow: hidden;
        width: 0 }</style><u><b>x</b></u><iframe style='position: absolute; width: 50px; height: 50px' sandbox srcdoc='<p>x'>
        </iframe><script>const called = []; let color = 'lime';
        for (let i = 0; i < 30; ++i) {
            const strip = document.body.appendChild(document.createElement('i'));
            strip.style.left = i * 10 + 'px';
            strip.paintForeground = g => { called.push(i); g.fillStyle = color; g.fillRect(0, 0, 10, 100) };
        }
        const strips = document.$$('i'), take = () => called.splice(0).sort((a, b) => a - b).join();</script>"></iframe>)");
    p.settle(10);
    p.eval("var field = document.$('input'), theirs = t => document.$('iframe').frame.document.globalThis.eval(t)");
    // One canvas serves all rows, as a window keeps its pixels. What isn't painted again stays
    // from before, and the last two checks rely on that.
    const tests::canvas picture({300, 200});
    // As a window does it, which shows what has changed.
    const auto paint = [&] {
        p.settle(10);
        // Painting and settling may leave a new dirty area, so this looks up to three times.
        // `take()` then empties the list, and each row sees its own calls alone.
        for (int i = 0; i < 3; ++i, p.settle(10)) {
            const gool::rect area = p.view->dirty_area();
            if (!area.is_empty()) p.view->render(*picture.graphics, area);
        }
        return p.eval("theirs('take()')");
    };
    paint();
    std::string all = "0";
    for (int i = 1; i < 30; ++i) all += "," + std::to_string(i);
    // The rows build on each other: the strips stay red from the third row on, the ninth keeps its
    // background painter, and the frame stays 20px lower. The added 30 comes last because `take`
    // sorts by number.
    const struct {
        const char* change;
        std::string calls;
    } rows[] = {
        {"field.value = 'm'", ""},
        {"field.value = 'mm'", ""},
        {"theirs('color = `red`; strips[9].requestPaint()')", all},
        {"field.value = 'mmm'", ""},
        // Unseen changes are followed by as many calls.
        {"theirs('document.$(`b`).requestPaint()')", all},
        {"theirs('strips[9].paintBackground = () => { called.push(30) }')", all + ",30"},
        {"field.value = 'm'", ""},
        {"document.$('iframe').style.marginTop = '20px'", ""},
        {"document.$('iframe').frame.document.$('iframe').frame.document.$('p').textContent = 'typed'", ""},
    };
    for (const auto& row : rows) {
        p.eval(row.change);
        EXPECT_EQ(paint(), row.calls) << row.change;
    }
    // Here the view is told to paint a strip again though the page has changed nothing, so no
    // script of theirs may be called.
    p.view->repaint_element(*tests::find_in_frames(*p.view->root(), u"i"));
    EXPECT_EQ(paint(), "") << "the pixels of a photo are back";
    // The frame now covers y 20 to 120. At y 10 the page behind it shows, and y 110 was y 90 of
    // the red strip at x 90 to 100, which has moved without a call.
    EXPECT_EQ(picture.at(95, 10), tests::white);
    EXPECT_EQ(picture.at(95, 110), tests::red) << "what was painted moves along";
}

// A single shape may take minutes, and nobody is asked meanwhile.
TEST(Strangers, FillNoTangles) {
    // Even steps add two lines and odd ones a single line back, so 1001 steps make 1502 lines and
    // 5001 make 7502. The triangles run the same way round and don't cancel out. The markup has no
    // double quotes, as it has to fit into `srcdoc`.
    const auto page = [](int lines) {
        std::string shape = "M0 0";
        for (int i = 0; i < lines; ++i) shape += i % 2 ? "L0 0" : "L90 90V0";
        return "<body style='margin:0'><svg width=90 height=90><path fill=red d='" + shape + "'/></svg>";
    };
    // Framed or not, the drawing starts at the corner of the view, so (60, 20) lies in the
    // triangle above the diagonal either way. The same 5001 steps are filled for the program and
    // not for strangers.
    const auto is_filled = [&](int lines, bool is_strange) {
        tests::script_page p(
            is_strange
                ? "<body style='margin:0'><iframe sandbox=allow-scripts style='display:block;border:none' srcdoc=\"" +
                      page(lines) + "\"></iframe>"
                : page(lines));
        p.settle(10);
        const tests::canvas picture({100, 100});
        p.view->render(*picture.graphics, {});
        return picture.at(60, 20) == tests::red;
    };
    EXPECT_TRUE(is_filled(1001, true));
    EXPECT_FALSE(is_filled(5001, true));
    EXPECT_TRUE(is_filled(5001, false));
}

TEST(Strangers, PaintNoEndlessWords) {
    const auto is_seen = [&](const char* letter, int length) {
        tests::script_page p(
            "<iframe sandbox=allow-scripts srcdoc='<p style=\"font: 60px monospace; color: #f00\">'></iframe>");
        p.settle(10);
        const std::string word = std::string("'") + letter + "'.repeat(" + std::to_string(length) + ")";
        p.eval(("document.$('iframe').frame.document.$('p').textContent = " + word).c_str());
        p.settle(10);
        const tests::canvas picture({300, 200});
        p.view->render(*picture.graphics, {});
        bool found = false;
        // The whole row is searched because the place of the strokes depends on the font at hand.
        for (int x = 0; x < 300; ++x) found |= picture.at(x, 100) == tests::red;
        return found;
    };
    // The second letter is Hebrew, so its word runs from right to left. The limit has to hold for
    // both directions, while 1000 letters still show.
    for (const char* letter : {"M", "\u05D1"}) {
        EXPECT_TRUE(is_seen(letter, 1000));
        EXPECT_FALSE(is_seen(letter, 1'000'001));
    }
}

}  // namespace
