// Changes a page step by step, and compares each layout with one that is made from nothing. Prints where they differ.
//   ninja -C build/dev layout_changes && build/dev/bin/layout_changes [FIRST_SEED LAST_SEED]
#include "dom/document.h"
#include "dom/markup.h"
#include "foundation/text_convert.h"
#include "tests/layout/laid_out_page.h"

#include <cstdio>
#include <cstdlib>
#include <random>

namespace {

using namespace html;

// Each seed picks one of two pages and makes up to twelve random changes to it. After each change
// the boxes are noted, all layout is dropped, and the boxes are noted again; the two texts must be
// equal. The first difference prints a report and ends that seed. All random choices come from the
// seed, so running a reported seed alone repeats its steps.
constexpr char page_markup[] =
    "<div><p>one two<p>three <b>four</b> five</div><div><p>six</p><div><p>seven eight</p>nine</div></div>"
    "<ul><li>a<li>b</ul><table><tr><td>x<td><p>y<tr><td colspan=2>z</table>text"
    "<table style='border-collapse:collapse'><thead><tr><th>a<th>b<tbody><tr><td style='border:3px solid'>c<td>d d"
    "<tr><td>e<td>f<tr><td rowspan=2>g<td>h<tr><td>i<tr><td>j<td>k</table>";

// Few kinds of rows, so that most changes leave their neighbours as they were.
constexpr char rows_markup[] =
    "<style>p + b { display: block } .ends::after { content: 'end' }</style><ul><li>a<li>b b<li>c<li>d<li>e</ul>"
    "<section><div>one</div> <div>two</div><p>three</p>text<div>four</div> <div hidden>five</div> <b>six</b>"
    "<div>seven</div><div></div><div>eight</div></section><table><tr><td>a<td>b<tr><td>c<td>d<tr><td>e<td>f"
    "<tr><td>g<td>h<tr><td>i<td>j</table>";

// A position here is the number of the change in a report. Adding or removing an entry also alters
// the range that numbers are drawn from, so old seeds then make other changes.
constexpr const char16_t* styles[] = {u"",
                                      u"display:none",
                                      u"display:inline",
                                      u"display:flex",
                                      u"display:table",
                                      u"display:inline-block",
                                      u"float:left",
                                      u"float:right;width:60px",
                                      u"clear:both",
                                      u"position:absolute;left:5px",
                                      u"position:relative;top:3px",
                                      u"flow:horizontal",
                                      u"flow:vertical;height:90px",
                                      u"flow:horizontal-wrap",
                                      u"flow:vertical-wrap",
                                      u"flow:waterfall",
                                      u"margin:10px",
                                      u"margin:*",
                                      u"padding:5px;border:2px solid",
                                      u"width:50%",
                                      u"width:80px",
                                      u"width:*",
                                      u"height:40px",
                                      u"height:50%",
                                      u"height:*",
                                      u"min-width:100px",
                                      u"max-width:60px",
                                      u"overflow:hidden",
                                      u"overflow:auto;height:50px",
                                      u"font-size:20px",
                                      u"white-space:nowrap",
                                      u"direction:rtl",
                                      u"display:inline-flex;flex-wrap:wrap",
                                      u"display:flex;flex-direction:column;align-items:center",
                                      u"display:inline-flex;flex-flow:column wrap;max-height:50px",
                                      u"display:flex;flex-flow:column wrap",
                                      u"flex:1",
                                      u"display:grid;grid-template-columns:1fr 2fr;gap:3px",
                                      u"flow:stack",
                                      u"position:absolute;right:0;bottom:0;width:50%",
                                      u"position:relative;z-index:1;overflow:hidden",
                                      u"position:fixed;top:9px",
                                      u"text-align:center;vertical-align:middle",
                                      u"margin:0 auto;width:max-content",
                                      u"margin-top:-9px",
                                      u"border-style:solid;box-sizing:border-box;width:90px",
                                      u"border-collapse:collapse",
                                      u"max-height:30px;overflow-y:auto",
                                      u"height:100%",
                                      u"opacity:0.5",
                                      u"visibility:collapse",
                                      u"display:contents"};

constexpr const char16_t* texts[] = {u"a", u"two words", u"", u"quite a number of words, for more than one line"};

// The number chooses the kind of change. With 52 styles, 0 to 51 set a style, 52 to 67 change the
// tree or an attribute by their remainder modulo 4, and 68 to 83 set a text. So 53 appends words,
// and 70, with remainder 2, sets the empty text.
void change(view& v, element& e, unsigned what) {
    if (what < std::size(styles)) {
        // Sets the whole attribute, so styles from earlier steps do not add up on one element;
        // entry 0 leaves it empty.
        e.set_attribute(attr::style, styles[what], &v);
    } else if (what >= std::size(styles) + 16) {
        e.set_text(texts[what % std::size(texts)], &v);
    } else if (what % 4 == 0) {
        e.remove(true, &v);
    } else if (what % 4 == 1) {
        e.append_child(new text(u" more words"), &v);
    } else if (what % 4 == 2) {
        // A row is doubled at its own index, as a div put into it would stand outside its cells.
        if (e.is_table_row()) return e.parent()->insert_child(e.index(), e.clone(), &v);
        // A cell gets a sibling with its own tag at the end of the row, so a th is followed by
        // another th; other elements get a div as their first child.
        tool::handle<element> fresh = new element(e.is_table_cell() ? e.tag : int(tag::div));
        fresh->append_child(new text(u"new"));
        e.is_table_cell() ? e.parent()->append_child(fresh, &v) : e.insert_child(0, fresh, &v);
    } else {
        e.set_attribute(e.is_table_cell() ? attr::rowspan : attr::width, u"2", &v);
    }
}

// Makes the next layout start from nothing while the tree and its attributes stay as they are.
void forget_layout(view& v) {
    tool::array<tool::handle<element>> all = v.root()->select_all(u"*");
    // The root is added by hand so that its own layout is dropped too.
    all.push(v.root());
    // Two passes, so that no element is marked for layout while another still holds an old one.
    for (const tool::handle<element>& e : all) e->drop_layout(&v);
    for (const tool::handle<element>& e : all) e->invalidate_layout(true);
}

// Answers whether the page always looked as it should.
bool try_changes(unsigned seed) {
    constexpr int steps = 12;
    // The standard fixes the numbers this generator gives for a seed, and plain remainders are
    // taken of them below, since the library's distributions may differ between implementations.
    std::mt19937 random(seed);
    // Odd seeds take the page of similar rows, even ones the mixed page.
    tests::laid_out_page page(seed % 2 ? rows_markup : page_markup, {300, 400});
    view& v = *page.view;
    for (int step = 0; step < steps; ++step) {
        // Selected anew at each step, as the last change may have removed or added elements. The
        // body itself is not among them, so it is never the target. If nothing is left in it, the
        // seed ends as one without a difference.
        tool::array<tool::handle<element>> elements = v.root()->select_all(u"body *");
        if (elements.is_empty()) break;
        // The element is drawn before the change; swapping the two draws would give every seed
        // other steps.
        const int at = int(random() % unsigned(elements.size()));
        const unsigned what = random() % (std::size(styles) + 32);
        // Taken before the change, so that the report shows the markup to which the change was
        // applied. The element number in the report counts from 0 among the descendants of the
        // body in this state.
        const tool::string before = tool::utf8::from_wchars(html::inner_markup(*v.root()->find_by_tag(tag::body)));
        change(v, *elements[at], what);
        // Has to be read before the layout is forgotten, or both texts would come from a layout
        // made from nothing.
        const std::string changed = page.boxes(u"*", true);
        forget_layout(v);
        const std::string fresh = page.boxes(u"*", true);
        // The page goes on with the layout just made from nothing, so a difference in a later step
        // arises from that step's change and not from leftovers of earlier ones.
        if (changed == fresh) continue;
        std::printf("seed %u, step %d, change %u of element %d in\n%s\ngives\n%s\nfrom nothing:\n%s\n\n", seed, step,
                    what, at, before.c_str(), changed.c_str(), fresh.c_str());
        return false;
    }
    return true;
}

}  // namespace

// Both seeds must be given, as a single argument is ignored and seeds 0 to 999 run. The last seed
// is included: 10 19 tries ten pages. The exit status is 1 if any page differed, else 0.
int main(int count, char** words) {
    const unsigned first = count > 2 ? unsigned(std::atoi(words[1])) : 0;
    const unsigned last = count > 2 ? unsigned(std::atoi(words[2])) : 999;
    unsigned differing = 0;
    for (unsigned seed = first; seed <= last; ++seed) differing += !try_changes(seed);
    std::printf("%u of %u pages differ\n", differing, last - first + 1);
    return differing != 0;
}
