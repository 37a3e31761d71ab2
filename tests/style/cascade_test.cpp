// Which style an element gets, and how few elements are asked for it.
#include "dom/document.h"
#include "dom/element_extras.h"
#include "foundation/text_convert.h"
#include "source_folder.h"
#include "style/cascade_cache.h"
#include "style/computed_style.h"
#include "style/style_bag.h"
#include "style/style_computation.h"
#include "style/twin_styles.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <list>

namespace {

using html::element;
using tests::laid_out_page;

std::string read_file(const std::string& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::string components_page() {
    return "<style>" + read_file(WEB_SHEETS "/dist/css/bootstrap.css") + "</style>" +
           read_file(SOURCE_FOLDER "/tests/style/components.html");
}

std::vector<tool::handle<const html::style>> styles_of(laid_out_page& page) {
    std::vector<tool::handle<const html::style>> styles;
    for (const auto& e : page.view->root()->select_all(u"*")) {
        e->used_style(*page.view);
        styles.push_back(e->used_style_handle());
    }
    return styles;
}

TEST(Cascade, IsTheSameWithoutTheIndex) {
    laid_out_page page(components_page());
    html::document& root = *page.view->root();
    auto indexed = styles_of(page);
    ASSERT_GT(indexed.size(), 100u);
    root.styles().make_index(false);
    root.styles().master().make_index(false);
    root.reset_subtree_style();
    auto plain = styles_of(page);
    root.styles().master().make_index();
    int i = 0;
    for (const auto& e : root.select_all(u"*")) {
        EXPECT_TRUE(plain[i]->equals(*indexed[i])) << e->debug_name().view();
        ++i;
    }
}

TEST(Cascade, EqualSiblingsShareOneStyle) {
    const struct {
        const char* rules;
        bool shared;
    } rows[] = {
        {"li { color: red }", true},        {"li:hover { color: red }", true}, {"li:first-child { color: red }", false},
        {"li:empty { color: red }", false}, {"li + li { color: red }", false}, {"li { width: attr(w) } ", true}};
    for (const auto& row : rows) {
        laid_out_page page(std::string("<style>") + row.rules + "</style><ul><li class=a><li class=a>text");
        element *first = page.find(u"li"), *second = first->next_element();
        EXPECT_EQ(first->used_style_handle() == second->used_style_handle(), row.shared) << row.rules;
        // The second one follows its states as the first does.
        EXPECT_EQ(first->state_dependency(), second->state_dependency()) << row.rules;
    }
}

// Without asking the rules again.
TEST(Cascade, TwinsHaveOneStyle) {
    const char* table =
        "<table><tr><td><a href=1></a></td><td class=b></td></tr><tr><td><a href=2></a></td><td class='b c'></td></tr>"
        "</table>";
    const struct {
        const char* rules;
        const char16_t* element;
        bool has_twin;
    } rows[] = {{"a { color: red }", u"tr + tr a", true},
                {".b { color: red }", u"tr + tr .b", true},
                {"tr:first-child a { color: red }", u"tr + tr a", false},
                {"tr + tr a { color: red }", u"tr + tr a", false},
                {"td:has-child { color: red }", u".b", true},
                {"a[href='1'] { color: red }", u"tr + tr a", false},
                {".c { color: red }", u".c", false},
                {"p + * { color: red }", u"tr + tr .b", true},
                {"td + * { color: red }", u"tr + tr .b", false}};
    for (const auto& row : rows) {
        // Another element may have come to the place where a twin is looked for, but hardly in all three pages.
        std::list<laid_out_page> pages;
        bool has_twin = false;
        while (!has_twin && pages.size() < 3) {
            html::document& page =
                *pages.emplace_back(std::string("<style>") + row.rules + "</style>" + table).view->root();
            tool::handle<element> e = page.select_first(row.element);
            tool::handle<const html::style> resolved = e->used_style_handle();
            e->reset_style();
            tool::handle<const html::style> twins = html::style_of_twin(page, *e);
            if (twins) EXPECT_EQ(twins, resolved) << row.rules;
            has_twin = bool(twins);
        }
        EXPECT_EQ(has_twin, row.has_twin) << row.rules;
    }
}

// Whatever the rules are and the tree is, each element has the style that they give to it alone.
TEST(Cascade, SharesOnlyWhatIsTheSame) {
    unsigned seed = 1;
    auto next = [&seed](size_t count) { return size_t((seed = seed * 1103515245 + 12345) >> 16 & 0x7FFF) % count; };
    const char* const compounds[] = {"b",           "i",          ".x",           ".y",          "*",
                                     "b.x",         "[t]",        ":first-child", ":last-child", ":nth-child(2)",
                                     ":empty",      ":has-child", ":disabled",    ":not(.x)",    ":not(:first-child)",
                                     ":only-child", ":rtl",       "[title=a]",    "[class]"};
    const char* const combinators[] = {" ", " ", " > ", " + ", " ~ "};
    const char* const bodies[] = {"width: %dpx",     "letter-spacing: 0.%dem", "--v: %dpx",        "border: inherit",
                                  "width: var(--v)", "border: %dpx solid",     "font-size: 1.%dem"};
    const char* const tags[] = {"<b>",         "<b class=x>",  "<i>",         "<i class='x y'>",
                                "<b t=1>",     "<i disabled>", "<b dir=rtl>", "<b style='width:3px'>",
                                "<b title=a>", "<b title=b>",  "<b id=c>"};
    for (int round = 0; round < 100; ++round) {
        std::string page_text = "<style>b, i { display: block }";
        for (int rule = 0; rule < 6; ++rule) {
            for (size_t parts = next(3) + 1; parts--;)
                page_text += std::string(compounds[next(std::size(compounds))]) +
                             (parts ? combinators[next(std::size(combinators))] : " {");
            page_text += std::string(tool::format(bodies[next(std::size(bodies))], int(next(9)) + 1).view()) + "}";
        }
        page_text += "</style>";
        auto add = [&](int depth, auto&& self) -> void {
            for (size_t count = next(4) + (depth == 3); count--;) {
                const char* tag = tags[next(std::size(tags))];
                page_text += tag;
                if (depth) self(depth - 1, self);
                page_text += tag[1] == 'b' ? "</b>" : "</i>";
            }
        };
        add(3, add);
        laid_out_page page(page_text);
        page.view->set_animations_enabled(false);
        html::document& root = *page.view->root();
        auto all = root.select_all(u"*");
        for (int change = 0; change < 4; ++change) {
            for (const auto& e : all) {
                tool::handle<const html::style> shared = (e->used_style(*page.view), e->used_style_handle());
                root.styles().cascades().clear();
                EXPECT_TRUE(shared->equals(*html::compute_style(*page.view, root, *e)))
                    << e->debug_name().view() << " after " << change << " changes in " << page_text;
            }
            element& changed = *all[int(next(size_t(all.size())))];
            switch (next(4)) {
                case 0: changed.set_attribute(html::attr::class_, next(2) ? u"x" : u"y", page.view.get()); break;
                case 1: changed.set_attribute(html::attr::id_of_name("t"), u"1", page.view.get()); break;
                case 2: changed.remove_attribute(html::attr::dir, page.view.get()); break;
                case 3: changed.set_state(page.view.get(), html::element_state::disabled); break;
            }
            page.view->update();
        }
    }
}

// Whoever takes a box property from its parent hears of its change, also where it has got its style from another one.
TEST(Cascade, InheritedBoxPropertiesFollowTheParent) {
    laid_out_page page(
        "<style>div { border: 1px solid } .wide { border-width: 5px } b { display: block; border: inherit }</style>"
        "<div><b></b></div><p></p><div><b></b></div>");
    element* b = page.find(u"p + div > b");
    b->parent()->set_attribute(html::attr::class_, u"wide", page.view.get());
    page.view->update();
    EXPECT_EQ(b->used_style(*page.view).border_width[0], html::size_v::of(5, html::length_unit::px));
}

// Elements with the same rules share a style that names variables, unless somebody answers for one of them.
TEST(Cascade, SharesStylesWithVariables) {
    struct wide final : html::ctl {
        tool::string name() const override { return "wide"; }
        bool get_variable(html::view&, element&, int name, tool::value& out) override {
            if (name != html::attr::id_of_name("size")) return false;
            out = tool::value::make_length(int(html::length_unit::px), 9);
            return true;
        }
    };
    laid_out_page page(
        "<style>b { width: var(--size, 5px) }</style>"
        "<div><b></b><i></i><b></b></div><div><b></b></div>");
    auto all = page.view->root()->select_all(u"b");
    EXPECT_EQ(all[0]->used_style_handle(), all[1]->used_style_handle());
    EXPECT_EQ(all[0]->used_style_handle(), all[2]->used_style_handle());
    all[2]->parent()->attach_behavior(*page.view, new wide);
    page.view->root()->reset_subtree_style();
    EXPECT_EQ(all[0]->used_style(*page.view).width, html::size_v::of(5, html::length_unit::px));
    EXPECT_EQ(all[2]->used_style(*page.view).width, html::size_v::of(9, html::length_unit::px));
}

// Sheets set up every ::before and ::after of a page, and few of them are to be seen.
TEST(Cascade, MakesPseudoElementsThatCanBeSeen) {
    const struct {
        const char* rules;
        bool made;
    } rows[] = {{"*::before { box-sizing: border-box }", false},
                {"p::before { content: 'a' }", true},
                {"p::before { display: block }", true},
                {"p::marker { color: red }", true}};
    for (const auto& row : rows) {
        laid_out_page page(std::string("<style>") + row.rules + "</style><p>text");
        EXPECT_EQ(page.find(u"p")->generated() != nullptr, row.made) << row.rules;
    }
}

TEST(Cascade, TextCanBeReadInADarkPage) {
    laid_out_page page(
        "<toolbar>a</toolbar><frameset cols=*><p>a</frameset><popup>a</popup><mark>a</mark><input><button>a</button>"
        "<select size=2><option selected>a</select><menu class=popup><li>a</menu><div class=color-selector>a</div>");
    page.view->root()->set_attribute(html::attr::theme, u"dark", page.view.get());
    page.view->update();
    const auto brightness = [](html::color_v color) {
        const gool::color c = color.to_color();
        return (3 * c.red() + 6 * c.green() + c.blue()) / 10;
    };
    int painted = 0;
    for (const auto& e : page.view->root()->select_all(u"*")) {
        const html::style& s = e->used_style(*page.view);
        if (s.background_color.is_transparent()) continue;
        EXPECT_GT(std::abs(brightness(s.color) - brightness(s.background_color)), 120) << e->debug_name().view();
        ++painted;
    }
    EXPECT_GT(painted, 8);
}

// Whatever the built-in sheet says of a control.
TEST(Cascade, ShowsNothingOfWhatIsHidden) {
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
            SCOPED_TRACE(std::string("<") + tag + " " + kind + ">");
            laid_out_page page(std::string("<style>.seen { display: block }</style><") + tag + " id=it " + kind +
                               "></" + tag + ">");
            html::view& v = *page.view;
            element& e = *page.find(u"#it");
            auto display = [&] { return v.update(), int(e.used_style(v).display); };
            const auto usual = display();
            e.set_attribute(html::attr::hidden, {}, &v);
            EXPECT_EQ(display(), html::display::none);
            e.remove_attribute(html::attr::hidden, &v);
            EXPECT_EQ(display(), usual);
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
    for (const char16_t* name : {u"b", u"button"}) {
        element* e = page.find(name);
        tool::handle<const html::style> before = e->used_style_handle();
        e->restyle_now(*page.view);
        EXPECT_EQ(e->used_style_handle(), before) << e->debug_name().view();
    }
}

// Attributes that are styles stand below every rule.
TEST(Cascade, ReadsAttributes) {
    laid_out_page page(
        "<style>rect.blue { fill: blue }</style>"
        "<table width=50% cellpadding=4 border=2><th align=right>"
        "<svg><rect fill=red /><rect class=blue fill=red /></svg>");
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

TEST(Cascade, OnlyItsOwnSelectorsStyleGeneratedContent) {
    laid_out_page page("<style>p > :not(i), p :first-child { z-index: 1 } p::before { content: 'x' }</style><p><b>y");
    const element* p = page.find(u"p");
    EXPECT_EQ(int(p->first_element()->used_style(*page.view).z_index), 1);
    EXPECT_FALSE(p->generated()->before->used_style(*page.view).z_index.is_set());
}

// A change drops the styles that the rules say it can touch, and no others.
TEST(Cascade, AChangeReachesWhomTheRulesName) {
    const struct {
        const char *rules, *touched;
    } rows[] = {
        {"i { color: red }", ""},
        {".on { color: red }", "#a "},
        {"p:not(.on) { color: red }", "#a "},
        {".on b { color: red }", "#b #c "},
        {".on > :hover { color: red }", "#b #i #c "},
        {".on + p { color: red }", "#d "},
        {".on ~ p > b { color: red }", "#e #g "},
        {".on + p + p { color: red }", "#d #f "},
        {"p:has(.on) + p > b { color: red }", "#b #c #e #g "},
        {"[class] { color: red }", "#a "},
        {"p::before { content: attr(class) }", "#a "},
        {"@set s { .on b { color: red } }  p { style-set: s }", "#b #c "},
    };
    for (const auto& row : rows) {
        laid_out_page page(std::string("<style>") + row.rules +
                           "</style><p id=a><b id=b></b><i id=i><b id=c></b></i></p>"
                           "<p id=d><b id=e></b></p><p id=f><b id=g></b></p>");
        page.find(u"#a")->set_attribute(html::attr::class_, u"on", page.view.get());
        std::string touched;
        for (const auto& e : page.view->root()->select_all(u"[id]")) {
            if (!e->has_style())
                touched += "#" + std::string(tool::utf8::from_wchars(e->get_attribute(html::attr::id)).view()) + " ";
        }
        EXPECT_EQ(touched, row.touched) << row.rules;
    }
}

// What was found out about many siblings is for as long as they stay as they are.
TEST(Cascade, SeesWhatChangesInALongList) {
    std::string list = "<style>:checked ~ p { z-index: 1 } [title] ~ p { order: 1 } p:empty ~ p { zoom: 2 }</style>";
    for (int i = 0; i < 40; ++i) list += "<p>x</p>";
    laid_out_page page(list);
    element& first = *page.find(u"p");
    const auto last = [&] {
        page.view->update();
        const html::style& s = page.view->root()->select_all(u"p").back()->used_style(*page.view);
        return std::pair(s.z_index.is_set(), s.zoom.is_set());
    };
    EXPECT_EQ(last(), std::pair(false, false));
    first.set_state(page.view.get(), html::element_state::checked);
    EXPECT_EQ(last(), std::pair(true, false));
    first.clear_state(page.view.get(), html::element_state::checked);
    first.set_text(u"", page.view.get());
    EXPECT_EQ(last(), std::pair(false, true));
}

// Who asks for others that ask for others again finds their answers: this would take minutes otherwise.
TEST(Cascade, SearchesALongListOnce) {
    const struct {
        const char* selector;
        int before, now;  // how many it is about: one in the middle has a title, and then also the last
    } rows[] = {{"p:has(~ [title])", 1500, 1999},         {"p:has(~ p:has(~ [title]))", 1499, 1998},
                {"p:has(~ [title] ~ p)", 1999, 1999},     {"p:has(~ :nth-child(3 of p:not([title])))", 2, 2},
                {"p:nth-last-child(2 of [title])", 0, 1}, {"body:has([title]:last-child) p", 0, 2000}};
    for (const auto& row : rows) {
        std::string list = std::string("<style>") + row.selector + " { z-index: 1 }</style><body>";
        for (int i = 0; i < 2000; ++i) list += i == 1500 ? "<p title=x></p>" : "<p></p>";
        laid_out_page page(list);
        const auto all = page.view->root()->select_all(u"p");
        const auto count = [&] {
            page.view->update();
            return std::count_if(all.begin(), all.end(),
                                 [&](const auto& p) { return p->used_style(*page.view).z_index.is_set(); });
        };
        EXPECT_EQ(count(), row.before) << row.selector;
        all.back()->set_attribute(html::attr::title, u"x", page.view.get());
        EXPECT_EQ(count(), row.now) << row.selector;
        EXPECT_EQ(page.view->root()->select_all(tool::utf8::to_wide_string(row.selector)).size(), row.now);
    }
}

TEST(Cascade, SeesWhoMovesInALongList) {
    std::string list = "<style>i ~ p { z-index: 1 }</style><body><i>x</i>";
    for (int i = 0; i < 40; ++i) list += "<p>x</p>";
    laid_out_page page(list);
    element& body = *page.find(u"body");
    const tool::handle<element> one = page.view->root()->select_all(u"p")[10];
    EXPECT_TRUE(one->used_style(*page.view).z_index.is_set());
    tool::array<tool::handle<html::node>> order(body.children());
    std::reverse(order.begin(), order.end());
    EXPECT_TRUE(body.arrange_children(order, page.view.get()));
    EXPECT_FALSE(one->used_style(*page.view).z_index.is_set());
}

// Whatever classes come and go, and wherever elements move, the styles are those that the page would get anew.
TEST(Cascade, KeepsUpWithChanges) {
    laid_out_page page(components_page());
    page.view->set_animations_enabled(false);
    html::document& root = *page.view->root();
    auto all = root.select_all(u"body *");
    unsigned seed = 1;
    auto next = [&seed](int count) { return int((seed = seed * 1103515245 + 12345) >> 16 & 0x7FFF) % count; };
    for (int round = 0; round < 20; ++round) {
        for (int change = 0; change < 3; ++change) {
            // The classes of one element go to another.
            tool::ustring classes = all[next(all.size())]->get_attribute(html::attr::class_);
            all[next(all.size())]->set_attribute(html::attr::class_, classes, page.view.get());
        }
        tool::handle<element> moved = all[next(all.size())];
        all[next(all.size())]->append_child(moved, page.view.get());
        page.view->update();
        auto kept = styles_of(page);
        root.reset_subtree_style();
        auto fresh = styles_of(page);
        int i = 0;
        for (const auto& e : root.select_all(u"*")) {
            EXPECT_TRUE(kept[i]->equals(*fresh[i])) << round << " " << e->debug_name().view();
            ++i;
        }
    }
}

// Rules with ":has()" are found by the names that stand in an element, once there are many of a kind.
TEST(Cascade, FindsRulesByWhatElementsContain) {
    std::string markup = "<style>";
    for (const char* rule :
         {"p:has(.n%d) { z-index: %d }", ":has(> .n%d) { order: %d }", "div:has(.m1, .n%d) b { width: %dpx }",
          "p:has(> b.n%d) + p > b { height: %dpx }", ".c:has(b .n%d)::before { content: 'x'; width: %dpx }",
          "p:has(.n%d):not(:has(.m1)) { zoom: %d }", "div:has(p:has(.n%d)) > p { left: %dpx }"}) {
        for (int i = 0; i < 24; ++i) markup += tool::format(rule, i, i + 1).c_str();
    }
    markup += "</style>";
    const char* const tags[] = {"div", "p class=c", "b", "b class=m1"};
    unsigned seed = 1;
    auto next = [&seed](int count) { return int((seed = seed * 1103515245 + 12345) >> 16 & 0x7FFF) % count; };
    for (int i = 0; i < 40; ++i)
        markup += tool::format("<div><%s><b><b class=n%d></b></b></div>", tags[next(4)], next(40)).c_str();
    laid_out_page page(markup);
    html::document& root = *page.view->root();
    const auto all = root.select_all(u"body *");
    for (int round = 0; round < 4; ++round) {
        const auto found = styles_of(page);
        root.styles().make_index(false);
        root.reset_subtree_style();
        const auto plain = styles_of(page);
        root.styles().make_index();
        int i = 0;
        for (const auto& e : root.select_all(u"*")) {
            EXPECT_TRUE(found[i]->equals(*plain[i])) << round << " " << e->debug_name().view();
            ++i;
        }
        root.reset_subtree_style();
        page.view->update();
        all[next(all.size())]->set_attribute(html::attr::class_, tool::wformat("n%d", next(24)), page.view.get());
        all[next(all.size())]->append_child(all[next(all.size())], page.view.get());
        page.view->update();
    }
}

// The direction comes down as a state, which selectors see.
TEST(Cascade, CountsPlacesAmongSiblings) {
    using html::tag::p;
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
            for (int i = 0; i < 50; ++i) markup += i % 3 ? "<p></p>" : i % 2 ? "<b class=x></b>" : "<p class=x></p>";
        }
        laid_out_page page(markup);
        for (int round = 0; round < 3; ++round) {
            for (const auto& parent : page.view->root()->select_all(u"div")) {
                tool::array<element*> counted;
                for (element* e = parent->first_element(); e; e = e->next_element()) {
                    if (row.counts(*e)) counted.push(e);
                }
                for (int i = 0; i < counted.size(); ++i) {
                    const int place = row.from_end ? counted.size() - i : i + 1;
                    const bool is_red = counted[i]->used_style(*page.view).color.to_color().red() == 255;
                    EXPECT_EQ(is_red, place % 3 == 0) << row.selector << " " << place;
                }
                counted[counted.size() / (round + 2)]->remove(true, page.view.get());
            }
            page.view->update();
        }
    }
}

TEST(Cascade, WritingFollowsTheDirAttribute) {
    laid_out_page page("<style>:rtl { color: red }</style><div dir=rtl><b>text</b></div>");
    element *div = page.find(u"div"), *b = page.find(u"b");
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
    for (const bool is_rtl : {true, false}) {
        const tool::ustring text = is_rtl ? u"שלום" : u"two";
        page.find(u"b")->set_text(text, &v);
        page.find(u"input")->set_value(&v, text);
        EXPECT_EQ(directions(), std::pair(is_rtl, is_rtl));
    }
}

// What generated pages write into each element costs them one style, until a script changes one of them.
TEST(Cascade, EqualStyleAttributesShareOneStyle) {
    laid_out_page page(
        "<p style='--w: 5px; width: 9px'></p><i></i><p style='--w: 5px; width: 9px'></p><i></i><p style='--w: 6px; "
        "width: 9px'></p>");
    auto all = page.view->root()->select_all(u"p");
    EXPECT_EQ(all[0]->used_style_handle(), all[1]->used_style_handle());
    EXPECT_NE(all[0]->used_style_handle(), all[2]->used_style_handle());
    all[1]->edit_runtime_style(page.view.get(), [](html::style_prop_map& own) {
        return own.add_declaration(int(html::css_property_id::width), tool::value(7));
    });
    EXPECT_EQ(all[1]->used_style(*page.view).width.number(), 7);
    all[0]->restyle_now(*page.view);
    EXPECT_EQ(all[0]->used_style(*page.view).width.number(), 9);
}

TEST(Cascade, StylesLetGoOfWhatIsTakenBack) {
    tool::handle<html::style_prop_map> own = new html::style_prop_map;
    auto kept = [&] {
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
    for (const auto& row : rows) EXPECT_TRUE(own->add_declaration(int(row.property), {}));
    EXPECT_EQ(kept(), "other 7 7");
    EXPECT_TRUE(own->declarations.is_empty());
}

}  // namespace
