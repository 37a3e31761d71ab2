// Color, Rect, Point, Size, Path and Brush.
#include "tests/script/script_page.h"

namespace {

// Rectangles, points and sizes convert into each other, and operators work on them as on numbers.
// The entries run in order in one page, and later ones use the a, b and p of earlier ones.
TEST(ScriptGraphics, ShapesAreValues) {
    tests::script_page page;
    // Four numbers mean position and extent, so a width of -5 puts the right edge at 5, left of
    // the left one. The helper edges() passes null on, since an intersection may have no result.
    page.eval(
        "var {Rect, Point, Size} = Graphics, r = new Rect(10, 20, -5, 8),"
        "edges = r => r && [r.left, r.top, r.right, r.bottom].join()");
    // An array of four holds edges instead, a size starts at 0, 0, and a point is a rectangle
    // without extent. Rectangles that only touch, as a and b do at x = 10, overlap but have no
    // intersection. An anchor of 5 is the middle: moved to 100, 100 by it, a box of 10 gets the
    // edges 95 and 105. To inscribe is to shift inside with the extent kept, so 9 to 12 becomes 7
    // to 10. The distance from a to (13, 14) is that of 3 and 4, which is 5. Equality ignores a
    // difference of 1e-8 but not one of 1e-5.
    page.expect({
        {"[edges(r), r.width, r.isEmpty(), edges(r.normalize()), edges(r + new Point(1, 2))].join(' ')",
         "10,20,5,28 5 true 5,20,10,28 11,22,6,30"},
        {"String(Rect(1, 2, 3, 4))", "[1.000000,2.000000,3.000000,4.000000]"},
        {"[[1, 2, 3, 4], new Size(3, 4), new Point(3, 4)].map(v => edges(new Rect(v))).join(' ')",
         "1,2,3,4 0,0,3,4 3,4,3,4"},
        {"[[new Point(1, 2), new Size(3, 4)], [new Point(1, 2), new Point(3, 4)], [[1, 2], [3, 4]]]"
         ".map(a => edges(new Rect(...a))).join(' ')",
         "1,2,4,6 1,2,3,4 1,2,3,4"},
        {"new Rect(1, 2, 3)", "TypeError: wrong constructor parameters"},
        {"new Rect('a')", "TypeError: rectangle or size"},
        {"new Rect(1, 2)", "TypeError: point,size or point,point"},
        {"new Point([1, 2])", "TypeError: Cannot coerce the value to rect"},
        {"Rect.prototype.width", "TypeError: Cannot coerce the value to rect"},
        {"[new Point([1, 2, 3, 4]).y, new Size(new Rect(0, 0, 10, 5)).width, new Size(new Point(3, 4)).length].join()",
         "2,10,5"},
        {"[edges(Rect.make(1, 2, 3, 4)), edges(Rect.makeXYWH(1, 2, 3, 4)), edges(Rect.makeLTRB([1, 2], [3, 4])),"
         " Point.make(3, 4).length].join(' ')",
         "1,2,3,4 1,2,4,6 1,2,4,6 5"},
        {"var a = new Rect(0, 0, 10, 10), b = new Rect(10, 0, 5, 5), p = new Point(3, 3);"
         "[a.intersection(b), a.overlaps(b), a.intersection(p) === p, (a & p) === p, a.contains(p), "
         "a.contains(b)].join()",
         ",true,true,true,true,false"},
        {"a.contains(5)", "TypeError: rectangle or point"},
        {"a.union(1, 2, 3)", "TypeError: Cannot coerce paremters to rect"},
        {"[edges(a | b), edges(a << new Size(1, 2)), edges(a.inflate(1, 2)), edges(a * 2), edges(a & new Rect(5, 5, 9, "
         "9))]"
         ".join(' ')",
         "0,0,15,10 1,2,9,8 -1,-2,11,12 0,0,20,20 5,5,10,10"},
        {"[a.pointOf(5).x, a.pointOf().x, edges(a.moveTo(new Point(100, 100), 5)), edges(a.moveTo(10, 20)),"
         " edges(a.moveTo([1, 2]))].join(' ')",
         "5 0 95,95,105,105 0,0,10,10 1,2,11,12"},
        {"[new Rect(0, 0, 10, 10).inscribe(5, 5, 3, 3), new Rect(9, 9, 3, 3).inscribe(a), a.inscribe(new Rect)]"
         ".map(edges).join(' ')",
         "5,5,8,8 7,7,10,10 0,0,10,10"},
        {"[a.distance(5, 5), a.distance(13, 14), p.distance(0, 7), p.dot([1, 2]), p.inscribe(b).x].join()",
         "0,5,5,9,10"},
        {"var [far, near] = new Point(5, 3).distanceToLineSegment([0, 0], 10, 0); [far, near.x, near.y].join()",
         "3,5,0"},
        {"[p == new Point(3, 3 + 1e-8), p == new Point(3.00001, 3), p == null, p != 'x', (-p).x, (p / 2 - [1, "
         "1]).y].join()",
         "true,false,false,true,-3,0.5"},
        {"var s = new Size(-2, 3); [s.isEmpty(), s.normalize().width, s.normalize().height, (s + 1).x].join()",
         "true,0,3,-1"},
    });
}

// Colours take numbers from 0 to 1 or from 0 to 255, clamp what lies beyond, and turn into text or
// numbers as the context asks.
TEST(ScriptGraphics, ColorsAreValues) {
    tests::script_page page("<p style='color: #102030'>");
    // Half of 255 is 127.5, which the constructor turns into 128 and Color.rgb into 127. As a
    // number, a colour has its red in the lowest byte: red is 255 and blue 255 * 65536 = 16711680.
    // Joined to text, it gives its hex form instead. Hues are clamped and don't wrap, so 400
    // equals 359.99 rather than 40, and NaN counts as 0. A morph beyond 1 stays at its end.
    // Arguments that make no colour give one whose text is empty.
    page.expect({
        {"[new Color(1, 0.5, 0).G, Color.rgb(1, 0.5, 0).G, Color.rgb(1.1, -1, 0), Color.RGB(300, 0, 0, -2).A].join()",
         "128,127,#FF0000,0"},
        {"var red = Color.RGB(255, 0, 0); [red.toString('RGB'), red, red.toString('rgba'), "
         "red.toString('RGBA')].join()",
         "#ff0000,#FF0000,rgba(255,0,0,1),#ff0000ff"},
        {"[new Color('red').valueOf(), new Color('blue').valueOf(), +new Color('red'), '1px ' + red].join()",
         "255,16711680,255,1px #FF0000"},
        {"[Color.hsv(400, 1, 1) == Color.hsv(359.99, 1, 1), Color.hsl(120, 1, 0.5, 0.5), Color.hsv(NaN, 1, 1)].join()",
         "true,#00FF0080,#FF0000"},
        {"[Color.rgb2hsv(0, 0.5, 0.5), Color.hsv2rgb(180, 1, 0.5, 0.25), red.hsl, red.hsv].join(' ')",
         "180,1,0.5,1 0,0.5,0.5,0.25 0,1,0.5,1 0,1,1,1"},
        {"[Color.morph('red', 'blue', 2), Color.morph(red, red, 0.5), Color.morph('red', '#F000', 0.5)].join()",
         "#0000FF,#FF0000,#FF00007F"},
        {"var none = new Color(1, 2); [none.R, none.A, none.a, `${none}`, new Color(undefined)].join()", "255,0,0,,"},
        {"Color.prototype.toString.call('lime', 'rgb')", "rgb(0,255,0)"},
        {"new Color(Symbol(), 1, 1)", "TypeError: number expected"},
        // Styles answer them, too.
        {"var p = document.$('p'); [p.style.color.R, p.style.color == '#102030', p.style.colorOf('color').B].join()",
         "16,true,48"},
        {"p.style.color = Color.morph('white', 'black', 1); p.style.color + (Graphics.Color === Color)", "#000000true"},
        {"Graphics.fontFamilies().length > 0 && String(new Graphics)", "[object Graphics2D]"},
    });
}

// Bounds show where the curves went without any drawing. The methods that build a path return it,
// so calls can be chained.
TEST(ScriptGraphics, PathsAreMeasuredAndCombined) {
    tests::script_page page;
    // A stroke of width 4 reaches 2 to each side of its line, so a point 3 away is off it. The
    // boxes a and b cover 0 to 10 and 5 to 15, so samples at 2, 7 and 12 lie in a, in both and in
    // b: xor gives 101 and exclude 100. Combining leaves both paths as they were, as the next
    // round uses them again. The squares of n run the same way round, so the inner one is a hole
    // only under the even-odd rule. A curve without a current point starts at its control point.
    page.expect({
        {"var p = new Path2D('M 0 0 L 10 0 L 10 10 Z'); [p.bounds().join(), p.box.width, Graphics.Path === "
         "Path2D].join()",
         "0,0,10,10,10,true"},
        {"new Path2D('M 0 0 X')", "TypeError: wrong path initialization format"},
        {"Path2D()", "TypeError: must be called with new"},
        {"[new Path2D(42).bounds(), new Path2D('M 5 5 L 9 9', 1).bounds(), new Path2D(p).bounds()].join(' ')",
         "0,0,0,0 0,0,0,0 0,0,10,10"},
        {"var line = new Path2D; line.moveTo(0, 0).lineTo(20, 0) === line", "true"},
        {"[line.isPointOnStroke(4, 10, 0), line.isPointOnStroke(4, 10, 3), p.isPointInside(8, 2)].join()",
         "true,false,true"},
        {"var a = new Path2D, b = new Path2D; a.rect(0, 0, 10, 10); b.rect([5, 0], new Graphics.Size(10, 10));"
         "['union', 'intersect', 'xor', 'exclude'].map(how => { const c = a.combine(how, b);"
         "  return [2, 7, 12].map(x => +c.isPointInside(x, 5)).join('') }).join()",
         "111,010,101,100"},
        {"a.combine('Union', b)", "TypeError: wrong path combining mode"},
        {"a.combine('union')", "TypeError: GraphicsPath expected"},
        {"var n = new Path2D('M0 0h30v30h-30z M10 10h10v10h-10z'), full = n.isPointInside(15, 15);"
         "n.fillEvenOdd = true; [full, n.isPointInside(15, 15), n.fillEvenOdd].join()",
         "true,false,true"},
        {"var arcs = [p => p.arc(0, 0, 10, 0, 0), p => p.arc(0, 0, 10, 0, Math.PI / 2, true), p => p.roundRect(0, 0, "
         "20, 9, 4),"
         "  p => p.ellipse(0, 0, 10, 5, Math.PI / 2, 0, 7), p => p.ellipse(0, 0, 10, 5, 0, 0, Math.PI / 2, true),"
         "  p => p.moveTo(0, 0).arcTo(10, 0, 10, 10, 0), p => p.moveTo(0, 0).arcTo(5, 5, 0, false, true, 10, 0)];"
         "arcs.map(f => f(new Path2D).bounds().map(Math.round).join()).join(' ')",
         "-10,-10,10,10 -10,-10,10,10 0,0,20,9 -5,-10,5,10 0,0,10,5 0,0,10,0 0,-5,10,0"},
        {"[new Path2D().quadraticCurveTo([1, 1], [2, 0]), new Path2D().quadraticCurveTo(1, 1, 2, 0)].every("
         "c => c.bounds().join() == '1,0,2,1')",
         "true"},
    });
}

// The kind of a brush is a plain number, and only gradients take colour stops.
TEST(ScriptGraphics, BrushesHaveKinds) {
    tests::script_page page;
    // Stops may come in any order and as names or colours, and each call returns the brush. A
    // solid brush and a foreign object are refused with the same message. Brushes come only from
    // the create functions, never from new.
    page.expect({
        {"var {Brush} = Graphics; [Brush.createLinearGradient().type, Brush.createRadialGradient(1, 2, 3).type,"
         " Brush.createSolid('red').type, Brush.SOLID, Brush.TILE].join()",
         "2,3,1,1,5"},
        {"Brush.createRadialGradient(1, 2, 3).addColorStop(1, 'red').addColorStop(0, Color.rgb(0, 0, 0)).type", "3"},
        {"Brush.createSolid('red').addColorStop(1, 'red')", "TypeError: not a gradient brush"},
        {"Brush.prototype.addColorStop.call({})", "TypeError: not a gradient brush"},
        {"new Brush", "TypeError: Brush can't be constructed"},
    });
}

}  // namespace
