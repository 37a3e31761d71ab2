// Scripts make, load, mix and save pictures.
#include "tests/script/script_page.h"

#include "graphics/bitmap.h"
#include "graphics/cursor.h"

namespace {

using tests::script_page;

TEST(ScriptImages, AreMadeReadAndSaved) {
    script_page page;
    // The data given to createImageBitmap is in the order R, G, B, A, with colours not multiplied
    // by alpha. toBytes('bgra') answers the other way round and multiplied: the blue pixel 0, 0,
    // 255, 128 reads 128, 0, 0, 128. colorAt answers the colour as it was given, and nothing
    // outside of the picture, which is why at() tests c first.
    page.eval(
        "var {Image} = Graphics, bytes = (i, as = 'bgra') => [...new Uint8Array(i.toBytes(as))].join();"
        "var two = createImageBitmap({width: 2, height: 1, data: new Uint8Array([255, 0, 0, 255, 0, 0, 255, 128])});"
        "var at = (i, x, y) => { var c = i.colorAt(x, y); return c && [c.R, c.G, c.B, c.A].join() }");
    // The two ways to take a part differ at the edges. createImageBitmap(two, 1, 0, 5, 5) cuts the
    // part down to the one pixel that exists. crop(5, 0, 1, 1) is moved back to the last column
    // and gives the blue one.
    page.expect({
        {"bytes(two)", "0,0,255,255,128,0,0,128"},
        {"[at(two, 0, 0), at(two, 1, 0), at(two, 2, 0), at(two, 0, -1)].join('|')", "255,0,0,255|0,0,255,128||"},
        {"[two.width, two.height, two.size.width, two.packaging, two.src, two].join()",
         "2,1,2,image/unknown,,[object Image]"},
        {"bytes(createImageBitmap(two, 1, 0, 5, 5))", "128,0,0,128"},
        {"var png = Image.fromBytes(two.toBytes()); [png.packaging, bytes(png) == bytes(two)].join()",
         "image/png,true"},
        {"bytes(two, 'webp').startsWith('82,73,70,70')", "true"},
        {"Image.fromBytes(new ArrayBuffer(3))", "null"},
        {"two.toBytes('gif')", "TypeError: unknown packaging"},
        {"createImageBitmap(5)", "TypeError: createImageBitmap: cannot get an image from source"},
        {"createImageBitmap({width: 30000, height: 1})", "RangeError: dimensions are too large"},
        // A part that reaches out of the picture is moved into it.
        {"[at(two.crop(1, 0, 5, 5), 0, 0), at(two.crop(5, 0, 1, 1), 0, 0), at(two.crop(-9, 0, 1, 1), 0, 0)].join('|')",
         "255,0,0,255|0,0,255,128|255,0,0,255"},
        {"Image.prototype.crop.call(page)", "ReferenceError: 'page' is not defined"},
        {"Image.prototype.crop.call(document)", "TypeError: not a bitmap"},
        {"new Image(100, 100)", "TypeError: no element and no painter callback provided"},
        {"new Image(100, () => 1)", "RangeError: dimensions are less or equal to zero"},
        {"new Image(100000, 1, () => 1)", "RangeError: dimensions are too large"},
    });
}

TEST(ScriptImages, AreMixed) {
    script_page page;
    // In mixed, the first colour is the picture that is changed and the second is what is laid on
    // it. area finds the painted rectangle by its first and last pixel: columns are walked from
    // left to right and rows from top to bottom, so these are its opposite corners, both included.
    page.eval(
        "var square = (size, ...rgba) => createImageBitmap({width: size, height: size, "
        "data: new Uint8Array(size * size * 4).map((_, i) => rgba[i % 4])});"
        "var red = square(10, 255, 0, 0, 255), gray = square(1, 100, 100, 100, 255);"
        "var at = (i, x, y) => { var c = i.colorAt(x, y); return [c.R, c.G, c.B, c.A].join() };"
        "var mixed = (to, from, how) => at(square(1, ...to).compose(square(1, ...from), how), 0, 0);"
        // Which columns and rows of an empty picture have become red.
        "var area = (...a) => { var e = square(20, 0, 0, 0, 0); e.compose(red, 'copy', ...a); var x = [], y = [];"
        "for (var i = 0; i < 20; i++) for (var j = 0; j < 20; j++) if (e.colorAt(i, j).A) x.push(i), y.push(j);"
        "return [x[0], y[0], x.at(-1), y.at(-1)].join() }");
    // A red square of 10 at (-5, -3) loses 5 columns and 3 rows, so columns 0 to 4 and rows 0 to 6
    // remain. With a part of 5 by 5 taken from (8, 8), the square has just 2 more columns and rows
    // to give, which land on 1 and 2. A single coordinate counts as none.
    page.expect({
        {"area(5, 5)", "5,5,14,14"},
        {"area(5)", "0,0,9,9"},
        {"area(-5, -3)", "0,0,4,6"},
        {"area(15, 15)", "15,15,19,19"},
        {"area(1, 1, 8, 8, 5, 5)", "1,1,2,2"},
        {"area(1e9, 1e9)", ",,,"},
        {"red.compose(5, 'copy')", "TypeError: not an image"},
        {"red.compose(red, 'Copy')", "TypeError: unknown operation"},
    });
    // The results are exact, rounding included. For src-over, red at 128 of 255 gives 128 and
    // leaves 127 of the blue. multiply gives 200 * 128 / 255 = 100, and screen 200 + 128 - 100 =
    // 228.
    const struct {
        const char *to, *from, *how, *gives;
    } rows[] = {
        {"0, 0, 255, 255", "255, 0, 0, 128", "src-over", "128,0,127,255"},
        {"0, 0, 255, 255", "255, 0, 0, 0", "src-over", "0,0,255,255"},
        {"0, 0, 255, 128", "255, 0, 0, 255", "dst-over", "127,0,128,255"},
        {"0, 0, 0, 0", "255, 0, 0, 255", "src-in", "0,0,0,0"},
        {"0, 0, 255, 255", "255, 0, 0, 255", "dst-out", "0,0,0,0"},
        {"0, 0, 255, 255", "255, 0, 0, 255", "xor", "0,0,0,0"},
        {"200, 100, 50, 255", "200, 100, 50, 255", "difference", "0,0,0,255"},
        {"200, 100, 50, 255", "128, 128, 128, 255", "multiply", "100,50,25,255"},
        {"200, 100, 50, 255", "128, 128, 128, 255", "screen", "228,178,153,255"},
        {"200, 100, 50, 255", "0, 0, 0, 255", "color-burn", "0,0,0,255"},
        {"200, 100, 50, 255", "255, 255, 255, 255", "color-dodge", "255,255,255,255"},
        {"200, 100, 50, 255", "128, 128, 128, 255", "soft-light", "200,100,50,255"},
        // Greys have neither hue nor saturation.
        {"100, 100, 100, 255", "100, 100, 100, 255", "hue", "99,99,99,255"},
        {"0, 0, 0, 255", "255, 0, 0, 255", "saturation", "0,0,0,255"},
        {"255, 255, 255, 255", "255, 0, 0, 255", "color", "255,255,255,255"},
        {"255, 0, 0, 255", "0, 0, 0, 255", "luminosity", "0,0,0,255"},
    };
    for (const auto& row : rows) {
        // The columns hold the inside of an array, so brackets are put around them here.
        const std::string text = std::string("mixed([") + row.to + "], [" + row.from + "], '" + row.how + "')";
        EXPECT_EQ(page.eval(text.c_str()), row.gives) << row.how;
    }
}

TEST(ScriptImages, AreLoaded) {
    script_page page("<body><img src='fenlow:busy.png'>");
    // load is taken off Image and called without it. The three answers may come in any order, so
    // they are gathered in said and sorted before they are compared.
    page.eval(
        "var said = []; var {load} = Graphics.Image;"
        "load('fenlow:busy.png').then(i => said.push(i.src, i.width > 0));"
        "load('fenlow:none.png').catch(e => said.push(e));"
        "load('order.html').catch(e => said.push(e))");
    page.settle();
    // A promise that fails gives the bare reason, while the call with true, which returns the
    // picture at once, throws it as a TypeError. order.html is found but is no picture, so its
    // reason is another one.
    page.expect({
        {"said.sort().join()", "fenlow:busy.png,load failure 404,true,unknown image format"},
        {"load('fenlow:busy.png', true).packaging", "image/png"},
        {"load('fenlow:none.png', true)", "TypeError: load failure 404"},
        {"load(5)", "TypeError: url or request expected"},
        {"createImageBitmap(document.$('img')).width == load('fenlow:busy.png', true).width", "true"},
    });
}

TEST(ScriptImages, ShowElements) {
    // The table lies at 300px, below the 200 rows that are compared, so that hiding a part of it
    // later does not change the two pictures of the page.
    script_page page(
        "<style>html { overflow: hidden } body { margin: 0 } div { width: 40px; height: 20px; border: 2px solid blue; "
        "background: lime; margin: "
        "5px } i { position: absolute }</style><body><div id=a></div><div id=b><i>x</i></div>"
        "<table style='position: absolute; top: 300px'><tbody><tr><td>x</table>");
    page.eval(
        "var a = document.$('#a'), {Image} = Graphics, b = document.$('#b');"
        "var at = (i, x, y) => { var c = i.colorAt(x, y); return [c.R, c.G, c.B, c.A].join() };"
        "var size = i => i.width + 'x' + i.height");
    const tool::handle<gool::bitmap> before = new gool::bitmap({300, 200}, true),
                                     after = new gool::bitmap({300, 200}, true);
    // To make a picture of an element at another size, it has to be laid out for that size. The
    // page is painted before and after, to show that nothing of this is left behind.
    page.view->render_to_image(*before);
    // The element is 40 + 2 * 2 wide and 20 + 2 * 2 high, so its picture is 44x24 and the blue
    // border takes the first two pixels and the last two. At 200x100 the border is still 2 wide,
    // as (197, 97) is lime and (198, 98) blue: the element was laid out anew, not stretched.
    // Fitting 44x24 into 22x100 halves both sides.
    page.expect({
        {"var i = new Image(a); [size(i), at(i, 0, 0), at(i, 2, 2), at(i, 41, 21), at(i, 43, 23)].join('|')",
         "44x24|0,0,255,255|0,255,0,255|0,255,0,255|0,0,255,255"},
        // At another size it is laid out for that, and for a box to fit into it is reduced.
        {"i = new Image(a, 200, 100); [size(i), at(i, 1, 1), at(i, 2, 2), at(i, 197, 97), at(i, 198, 98)].join('|')",
         "200x100|0,0,255,255|0,255,0,255|0,255,0,255|0,0,255,255"},
        {"size(new Image(a, 200, 100, 50, 50))", "50x25"},
        {"size(new Image(a, 'auto', 'auto', 22, 100))", "22x12"},
        {"size(new Image(document))", "300x200"},
        {"size(new Image(document, 150, 400))", "150x400"},
        {"[a.offsetWidth, b.offsetTop].join()", "44,34"},
        {"var g = document.$('tbody'); g.hidden = true; size(new Image(g.firstChild, 50, 50))", "50x50"},
    });
    page.view->render_to_image(*after);
    EXPECT_TRUE(std::ranges::equal(before->pixels(), after->pixels()));
}

// An editor may have its text as a page of its own.
TEST(ScriptImages, StandForAddressesInTextsThatPeopleEdit) {
    script_page page("<htmlarea></htmlarea>");
    // bind without a width would pass undefined on instead of a picture. The data has 4 bytes for
    // each pixel of the single row. pic:one is bound before the text is loaded, pic:two is not.
    page.eval(
        "const bind = (name, width) => document.bindImage(name, width && createImageBitmap({width, height: 1, data: "
        "new Uint8Array(4 * width)})), widths = () => document.$$('htmlarea img').map(e => e.offsetWidth).join(); "
        "bind('pic:one', 5); const {htmlarea} = document.$('htmlarea'); "
        "htmlarea.sourceToContent('<p><img src=pic:one><img src=pic:two>', 'about:blank')");
    // The text must notice a picture that is bound after it was loaded, and one that takes the
    // place of another: the widths are read without loading it again.
    page.expect({{"bind('pic:two', 7), widths()", "5,7"}, {"bind('pic:one', 9), widths()", "9,7"}});
}

TEST(ScriptImages, StandForAddresses) {
    script_page page(
        "<style>p { background: url(pic:one) no-repeat; width: 9px; height: 9px }</style><body><p></p><img "
        "src=pic:one>");
    page.eval(
        "var two = createImageBitmap({width: 2, height: 2, data: new Uint8Array(16).fill(255)});"
        "var p = document.$('p'), img = document.$('img')");
    // With one argument bindImage answers what is bound, with two it binds, and with null it takes
    // the picture away: true the first time, false when there is nothing left. A 5 is refused and
    // the earlier picture stays, as the width of 2 in the next row shows.
    page.expect({
        {"document.bindImage('pic:one')", "null"},
        {"p.style.imageOf('background-image')", "null"},
        {"[document.bindImage('pic:one', two), document.bindImage('pic:one', 5)].join()", "true,false"},
        {"[document.bindImage('pic:one').width, two.src].join()", "2,pic:one"},
        {"[p.style.imageOf('background-image').width, img.offsetWidth, p.style.imageOf('color')].join()", "2,2,"},
        {"[document.bindImage('pic:one', null), document.bindImage('pic:one', null)].join()", "true,false"},
        {"document.bindImage('pic:one')", "null"},
        {"p.style.setCursor(two, 1, 1)", "true"},
    });
    html::element& shown = *page.view->root()->select_first(u"p");
    // A point 2 pixels inside the paragraph, counted from the view's corner as on_mouse needs it.
    const gool::point at = shown.get_border_box(*page.view, html::origin::view).origin() + gool::point{2, 2};
    // Moves the mouse over the paragraph, so that the view takes its cursor from there.
    page.view->on_mouse(html::mouse_code::move, 0, 0, at);
    EXPECT_EQ(page.view->cursor()->image->get_size(), gool::size(2, 2));
    page.expect({{"p.style.setCursor(null)", "true"}});
    // The mouse does not move again, so the view has to be updated to drop the old cursor. Having
    // no cursor at all and having one without an image are both fine below.
    page.view->update();
    EXPECT_FALSE(page.view->cursor() && page.view->cursor()->image);
}

TEST(ScriptTexts, AreStyledAndMeasured) {
    script_page page("<style>text.big { font: 40px monospace }</style><html style='font: 20px/30px monospace'>");
    page.eval("var {Text} = Graphics, t = new Text('one two three four')");
    // The same numbers are expected at both resolutions, so measures are in CSS pixels and not in
    // those of the screen.
    for (int ppi : {96, 192}) {
        page.view->on_resolution_changed({ppi, ppi});
        // The text is made anew each time, as the width, height and padding of the first round
        // would stay with it. At a width of 100 it breaks into three lines of 30, so the second
        // begins at 30 and the height is 90. Boxes are counted from the content's corner: a
        // padding of 5px begins at -5, and with a height of 50 the border box ends at 55.
        page.expect({
            {"t = new Text('one two three four'); [t.lines, t.lineChars(0), t.lineMetrics(0).slice(0, 2)].join('|')",
             "1|one two three four|0,30"},
            {"[t.width(100) === t, t.lines, t.lineChars(1).trim(), t.lineMetrics(1)[0], t.width()[2]].join('|')",
             "true|3|three|30|100"},
            {"[t.lineMetrics(9).length, t.lineChars(-1), t.height()[1], t.height(50).height()[1]].join('|')",
             "0||90|50"},
            {"t.style = 'padding: 5px'; [t.paddingBox.left, t.contentBox.right, t.borderBox.bottom].join()",
             "-5,100,55"},
        });
    }
    // The class gives 40px and the page 20px, so without the class the text is half as wide; the
    // ratio is rounded, as widths need not be whole. Setting the font replaces the whole style,
    // and the red is gone.
    page.expect({
        {"t = new Text('Hello', 'big'); [t.class, t.chars, t.font, t.style].join('|')", "big|Hello||"},
        {"var w = t.width()[1]; t.class = ''; Math.round(w / t.width()[1])", "2"},
        {"t.style = 'color: red'; t.font = '10px serif'; [t.font, t.style].join('|')", "10px serif|font:10px serif"},
        {"[Text.name, t].join()", "GraphicsText,[object Graphics.Text]"},
        {"new Text()", "TypeError: wrong text initialization parameters"},
        {"new Text('a', 5)", "TypeError: wrong text initialization parameters"},
        {"new Text('a', document.body).width()[1] > 0", "true"},
    });
}

}  // namespace
