// What is painted after a change is what the page shows when it is loaded that way. benchmarks/fuzz/changed_pictures
// tries this with thousands of pages.
#include "foundation/text_convert.h"
#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "platform/application.h"
#include "tests/controls/control_page.h"

#include <gtest/gtest.h>

namespace {

using picture = tool::handle<gool::bitmap>;
// The pages and the pictures share this size, and count_differences() walks exactly this many
// pixels, so a picture of another size can't be handed to it.
constexpr gool::size size{200, 150};

// Paints the view from nothing on a white ground. This is the reference that pictures made by
// paint_changes() are held against, so both have to start from the same ground.
picture paint(html::view& v) {
    const picture all = new gool::bitmap(size, false);
    v.render(*v.application().create_graphics_for_image(*all, gool::color(255, 255, 255)), {});
    return all;
}

// Only what the view calls dirty, over the earlier picture.
picture paint_changes(html::view& v, const gool::bitmap& earlier) {
    // The order matters: the dirty area is read once both updates are through, as the second may
    // add to it, and before anything is rendered.
    v.update();
    v.update();  // what animations make of a new style
    const gool::rect area = v.dirty_area();
    // The copy leaves the earlier picture as it was. What the view fails to call dirty keeps its
    // old pixels here and so shows up as a difference later.
    const picture part = new gool::bitmap(earlier);
    // A change that calls for no painting gives back the old picture, which must then already
    // equal the new page.
    if (area.is_empty()) return part;
    // The old pixels in the area have to go first. Something half transparent, as in the rows with
    // opacity, would otherwise be mixed with its own earlier picture.
    part->fill_rect(area, 0xFFFFFFFFu);
    // The graphics are told to keep the pixels, since clearing the picture would wipe out what
    // lies outside the area, and nothing would paint it again.
    v.render(*v.application().create_graphics_for_image(*part, gool::application::keep_pixels), area);
    return part;
}

// Pixels must be equal to the bit, without any tolerance; a comparison adds 1 for a pixel that
// differs and 0 for one that doesn't. Both pictures need at least the shared size, as their rows
// are read without further checks.
int count_differences(const gool::bitmap& a, const gool::bitmap& b) {
    int count = 0;
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x) count += a.row(y)[x] != b.row(y)[x];
    return count;
}

// A row is tried both ways. Setting the attribute must give the picture of a page that was loaded
// with it, and taking it away again must give the picture of a page that never had it. In both
// cases only the dirty area is painted over the last picture, so an area that is too small leaves
// wrong pixels behind.
TEST(ChangedPictures, ShowWhatThePageIsNow) {
    // The second element is positioned and the paragraph isn't, so the two may be painted at
    // different times although they share a parent. The rows that use this check that a change of
    // the parent reaches both.
    const std::string badge = "<p>text</p><b style='position:relative;background:red'>badge</b>";
    // The upright bar marks where the attribute goes, in the start tag of the element with the id
    // t. With "style" and "opacity:0.3", the start tag of the second row becomes a div with id=t
    // and style="opacity:0.3". The value is put between double quotes, so it can't contain any
    // itself.
    const struct {
        std::string markup;  // with a place for the attribute
        const char *name, *value;
    } rows[] = {
        // What is positioned in an element goes with it.
        {"<div id=t |>" + badge + "</div>after", "style", "display:none"},
        {"<div id=t |>" + badge + "</div>after", "style", "opacity:0.3"},
        {"<div id=t |>" + badge + "</div>after", "style", "clip-path:inset(0 50% 0 0)"},
        {"<style>#t{display:flex}</style><div id=t |><p>a</p><b style='background:red;rotate:20deg'>b</b></div>",
         "style", "opacity:0.3"},
        {"<div id=t |>a<i style='position:fixed;right:0;top:9px'>b</i></div>", "style", "transform:scale(.5)"},
        {"<button id=t |>button</button>", "style", "transform:translate(50px,20px)"},
        {"<style>#t{display:inline-block}</style><b id=t |>aaa</b><b style='background:red'>b</b>", "style",
         "background:tan;transform:scale(3)"},
        {"<html id=t |><p>text</p></html>", "style", "background:tan;padding:9px;opacity:0.5"},
        {"<div id=t |>" + badge + "</div>after", "style", "visibility:collapse"},
        {"<html id=t |><p>text</p></html>", "style", "translate:20px"},
        {"<div style='columns:2'>a<b id=t |>b</b><div><div style='position:relative'>c</div></div></div>", "style",
         "font-size:20px"},
        {"<style>.k{overflow:hidden} .k::after{content:'x'}</style><div id=t |><div><p "
         "style='position:relative'>a</div></div>",
         "class", "k"},
        {"<style>body{font:12px Arial;margin:4px}</style><input value=abc style='filter:blur(2px)'><div id=t "
         "|>Some<p>b</p></div>",
         "style", "color:red"},
        {"<style>.k p{opacity:0.5}</style><div id=t | style='opacity:0.6'><p style='margin:9px 0 0;outline:2px "
         "solid'>a</div>",
         "class", "k"},
        // What stands askew has no seams.
        {"<div style='rotate:10deg;margin:40px 20px;width:150px'><p id=t |>a</p><p style='outline:1px "
         "solid'>b</p></div>",
         "style", "background:tan"},
        {"<div style='rotate:10deg;background:red;width:150px;margin:20px'>a</div><p id=t |>b</p>", "style",
         "background:tan"},
        // Text in child boxes and beside them.
        {"<div id=t |>a<div>b</div></div>", "style", "text-decoration:underline"},
        {"<div id=t |>a<div>b</div></div>", "style", "word-spacing:9px;text-shadow:1px 1px red"},
        {"<img style='float:left;width:9px;height:30px;background:red'>a <a id=t |>link</a>", "style",
         "background:tan"},
        {"<b style='float:left;width:150px'>a</b><p>long text <a id=t |>and a link</a> in it</p>", "style",
         "color:red"},
        {"<style>#t{display:contents}</style><div>a<div id=t |>b</div></div>", "style", "text-shadow:1px 1px red"},
        {"<p id=t |><img alt='missing' src='data:image/png,'></p>", "style", "color:red;font-weight:bold"},
        {"a <a id=t |>link <i style='display:inline-block'>with a badge</i></a>", "style", "text-decoration:underline"},
        {"<u>some <b id=t |>words</b> in a line</u>", "style", "color:red;text-decoration:line-through"},
        {"<p id=t |><u>a line</u> that is moved</p>", "style", "text-align:right;text-decoration:overline blue"},
        // The border of a text that is broken in two has nothing to do with what stands beside it.
        {"<table><td style='width:90px'><a style='border:1px solid'>some words that wrap</a><td id=t |>b</table>",
         "style", "background:tan"},
        {"<div style='overflow:scroll;width:60px'>three and some a<b id=t |>longer</b>and</div>", "style",
         "text-decoration:underline"},
        // Also where a part of the text looks otherwise.
        {"<style>p::first-letter{font-size:2em} p::first-line{font-weight:bold}</style><div id=t |><p>abc</p></div>",
         "style", "color:red"},
        {"<div id=t |><p style='font:small-caps 14px Arial'>abc</p></div>", "style", "color:red"},
        {"<style>.l::first-letter{color:red}</style><div id=t |><p>abc</p></div>", "class", "l"},
        {"<div>a<span style=\"flow:'1 2'\">b<b id=t |>c</b></span></div>", "style", "rotate:45deg"},
        {"<style>@keyframes k{to{translate:90px}} #t{background:red;animation:k 9s -5s linear paused}</style>"
         "<div id=t |>a</div>",
         "style", "width:20px;scale:2"},
        // What rules generate stays, wherever layout has put it.
        {"<style>#t::before{content:'New'}</style><div id=t |><p>a</p></div>", "style", "color:red"},
        {"<style>i::before{content:'*'}</style><button id=t |><i></i> Save</button>", "style", "color:red"},
        {"<style>#t::after{content:'';display:block;height:2px;background:red}</style><a id=t |>b</a><p>c</p>", "style",
         "color:red"},
        // Pictures show nothing else.
        {"<style>img::after{content:'a';position:absolute}</style><img id=t | width=30 height=40>", "style",
         "color:red"},
        {"<div style='display:flex;flex-direction:column-reverse'><p id=t |>a</p><p>b</p><p>c</p></div>", "style",
         "background:tan"},
        {"<style>.k > *{width:fit-content}</style><table style='font:12px Arial'><tr><td><b>longer</b><td id=t |><ul "
         "style='padding-left:20px'><li>some words here</table>",
         "class", "k"},
        // Of the container's layout.
        {"<div style='display:flex'><i id=t |>a</i><i>b</i></div>", "style", "order:2"},
        {"a <img id=t | width=30 height=40> b", "style", "margin:*"},
        {"<p>a</p><input id=t |>", "style", "width:*"},
        {"<style>i{display:grid;grid-column:span 2;grid-template-columns:subgrid}</style>"
         "<div style='display:grid;grid-template-columns:auto 1fr'><i><b id=t |>a</b>b</i><i><b>a</b>b</i></div>",
         "style", "width:90px"},
        {"<style>h2{column-span:all}</style><div style='columns:2'><div>a<p>b<h2 id=t |>c</h2>d</div>e</div>", "style",
         "display:none"},
        {"<p>a</p><div id=t | class=m></div><p>b</p><style>.m{margin:40px 0}</style>", "style", "display:none"},
        {"<div style='display:flex;height:60px'><button id=t |>a</button></div>", "style", "display:flex"},
        {"<div><b id=t |></b><p>a</p><div style='height:100%'><div "
         "style='height:100%;background:tan'>a</div>b</div></div>",
         "style", "float:left"},
        {"<style>#t{display:table-cell;flow:horizontal}</style><div id=t |><p>a</p></div>", "style", "padding:1px"},
        {"<table><tr><td>a<td>b<tr id=t |><td>a<td>b</table>", "style", "position:absolute"},
        {"<style>#t{overflow:auto;width:90px}</style><div id=t |><p style='width:200px;background:tan'>a</div>",
         "style", "direction:rtl"},
        {"<style>#t{--w:9px}</style><div id=t |><p style='width:calc(var(--w) + 9px);background:red'>a</div>", "style",
         "--w:90px"},
        {"<div id=t |><p style='layer:force'>some words that are long enough for two lines</p></div>", "style",
         "width:90px;padding:9px 0"},
        // Attributes.
        {"<ol id=t |><li>a<li>b</ol>", "start", "7"},
        {"<table id=t | border=1><td>a</table>", "cellpadding", "9"},
        {"<textarea id=t |></textarea>b", "rows", "2"},
        {"<select id=t |><option value=1>a</option><option value=2>b</option></select>", "value", "2"},
        {"<input type=range id=t |>", "value", "80"},
        {"<input id=t | value=text>", "style", "behavior:none"},
        {"<meter id=t |></meter>", "value", "0.5"},
        {"<select type=tree style='width:90px;height:90px'><option id=t |>a<option>b</option></option></select>",
         "expanded", "true"},
        {"<style>@set s { p {color:red} :root{background:yellow} }</style><div id=t |><p>a</p>b</div>", "styleset",
         "#s"},
        {"<style>#t::before{content:attr(data-n)}</style><b id=t |></b>b", "data-n", "250"},
        {"<svg width=99 height=50><g id=g><path id=t | d='M9 9h20v20z'/></g><use href=#g x=40 /></svg>", "fill", "red"},
        {"<svg width=99 height=50><g id=t |><text x=9 y=30>a b</text></g></svg>", "stroke", "red"},
    };
    for (const auto& row : rows) {
        std::string plain = row.markup, changed = row.markup;
        // The first bar in the markup counts, so a row can't have one earlier, for example in a
        // style sheet. A row without a bar would make erase() throw, as the position would lie
        // beyond the end.
        const size_t at = plain.find('|');
        plain.erase(at, 1);
        // The bar itself is replaced, and the blank before it in the rows keeps the attribute
        // apart from the id.
        changed.replace(at, 1, std::string(row.name) + "=\"" + row.value + "\"");
        // The first page lives through the change, while the second is loaded with the attribute
        // already in its markup.
        tests::laid_out_page page(plain, size), anew(changed, size);
        picture shown = paint(*page.view);
        // The page is painted four times in all before it changes, so whatever is kept from one
        // painting to the next is in place. A change that forgets to drop such a thing would go
        // unseen on a page painted for the first time.
        for (int more = 0; more < 3; ++more) shown = paint(*page.view);  // lines remember what they look like
        // Looking the name up lets a row use any attribute, even one such as data-n that is there
        // just for a rule to read.
        const int name = html::attr::id_of_name(row.name);
        // Where the attribute belongs to the html tag, the element is taken from the view as its
        // root rather than looked up by its id.
        html::element& e = row.markup.starts_with("<html") ? *page.view->root() : *page.find(u"#t");
        const std::string label = row.markup + " " + row.name + "=" + row.value;

        // The view is handed along with the change, and it is this same view that is asked for its
        // dirty area afterwards.
        e.set_attribute(name, tool::utf8::to_wide_string(tool::chars(row.value)), page.view.get());
        // The result replaces the picture, because taking the attribute away below is painted over
        // this one. A wrong pixel left here can therefore be carried into the second comparison
        // too.
        shown = paint_changes(*page.view, *shown);
        EXPECT_EQ(count_differences(*shown, *paint(*anew.view)), 0) << label;
        e.remove_attribute(name, page.view.get());
        shown = paint_changes(*page.view, *shown);
        // The reference is a page loaded anew, not this one painted in full: if the page itself
        // remembered something of the attribute, its full picture would be wrong in the same way
        // and the two would agree. The temporary page lives until the end of the statement, long
        // enough to be painted.
        EXPECT_EQ(count_differences(*shown, *paint(*tests::laid_out_page(plain, size).view)), 0) << "without " << label;
    }
}

// Where two directions meet, the letters between two places of the text may stand beside them.
TEST(ChangedPictures, ShowWhatIsSelected) {
    // The same text is tried in a field and in a paragraph. The quote and bracket that follow it
    // close the attribute and the tag of the input; in the paragraph they are two more letters.
    for (const std::string start : {"<input id=f value='", "<p id=f selectable>"}) {
        tests::control_page page((start + "كتاب The Old Man جيد'>").c_str());
        // The window gets the size of the pictures, so that they hold everything there is to see.
        page.view->on_size(size);
        page.view->on_activate(true);
        page.click(u"#f");
        // The click may land anywhere in the text. Home gives both kinds of element the same start
        // for the keys that follow.
        page.write(u"{Home}");
        picture shown = paint(*page.view);
        // With Shift the arrows move one end of the selection, by words with Ctrl and by a letter
        // without it, to the left first and then back to the right. The last key comes without
        // Shift and gives the selection up, so the marked ground has to be painted over with what
        // was there before.
        for (const char16_t* keys : {u"{Shift+Ctrl+ArrowLeft}", u"{Shift+Ctrl+ArrowRight}", u"{Shift+Ctrl+ArrowRight}",
                                     u"{Shift+ArrowRight}", u"{Shift+Ctrl+ArrowRight}", u"{ArrowRight}"}) {
            page.write(keys);
            shown = paint_changes(*page.view, *shown);
            // Markup can't say what is selected, so no page could be loaded for comparison. The
            // reference is this same page painted in full.
            EXPECT_EQ(count_differences(*shown, *paint(*page.view)), 0) << start;
        }
    }
}

TEST(ChangedPictures, FollowTheWindow) {
    // The braces are written as percent escapes, so the sheet can stand in an attribute as an
    // address. Nothing has to be fetched from elsewhere.
    const std::string sheet = "data:text/css,p%7Bbackground:red%7D";
    // A red rectangle of 50 by 30 that fills its picture. Its quotes and blanks are escaped
    // because it is put into a srcset between single quotes, where a blank would end the address.
    const std::string drawing =
        "data:image/svg+xml,%3Csvg%20xmlns=%22http://www.w3.org/2000/svg%22%20width=%2250%22%20height=%2230%22%3E"
        "%3Crect%20width=%2250%22%20height=%2230%22%20fill=%22red%22/%3E%3C/svg%3E";
    // What the rows ask of the window changes on the way from 300 by 300 to 200 by 150. A
    // max-width of 250px and a max-height of 200px begin to hold, a min-width of 250px ceases to,
    // and 20vh shrinks from 60 to 30 pixels. Where a red sheet stands before a tan one, the tan
    // one must still win, although the red one comes into use last.
    const std::string rows[] = {
        "<div style='width:40vh;height:20vh;letter-spacing:2vh;background:tan'>a b</div>",
        // Sheets for other media come when they are wanted, at their place.
        "<style media='(max-width:250px)'>@const W:50px; "
        "p{width:@W;background:red}</style><style>p{height:9px}</style><p>a",
        "<link rel=stylesheet media='(max-height:200px)' href='" + sheet + "'><p>a",
        "<style>@import url('" + sheet + "') (max-height:200px); b{color:red}</style><p>a <b>b",
        "<style media='(max-width:250px)'>p{background:red}</style><style>p{background:tan}</style><p>a",
        "<style media='(min-width:250px)'>p{background:red}</style><p>a",
        "<picture><source media='(max-width:250px)' srcset='" + drawing + "'><img src='none.png'></picture>",
        "<button style='padding:10%'>b</button>",
        "<iframe srcdoc='<style>@media (max-width:250px) {body{background:red}}</style>a'></iframe>",
    };
    for (const std::string& markup : rows) {
        // One page is loaded in the larger window and shrunk, the other is loaded in the small one
        // from the start.
        tests::laid_out_page page(markup, {300, 300}), anew(markup, size);
        page.view->on_size(size);
        page.view->update();
        page.view->update();  // a picture has come
        // Both are painted in full here: this is about styles, sheets and layout following the
        // window, and the dirty area isn't part of it.
        EXPECT_EQ(count_differences(*paint(*page.view), *paint(*anew.view)), 0) << markup;
    }
}

}  // namespace
