// Which style an element gets.
#include "dom/document.h"
#include "dom/element_extras.h"
#include "foundation/text_convert.h"
#include "style/computed_style.h"
#include "style/style_bag.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace {

using html::element;
using tests::laid_out_page;

// Whoever takes a box property from its parent hears of its change, also where it has got its style from another one.
TEST(Cascade, InheritedBoxPropertiesFollowTheParent) {
    // Both b elements have the same markup, parent and rules, so the second can take over the
    // style worked out for the first.
    laid_out_page page(
        "<style>div { border: 1px solid } .wide { border-width: 5px } b { display: block; border: inherit }</style>"
        "<div><b></b></div><p></p><div><b></b></div>");
    // The selector picks the b of the second div, the one after the p. Only that div becomes wide,
    // so the two b elements have to part ways here.
    element* b = page.find(u"p + div > b");
    b->parent()->set_attribute(html::attr::class_, u"wide", page.view.get());
    page.view->update();
    // No rule that matches b itself has changed. The 5px can reach it only through border:
    // inherit, from the parent's new width.
    EXPECT_EQ(b->used_style(*page.view).border_width[0], html::size_v::of(5, html::length_unit::px));
}

// Sheets set up every ::before and ::after of a page, and few of them are to be seen.
TEST(Cascade, MakesPseudoElementsThatCanBeSeen) {
    // A box-sizing alone gives nothing to show, so p must stay without generated elements.
    // Content, a display or any ::marker rule is enough to make them.
    const struct {
        const char* rules;
        bool made;
    } rows[] = {{"*::before { box-sizing: border-box }", false},
                {"p::before { content: 'a' }", true},
                {"p::before { display: block }", true},
                {"p::marker { color: red }", true}};
    for (const auto& row : rows) {
        laid_out_page page(std::string("<style>") + row.rules + "</style><p>text");
        // This tells only whether p has generated elements at all, not which of them were made.
        EXPECT_EQ(page.find(u"p")->generated() != nullptr, row.made) << row.rules;
    }
}

// Sets the dark theme on the root, then asks each element that paints a background of its own for
// enough contrast between that background and its text.
TEST(Cascade, TextCanBeReadInADarkPage) {
    laid_out_page page(
        "<toolbar>a</toolbar><frameset cols=*><p>a</frameset><popup>a</popup><mark>a</mark><input><button>a</button>"
        "<select size=2><option selected>a</select><menu class=popup><li>a</menu><div class=color-selector>a</div>");
    page.view->root()->set_attribute(html::attr::theme, u"dark", page.view.get());
    page.view->update();
    // A weighted mean on a scale of 0 to 255, with green counting most. White gives 255, pure red
    // 76 and pure blue 25, so the 120 asked for below is nearly half the scale.
    const auto brightness = [](html::color_v color) {
        const gool::color c = color.to_color();
        return (3 * c.red() + 6 * c.green() + c.blue()) / 10;
    };
    int painted = 0;
    for (const auto& e : page.view->root()->select_all(u"*")) {
        const html::style& s = e->used_style(*page.view);
        // A transparent background shows whatever lies behind the element, so there is no pair of
        // colours on this element to compare.
        if (s.background_color.is_transparent()) continue;
        EXPECT_GT(std::abs(brightness(s.color) - brightness(s.background_color)), 120) << e->debug_name().view();
        ++painted;
    }
    // Without this count the test would pass even if no element painted a background and the loop
    // had skipped them all.
    EXPECT_GT(painted, 8);
}

// Whatever the built-in sheet says of a control.
TEST(Cascade, ShowsNothingOfWhatIsHidden) {
    // Each of the 28 tags meets each of the 29 attributes below, 812 pages in all, whether or not
    // the pair makes sense in real markup. A new entry in one list multiplies with the whole other
    // list.
    const char* const tags[] = {"input",    "widget",   "button",   "select",     "frame",  "iframe",   "textarea",
                                "htmlarea", "terminal", "menu",     "plaintext",  "popup",  "frameset", "pageframe",
                                "progress", "meter",    "fieldset", "optgroup",   "option", "toolbar",  "summary",
                                "details",  "video",    "canvas",   "scrollable", "output", "label",    "div"};
    const char* const kinds[] = {"",
                                 "size=5",
                                 "multiple",
                                 "class=bar",
                                 "type=calendar",
                                 "type=date",
                                 "type=time",
                                 "type=masked",
                                 "type=number",
                                 "type=file",
                                 "type=checkbox",
                                 "type=switch",
                                 "type=toggle",
                                 "type=range",
                                 "type=vslider",
                                 "type=hscrollbar",
                                 "type=vscrollbar",
                                 "type=progress",
                                 "type=pager",
                                 "type=menu",
                                 "type=selector",
                                 "type=select",
                                 "type=select-checkmarks",
                                 "type=dropdown-multi-select",
                                 "type=tree",
                                 "type=tree-view",
                                 "type=virtual-list",
                                 "type=plaintext",
                                 "type=htmlarea"};
    for (const char* tag : tags) {
        for (const char* kind : kinds) {
            // All pairs run through the same three checks, so a failure needs the markup with it
            // to tell which one broke.
            SCOPED_TRACE(std::string("<") + tag + " " + kind + ">");
            laid_out_page page(std::string("<style>.seen { display: block }</style><") + tag + " id=it " + kind +
                               "></" + tag + ">");
            html::view& v = *page.view;
            element& e = *page.find(u"#it");
            // Updates the view before reading, so each call sees the attributes set just before
            // it. The int lets the result be compared with the display constants.
            auto display = [&] { return v.update(), int(e.used_style(v).display); };
            // The usual display differs from tag to tag, so it is read from the page and not
            // written down here. It has to be taken before hidden is first set.
            const auto usual = display();
            e.set_attribute(html::attr::hidden, {}, &v);
            EXPECT_EQ(display(), html::display::none);
            e.remove_attribute(html::attr::hidden, &v);
            EXPECT_EQ(display(), usual);
            // Hidden is set once more and stays on. The page's own .seen rule has to win over it,
            // which shows that hidden is no stronger than a page's rule.
            e.set_attribute(html::attr::hidden, {}, &v);
            e.set_attribute(html::attr::class_, u"seen", &v);
            EXPECT_EQ(display(), html::display::block) << "as its page wants";
        }
    }
}

// Layout puts the text beside a block into an anonymous one, and nested boxes into the paragraph around them.
TEST(Cascade, FollowsTheTreeOnceItIsLaidOut) {
    laid_out_page page(
        "<style>div > b { color: red } i { color: blue } button { color: inherit }</style>"
        "<div><p>block</p>text <b>bold</b> <i><button>inline</button></i></div>");
    // If matching went by the laid-out tree, b would no longer be a child of div and would lose
    // its red, and button would inherit from the paragraph and not from the blue i.
    for (const char16_t* name : {u"b", u"button"}) {
        element* e = page.find(name);
        // Holding the handle keeps the earlier style alive through restyle_now, so the comparison
        // below is with a style that still exists.
        tool::handle<const html::style> before = e->used_style_handle();
        e->restyle_now(*page.view);
        EXPECT_EQ(e->used_style_handle(), before) << e->debug_name().view();
    }
}

// Attributes that are styles stand below every rule.
TEST(Cascade, ReadsAttributes) {
    // The second rect has both the attribute and a rule for fill, and the rule must win. The first
    // has the attribute alone and keeps its red.
    laid_out_page page(
        "<style>rect.blue { fill: blue }</style>"
        "<table width=50% cellpadding=4 border=2><th align=right>"
        "<svg><rect fill=red /><rect class=blue fill=red /></svg>");
    // The table's cellpadding and border are looked for on its th, since they style the cells.
    // Values are in the form the style writes them, so a width of 50% reads as 0.5*.
    const struct {
        const char16_t* element;
        const char* property;
        const char* value;
    } rows[] = {
        {u"table", "width", "0.5*"},    {u"th", "padding-left", "4dip"}, {u"th", "border-top-width", "2dip"},
        {u"th", "text-align", "right"}, {u"rect", "fill", "red"},        {u"rect.blue", "fill", "blue"},
    };
    for (const auto& row : rows) {
        const html::style& s = page.find(row.element)->used_style(*page.view);
        tool::value read = s.get_property_value(html::css_property::id_of_name(row.property));
        EXPECT_EQ(tool::utf8::from_wchars(read.to_css_string()).view(), row.value) << row.property;
    }
}

// Seen as a child of p, the ::before would fit p > :not(i), and as its first child also p
// :first-child. Neither may reach it.
TEST(Cascade, OnlyItsOwnSelectorsStyleGeneratedContent) {
    laid_out_page page("<style>p > :not(i), p :first-child { z-index: 1 } p::before { content: 'x' }</style><p><b>y");
    const element* p = page.find(u"p");
    // That b gets the z-index proves the rules were read and do match, so the unset value below is
    // not just the result of a dropped rule.
    EXPECT_EQ(int(p->first_element()->used_style(*page.view).z_index), 1);
    // The content in the p::before rule is what makes this element exist. Without it there would
    // be no before to look at.
    EXPECT_FALSE(p->generated()->before->used_style(*page.view).z_index.is_set());
}

// The direction comes down as a state, which selectors see.
TEST(Cascade, CountsPlacesAmongSiblings) {
    using html::tag::p;
    // These lambdas capture nothing, which lets them be stored as plain function pointers in the
    // table.
    const auto is_p = [](const element& e) { return e.tag == p; };
    const auto is_x = [](const element& e) { return e.get_attribute(html::attr::class_) == u"x"; };
    const struct {
        const char* selector;
        bool (*counts)(const element&);
        bool from_end;
    } rows[] = {{"p:nth-of-type(3n)", is_p, false},
                {"p:nth-last-of-type(3n)", is_p, true},
                {":nth-child(3n of .x)", is_x, false},
                {":nth-last-child(3n of .x)", is_x, true}};
    for (const auto& row : rows) {
        std::string markup = std::string("<style>div > ") + row.selector + " { color: #f00 }</style>";
        for (const char* div : {"<div>", "</div><div>"}) {
            markup += div;
            // Of the 50 children, 33 are plain p. The 17 at multiples of 3 carry class x: 9 p at
            // even i and 8 b at odd i. So 42 elements count as p and 17 as .x, and neither group
            // is evenly spread.
            for (int i = 0; i < 50; ++i) markup += i % 3 ? "<p></p>" : i % 2 ? "<b class=x></b>" : "<p class=x></p>";
        }
        laid_out_page page(markup);
        // Each round checks the places and then takes one counted element out of each div, so the
        // next round finds the later or earlier siblings moved by one.
        for (int round = 0; round < 3; ++round) {
            for (const auto& parent : page.view->root()->select_all(u"div")) {
                tool::array<element*> counted;
                for (element* e = parent->first_element(); e; e = e->next_element()) {
                    if (row.counts(*e)) counted.push(e);
                }
                for (int i = 0; i < counted.size(); ++i) {
                    // Places start at 1. With 42 counted, the first is place 1 from the start and
                    // place 42 from the end.
                    const int place = row.from_end ? counted.size() - i : i + 1;
                    const bool is_red = counted[i]->used_style(*page.view).color.to_color().red() == 255;
                    EXPECT_EQ(is_red, place % 3 == 0) << row.selector << " " << place;
                }
                // The divisor grows with the round, so the gap opens at a different spot each
                // time: for p at index 21 of 42, then 13 of 41, then 10 of 40.
                counted[counted.size() / (round + 2)]->remove(true, page.view.get());
            }
            page.view->update();
        }
    }
}

TEST(Cascade, WritingFollowsTheDirAttribute) {
    laid_out_page page("<style>:rtl { color: red }</style><div dir=rtl><b>text</b></div>");
    element *div = page.find(u"div"), *b = page.find(u"b");
    // Writes direction and colour for div and then b, with 1 for right to left. The b has no dir
    // of its own, so its half shows what comes down from the div.
    auto directions = [&] {
        page.view->update();
        std::string all;
        for (element* e : {div, b}) {
            const html::style& s = e->used_style(*page.view);
            tool::value color = s.get_property_value(int(html::css_property_id::color));
            all += std::to_string(s.direction.or_default()) + " " +
                   tool::utf8::from_wchars(color.to_css_string()).c_str() + " ";
        }
        return all;
    };
    EXPECT_EQ(directions(), "1 red 1 red ");
    div->set_attribute(html::attr::dir, u"ltr", page.view.get());
    EXPECT_EQ(directions(), "0 windowtext 0 windowtext ");
    div->set_attribute(html::attr::dir, u"rtl", page.view.get());
    EXPECT_EQ(directions(), "1 red 1 red ");
    // Removal starts from rtl on purpose: from ltr the expected text would be the same even if
    // removing the attribute did nothing.
    div->remove_attribute(html::attr::dir, page.view.get());
    EXPECT_EQ(directions(), "0 windowtext 0 windowtext ");
}

TEST(Cascade, AutomaticDirectionsFollowTheText) {
    laid_out_page page("<p dir=auto><b>one</b></p><input dir=auto value=one>");
    html::view& v = *page.view;
    auto directions = [&] {
        v.update();
        return std::pair(page.find(u"p")->used_style(v).direction == html::direction::rtl,
                         page.find(u"input")->used_style(v).direction == html::direction::rtl);
    };
    EXPECT_EQ(directions(), std::pair(false, false));
    // Both directions start out left to right, so the first pass has to turn them and the second
    // has to turn them back.
    for (const bool is_rtl : {true, false}) {
        const tool::ustring text = is_rtl ? u"שלום" : u"two";
        // The text changes inside b, while dir=auto stands on the p around it, so the change has
        // to be noticed further up. The input takes its direction from its value.
        page.find(u"b")->set_text(text, &v);
        page.find(u"input")->set_value(&v, text);
        EXPECT_EQ(directions(), std::pair(is_rtl, is_rtl));
    }
}

TEST(Cascade, StylesLetGoOfWhatIsTakenBack) {
    tool::handle<html::style_prop_map> own = new html::style_prop_map;
    auto kept = [&] {
        // Starting values that no row sets. A getter leaves its argument alone when the property
        // is absent, so "other 7 7" means that none of the three is held.
        tool::string set = "other";
        int isolate = 7, appearance = 7;
        own->get_style_set(set), own->get_content_isolate(isolate), own->get_appearance(appearance);
        return std::string(set.view()) + " " + std::to_string(isolate) + " " + std::to_string(appearance);
    };
    const struct {
        html::css_property_id property;
        const char16_t* value;
    } rows[] = {{html::css_property_id::style_set, u"mine"},
                {html::css_property_id::content_isolate, u"isolate"},
                {html::css_property_id::appearance, u"none"}};
    for (const auto& row : rows) own->add_declaration(int(row.property), tool::value(row.value));
    EXPECT_EQ(kept(), "mine 1 1");
    // An empty value takes the declaration back, and the true result reports that something
    // changed.
    for (const auto& row : rows) EXPECT_TRUE(own->add_declaration(int(row.property), {}));
    EXPECT_EQ(kept(), "other 7 7");
    // The entries themselves must be gone, not merely hold empty values.
    EXPECT_TRUE(own->declarations.is_empty());
}

}  // namespace
