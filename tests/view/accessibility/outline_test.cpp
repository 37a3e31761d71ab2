// What people who hear a page find in it: what everything is called, and what lies in it.
#include "foundation/encodings.h"
#include "tests/controls/control_page.h"
#include "tests/script/script_page.h"
#include "view/accessibility/live_regions.h"
#include "view/accessibility/names.h"
#include "view/accessibility/navigation.h"
#include "view/accessibility/notices.h"
#include "view/accessibility/readable_text.h"
#include "view/accessibility/roles.h"
#include "view/accessibility/states.h"
#include "view/accessibility/table_places.h"

#include <gtest/gtest.h>

namespace html {
namespace {

using tests::control_page;

// "Save, Sizes[Small, Large]"; a field shows its value behind its name.
std::string outline(view& v, element& e) {
    // The string grows in the order name, value, children, and the function calls itself for what
    // lies deeper. Loose text goes in quotes, so it can't be taken for the name of an element. An
    // empty entry still gets its comma once something stands before it: the nameless rule in the
    // menu row gives "Copy, , Sizes".
    std::string all;
    for (const tool::handle<node>& child : accessibility::children_of(v, e)) {
        if (!all.empty()) all += ", ";
        element* inner = child->as_element();
        // Text has neither a name to ask for nor children to go into, so it is finished here.
        if (!inner) {
            all += '"' + std::string(tool::utf8::from_wchars(child->chars().trim()).c_str()) + '"';
            continue;
        }
        all += tool::utf8::from_wchars(accessibility::name_of(v, *inner)).c_str();
        const tool::ustring value = accessibility::value_of(v, *inner);
        // These two get their equals sign even when the value is empty. That is how "Key=" in the
        // password row shows that the value "secret" isn't told, and why a select without a name
        // reads "=Two".
        if (inner->tag == tag::input || inner->tag == tag::select)
            all += "=" + std::string(tool::utf8::from_wchars(value).c_str());
        const std::string below = outline(v, *inner);
        if (!below.empty()) all += '[' + below + ']';
        // The way up has to match the way down: an element that children_of hands out must name e
        // as its parent. The outline so far is printed on failure, and its end shows which child
        // it was.
        EXPECT_EQ(accessibility::parent_of(v, *inner), &e) << all;
    }
    return all;
}

// Who hears a mail is still in the window that shows it.
TEST(Accessibility, TellsMailsFromWindows) {
    // The mail is a document of its own, so the checks below ask about it with mail.view(), and
    // about the window with p.view.
    control_page p("<button>New</button><iframe sandbox srcdoc='<button>Reply</button>'></iframe>");
    p.view->update();
    document& mail = *page_in(*p.find(u"iframe"));
    EXPECT_EQ(accessibility::role_of(*p.view, *p.view->root()), accessibility::role::client);
    EXPECT_EQ(accessibility::role_of(*mail.view(), mail), accessibility::role::pane);
    // The way up doesn't end at the root of the inner document: its parent is the frame element of
    // the outer page.
    EXPECT_EQ(accessibility::parent_of(*mail.view(), mail), p.find(u"iframe"));
    const gool::rect frame = p.find(u"iframe")->view_box(*p.view),
                     reply = mail.select_first(u"button")->view_box(*mail.view());
    // The two boxes can be compared only if they are measured from the same origin. The check for
    // emptiness comes first because a button without a layout would have a box whose origin says
    // nothing.
    EXPECT_TRUE(!reply.is_empty() && frame.contains(reply.origin())) << "in the plane of the window";
}

// Brackets hold what lies in the entry before them. In "=Two[[One, Two]]" the select has no name
// and the value Two; its one child has no name either, and holds the two options. Where the
// outline shows no brackets, as behind "Press me", the markup within has gone into the name and
// isn't listed again.
TEST(Accessibility, OutlinesPages) {
    const struct {
        const char *markup, *outline;
    } rows[] = {
        {"<button>Press <b>me</b></button><button>two<br>lines</button><button><img alt=Save></button>"
         "<button title=Help><img></button>",
         "Press me, two lines, Save, Help"},
        {"<button type=checkbox>Bold</button><button type=menu>More<menu><li>One</li></menu></button>", "Bold, More"},
        {"<menu class=popup style='display:block'><li><label>Copy</label><span class=accesskey>Ctrl+C</span></li><hr>"
         "<li>Sizes<menu><li>Small</li></menu></li><li>Name <input value=x></li></menu>",
         "[Copy, , Sizes, Name x[=x]]"},
        {"<p><label for=n>Name</label> <input id=n value=Ann> <label>Age <input value=7></label></p>",
         "[\"Name\", Name=Ann, \"Age\", Age=7]"},
        {"<input placeholder=Search><input type=password value=secret aria-label=Key>", "Search=, Key="},
        {"<select><option value=1>One</option><option value=2 selected>Two</option></select>", "=Two[[One, Two]]"},
        {"<select type=dropdown-multi-select><option selected>A</option><option>B</option><option selected>C</option>"
         "</select>",
         "=A, C[[A, B, C]]"},
        {"<select size=3><optgroup label=Fruits><option>Fig</option></optgroup></select>", "=[Fruits[Fig]]"},
        {"<select type=tree-view size=4><option expanded><caption>All</caption><option>One</option></option></select>",
         "=[All[One]]"},
        {"<input type=date lang=en value=2024-12-05>", "=12/05/2024[month, day, year]"},
        {"<fieldset><legend>Size</legend><label><input type=radio name=s> Small</label></fieldset>",
         "Size[Size, Small=, \"Small\"]"},
        {"<ul><li tabindex=0><b style='display:block'>Title</b><small>today</small></li></ul>", "[Title today]"},
        {"<h2>News</h2><p aria-hidden=true>x</p><p>See <a href=x>this</a></p>", "News, [\"See\", this]"},
        {"<htmlarea><p>See <a href=x>this</a>.</p><ul><li>Or <a href=y>that</a></li></ul></htmlarea>",
         "[this, [\xE2\x80\xA2, that]]"},
        {"<htmlarea><ol start=3><li>One<li>Two</ol></htmlarea>", "[[3., 4.]]"},
    };
    for (const auto& row : rows) {
        control_page page(row.markup);
        // The outline starts from the body, whose own name isn't part of the string, so an
        // expected text begins with the first child.
        EXPECT_EQ(outline(*page.view, *page.view->root()->select_first(u"body")), row.outline) << row.markup;
    }
}

// It would have people type their password for something else.
TEST(Accessibility, CallsNothingAsALetterSays) {
    // The htmlarea plays the foreign content. Its labels point to a field outside it and to the
    // area itself, and both must keep their titles, as must the field whose aria-labelledby leads
    // into the area. The label for "his" counts, because it lies in the same area as its field.
    control_page page(
        "<htmlarea id=answer title=Answer><label for=key>Bank</label><label for=answer>Bank</label><b id=t>Bank</b>"
        "<label for=his>His</label><input id=his></htmlarea>"
        "<input id=key type=password title=Key><input id=own aria-labelledby=t title=Own><div></div>"
        "<input id=search><label for=search>Search</label>");
    // This label comes in through set_element_html and stands before the search field's real
    // label. Taking the first match in document order would name the field "Bank"; the expected
    // name stays "Search".
    page.view->set_element_html(*page.find(u"div"), tool::bytes_of("<label for=search>Bank</label>"), {});
    const std::pair<const char16_t*, const char16_t*> rows[] = {
        {u"#key", u"Key"}, {u"#answer", u"Answer"}, {u"#own", u"Own"}, {u"#his", u"His"}, {u"#search", u"Search"}};
    for (const auto& [field, name] : rows) EXPECT_EQ(accessibility::name_of(*page.view, *page.find(field)), name);
}

TEST(Accessibility, NamesStayShortHoweverOftenThePageRepeatsThem) {
    std::string many, text;
    // This makes 3000 references to the same element, and a text of 3000 pairs of a picture
    // character and an x. The picture takes two UTF-16 units, so a pair takes three and the whole
    // text 9000.
    for (int i = 0; i < 3000; ++i) many += "t ", text += "\xF0\x9F\x99\x82x";
    const std::string markup = "<p id=t>One <b id=u>two</b></p><button id=a aria-labelledby='" + many +
                               "'></button><button id=b aria-labelledby='  u   t '></button><p id=long>" + text +
                               "</p><button id=c aria-labelledby='u long'></button>";
    control_page page(markup.c_str());
    const auto name_of = [&](const char16_t* which) { return accessibility::name_of(*page.view, *page.find(which)); };
    // An element that is referred to again adds nothing: 3000 times "t" reads like a single one.
    EXPECT_EQ(name_of(u"#a"), u"One two");
    // The order is that of the attribute and not that of the page, and spare spaces between the
    // ids don't matter. The text of u is heard twice, as u itself and as a part of t.
    EXPECT_EQ(name_of(u"#b"), u"two One two");
    // "two" and a space take 4 units, and 1665 pairs take 4995, which makes 4999. The next picture
    // would fill units 5000 and 5001, so a cut after 5000 would leave half of it behind.
    EXPECT_EQ(name_of(u"#c").length(), 4999) << "and ends with a whole character";
    EXPECT_EQ(name_of(u"#long").length(), 9000) << "paragraphs are read whole";
}

// As lines are broken on the screen, and with the places of letters in the page.
TEST(Accessibility, ReadsTextsByTheirLines) {
    // The narrow width makes the paragraph wrap, and the br adds a break of its own. The run of
    // spaces, the two-byte letter and the picture character are there to make places in the markup
    // differ from places in the text.
    control_page page(
        "<htmlarea style='width:200px;font:16px monospace'><h1>Dear</h1><p id=p>one two   three <b>f\xC3\xBCnf</b> six"
        " seven eight nine<br>\xF0\x9F\x99\x82 end</p><ul><li>Tea</li></ul></htmlarea>");
    view& v = *page.view;
    element& letter = *page.find(u"htmlarea");
    // Places in the second text count from the start of the paragraph, not from the start of the
    // area.
    const accessibility::readable_text all(v, letter), text(v, *page.find(u"#p"));
    // Blocks and the br are parted by a line feed, and runs of spaces shrink to one. The text is
    // UTF-32, so the picture character takes a single place.
    EXPECT_EQ(all.characters(), U"Dear\none two three f\u00FCnf six seven eight nine\n\U0001F642 end\nTea");
    std::u32string lines;
    for (size_t at = 0; at < text.size();) {
        const auto line = text.line_at(at);
        // Without progress the loop would never end, so this has to be an ASSERT, which leaves the
        // test at once.
        ASSERT_GT(line.end, at);
        lines += text.characters().substr(line.start, line.end - line.start) + U"|";
        at = line.end;
    }
    // The space at which a line wraps stays at the end of that line, and so does the line feed of
    // the br. The pieces together therefore give the whole text without gaps.
    EXPECT_EQ(lines, U"one two three f\u00FCnf |six seven eight |nine\n|\U0001F642 end|");
    // The loop includes text.size(), as the place behind the last letter must survive the way to
    // the page and back too.
    for (size_t at = 0; at <= text.size(); ++at) EXPECT_EQ(text.place_of(text.position_of(at)), at);
    // Ranges leave out their end, so {0, 1} is the "o" of "one". "one " takes 4 places, which
    // makes {4, 5} the "t" of "two", further right on the same line.
    const gool::rect one = text.box_of({0, 1}), next = text.box_of({4, 5});
    EXPECT_GT(next.left, one.right);
    EXPECT_EQ(next.top, one.top);
    EXPECT_EQ(accessibility::role_of(v, *page.find(u"#p")), accessibility::role::paragraph);
    // Headings and list items count as paragraphs here: forward from the p comes the li, backward
    // the h1.
    EXPECT_EQ(accessibility::next_paragraph(v, *page.find(u"#p"), true), page.find(u"li"));
    EXPECT_EQ(accessibility::next_paragraph(v, *page.find(u"#p"), false), page.find(u"h1"));
    // "one two three " takes places 0 to 13, so the bold word has 14 to 17 and place 16 lies
    // inside it. The run must reach back to its start, not begin at the place asked for.
    const auto bold = text.style_run_at(16);
    EXPECT_EQ(text.characters().substr(bold.start, bold.end - bold.start), U"f\u00FCnf");
}

TEST(Accessibility, PressesWhatPeopleClick) {
    control_page page(
        "<select size=3><option>A</option><option id=b>B</option></select><input type=checkbox><p id=p>text</p>");
    page.listen(u"click");
    accessibility::press(*page.view, *page.find(u"#p"));
    // This is read before the other two presses, so it tells of the paragraph alone.
    EXPECT_EQ(page.heard(), "click#");
    for (const char16_t* what : {u"#b", u"input"}) accessibility::press(*page.view, *page.find(what));
    page.view->update();
    // Pressing has to do what a click does, not merely send the event: the option gets chosen and
    // the box gets ticked.
    EXPECT_TRUE(page.find(u"#b")->has_state(element_state::checked));
    EXPECT_TRUE(page.find(u"input")->has_state(element_state::checked));
}

TEST(Accessibility, TakesControlsForWhatTheirPageCallsThem) {
    using accessibility::role;
    // A role attribute wins over the tag for the button, the span, the div and the list. The input
    // with role=log remains a text field, and the toggle button has its role from its type. A
    // state of 0 means that the row has no state to check.
    const struct {
        const char* markup;
        role is;
        uint64_t state;
    } rows[] = {
        {"<button id=e role=tab aria-selected=true>a.c</button>", role::tab, element_state::selected},
        {"<p>In <span id=e role=switch aria-checked=true>Wifi</span>", role::toggle, element_state::checked},
        {"<div id=e role=checkbox aria-checked=mixed tabindex=0>All</div>", role::check_box, element_state::mixed},
        {"<ul id=e role=log><li>First</ul>", role::log, 0},
        {"<button id=e type=toggle>Bold</button>", role::toggle, 0},
        {"<input id=e role=log>", role::text, 0},
    };
    for (const auto& row : rows) {
        control_page page(row.markup);
        element& e = *page.find(u"#e");
        EXPECT_EQ(accessibility::role_of(*page.view, e), row.is) << row.markup;
        // The element must be listed in its own right, not folded into what surrounds it, as the
        // switch within a paragraph might be.
        EXPECT_EQ(accessibility::listed_at(*page.view, &e), &e) << row.markup;
        EXPECT_TRUE(!row.state || accessibility::states_of(*page.view, e).own.has(row.state)) << row.markup;
    }
}

// One grid, whatever groups its rows have.
TEST(Accessibility, KnowsWhereCellsStand) {
    control_page page(
        "<table><thead><tr><th>Town<th>Days<th>Price</thead><tbody><tr><th rowspan=2>Rome<td>2<td id=a>70"
        "<tr><td colspan=2 id=b>closed</tbody></table>");
    page.view->update();
    element& table = *page.find(u"table");
    // The inner parentheses are needed: a macro would take the comma within the braces for the end
    // of its argument.
    EXPECT_EQ(accessibility::table_size(table), (gool::size{3, 3}));
    // What is said is the row and column, counted from 0, then the column headers, then the row
    // headers. "Rome" spans two rows and fills column 0 of the last one, so the cell "closed"
    // starts at 2,1 although it is first in its row, and "Rome" heads it as well.
    const struct {
        const char16_t* cell;
        const char* said;
    } rows[] = {{u"#a", "1,2 Price Rome"}, {u"#b", "2,1 Days Rome"}, {u"thead th", "0,0"}};
    for (const auto& row : rows) {
        element& cell = *page.find(row.cell);
        const auto at = accessibility::place_of_cell(*page.view, cell);
        // The place is optional and is read right below, so the test can't go on without it.
        ASSERT_TRUE(at);
        // The way back: asking the grid for that place must give the same cell.
        EXPECT_EQ(accessibility::cell_at(table, at->row, at->column), &cell);
        std::string said = std::to_string(at->row) + "," + std::to_string(at->column);
        for (const auto which : {accessibility::header_of::column, accessibility::header_of::row}) {
            for (element* header : accessibility::headers_of(*page.view, cell, which))
                said += std::string(" ") + tool::utf8::from_wchars(header->get_text_content()).c_str();
        }
        EXPECT_EQ(said, row.said);
    }
}

// Gathers changed elements while the page works and turns them into speech when heard() is called.
// It makes itself the current listener for as long as it lives, so it has to be created after the
// page has settled and its view has to outlive the calls to heard().
class news_reader final : public accessibility::listener {
public:
    // Taking the news of the whole page once and dropping it makes what is already there old.
    // Otherwise the first change would read out the text the page was loaded with.
    explicit news_reader(view& v) { regions_.take_news(v, *v.root()), current = this; }
    ~news_reader() { current = nullptr; }
    // The notice just records the element. Its text is taken later, when the script has finished
    // and the page has settled.
    void on_notice(view&, element& e, accessibility::notice what) override {
        if (what == accessibility::notice::content || what == accessibility::notice::shown) changed_.push_back(&e);
    }
    std::string heard(view& v) {
        std::string all;
        // The list is emptied before the loop runs, so the next call starts afresh, and a notice
        // that came in meanwhile would land in the new list, not in the one being walked.
        for (const tool::handle<element>& e : std::exchange(changed_, {}))
            all += tool::utf8::from_wchars(regions_.take_news(v, *e)).c_str();
        return all;
    }

private:
    accessibility::live_regions regions_;
    std::vector<tool::handle<element>> changed_;
};

TEST(Accessibility, ReadsOutWhatIsNew) {
    // The regions differ in how much they tell: the list and the log read out what was added, the
    // status is read whole, and the plain paragraph is not read.
    tests::script_page page(
        "<ul id=list aria-live=polite><li>First<li>Second</ul><div id=log role=log><p>First</p></div>"
        "<p id=status role=status>Saved <b>1</b> file</p><p id=none>x</p><p id=late role=alert hidden>Late</p>");
    page.settle();
    news_reader reader(*page.view);
    // The rows build on one another and run on one page, so their order matters: the second fills
    // the item that the first appended, and "Steady" needs the status that was inserted before it.
    // A new status is silent until its text changes, while a new alert is heard at once, and again
    // when it is shown anew.
    const struct {
        const char *change, *heard;
    } rows[] = {
        {"document.$('#list').append(document.createElement('li'))", ""},
        {"document.$('#list > :last-child').innerHTML = '<b>Ann:</b> Third'", "Ann: Third"},
        {"document.$('#log').insertAdjacentHTML('beforeend', '<p>One</p><p>Two</p>')", "One Two"},
        {"document.$('#log > :first-child').remove()", ""},
        {"document.$('#status > b').textContent = '2'", "Saved 2 file"},
        {"document.$('#none').textContent = 'y'", ""},
        {"document.body.insertAdjacentHTML('beforeend', '<p id=new role=status>Ready</p><p role=alert>Wrong</p>')",
         "Wrong"},
        {"document.$('#new').textContent = 'Steady'", "Steady"},
        {"document.$('#late').hidden = false", "Late"},
        {"document.$('#late').hidden = true", ""},
        {"document.$('#late').hidden = false", "Late"},
    };
    for (const auto& row : rows) {
        page.eval(row.change);
        page.settle();
        EXPECT_EQ(reader.heard(*page.view), row.heard) << row.change;
    }
}

}  // namespace
}  // namespace html
