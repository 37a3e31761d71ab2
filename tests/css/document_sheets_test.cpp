// Sheets as a document reads them: with its media, and the built-in sheet behind it.
#include "css/css_parser.h"
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "platform/application.h"
#include "style/animation/keyframes.h"
#include "style/evaluation_context.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace {

using html::document;

tool::handle<document> page_with(tool::wchars text, const tool::ustring& media = {}) {
    tool::handle<document> page = new document("http://h/p.htm");
    html::sheet_source source;
    source.url = "http://h/s.css";
    source.media = media;
    html::parse_style_sheet(page->styles(), *page, source, text);
    return page;
}

// The selectors of the rules that hold now, in the order in which they apply.
std::string active(document& page, const html::style_bag& bag) {
    std::string text;
    for (const auto& rule : bag.rules()) {
        if (rule->condition && !rule->condition->evaluate(page)) continue;
        text += tool::utf8::from_wchars(rule->selector_text).view();
        text += ' ';
    }
    return text;
}

TEST(DocumentSheets, SupportsAsksTheProperties) {
    auto page = page_with(
        uR"(
        @supports (display: flex) { a {} }
        @supports (foo: bar) { no {} }
        @supports not (foo: bar) { b {} }
        @supports ((display: block) and (not (display: nonsense))) or (foo: bar) { c {} }
        @supports (display: block) and (foo: bar) { no {} }
        @supports (--x: y) { d {} }
        @supports (display) { no {} }
        e {}
    )");
    EXPECT_EQ(active(*page, page->styles()), "a b c d e ");
    EXPECT_TRUE(html::supports_condition(*page, u"(display: flex) and (not (foo: bar))"));
    EXPECT_FALSE(html::supports_condition(*page, u"(display: flex) }"));
}

// Documents without a view see the media variables of the application.
void set_medium(document& page, const char16_t* name, tool::value v) {
    html::application::set_media_var(name, v);
    ++page.media_vars_generation;
}

TEST(DocumentSheets, ConditionsFollowTheMedia) {
    auto page = page_with(
        uR"(
        @media wide { a {}  @media colored { b {} }  @const made-in-wide: 1;  @set s { x {} } }
        @media {c {}}
        @media (min-width: 10px) { d {} }
        @media nobody, wide { e {} }
        @if wide { no {} } @else { f {} }
        @if nonsense( { no {} }
        @set s { y {} }
        @media wide { @set s { z {} }  @keyframes k { from { top: 1px } } }
        @keyframes k { from { left: 1px }  to { left: 2px } }
        @media wide { @keyframes k { from { top: 1px } } }
    )");
    html::style_bag& bag = page->styles();
    auto frames = [&] { return bag.find_keyframes("k", page.get())->frames.size(); };
    EXPECT_EQ(active(*page, bag), "c f ");
    EXPECT_EQ(active(*page, *bag.get_style_set("s", page.get())), "y ");
    EXPECT_EQ(frames(), 2);
    EXPECT_TRUE(bag.get_constant("made-in-wide").is_undefined());

    set_medium(*page, u"wide", true);
    EXPECT_TRUE(bag.update_conditions(*page));
    EXPECT_FALSE(bag.update_conditions(*page));
    EXPECT_EQ(active(*page, bag), "a c e f ");
    EXPECT_EQ(active(*page, *bag.get_style_set("s", page.get())), "z ");
    EXPECT_EQ(frames(), 1);
    set_medium(*page, u"colored", 1);
    EXPECT_EQ(active(*page, bag), "a b c e f ");
    EXPECT_EQ(active(*page_with(u"a {}", u"wide"), bag), "a b c e f ");

    set_medium(*page, u"wide", false);
    EXPECT_EQ(active(*page, bag), "c f ");
    // A sheet for other media leaves nothing behind.
    EXPECT_TRUE(page_with(u"a {} @const c: 1;", u"wide")->styles().get_constant("c").is_undefined());
}

TEST(DocumentSheets, ScriptsMakeSetsAndValues) {
    auto page = page_with(u"@const wide: 7px; @mixin m { zoom: 2 }");
    auto set = html::parse_style_set(*page, "http://h/", u"a { width: @wide; @m }  @set inner { b {} }");
    ASSERT_TRUE(set);
    EXPECT_EQ(set->rules()[0]->declarations->declarations.size(), 2);
    EXPECT_TRUE(set->get_style_set("inner"));
    EXPECT_FALSE(html::parse_style_set(*page, "", u"a {} } b {}"));

    auto value_of = [&](tool::wchars text) { return html::parse_css_value(page.get(), "http://h/", text); };
    EXPECT_EQ(value_of(u"@wide").length_thousandths(), 7000);
    EXPECT_EQ(value_of(u"true"), tool::value(true));
    EXPECT_EQ(value_of(u"url(a.png)").get_string(), u"http://h/a.png");
    EXPECT_TRUE(value_of(u"45deg").is(tool::value::kind::angle));
    EXPECT_TRUE(value_of(u"").is_undefined());
}

TEST(DocumentSheets, DeclarationsReachTheStyle) {
    auto page = page_with(u"@mixin round(Size) { border-radius: Size }");
    html::style_prop_list list;
    html::parse_style_declarations(list, page.get(), "", u"width: 2ex; @round(50%); margin: 1px 2px !important");
    html::style style;
    html::element_context context(nullptr, page.get(), *page, &style);
    list.apply(context, style, html::merge_parts::all, false);
    EXPECT_EQ(style.width, html::size_v(html::length_unit::ex, 2000));
    EXPECT_EQ(style.border_radius[7], html::size_v(html::length_unit::percent, 50000));
    EXPECT_FALSE(style.margin[0].is_defined());
    list.apply(context, style, html::merge_parts::all, true);
    EXPECT_EQ(style.margin[0], html::size_v(html::length_unit::px, 2000));
}

// Each could import two others, and the page of a stranger ask for them without end.
TEST(DocumentSheets, ImportOnlySoManyOthers) {
    for (const int before : {999, 1000}) {
        std::u16string text;
        for (int i = 0; i < before; ++i) text += u"@import 'fenlow:none';";
        const auto page = page_with(tool::ustring((text + u"@import 'fenlow:msgbox.css';").c_str()));
        EXPECT_EQ(page->styles().rules().length() == 0, before == 1000);
    }
}

TEST(DocumentSheets, TheMasterSheetIsSharedAndGrows) {
    html::application& application = html::application::instance();
    tool::handle<html::style_bag> before = application.get_master_style_bag();
    EXPECT_EQ(before, application.get_master_style_bag());
    EXPECT_GT(before->rules().size(), 50u);

    auto page = page_with(u"@set mine < std-v-scrollbar { .mine { top: 1px } }");
    auto parent = before->get_style_set("std-v-scrollbar"), mine = page->styles().get_style_set("mine");
    EXPECT_EQ(mine->rules().size(), parent->rules().size() + 1);

    // What the host appends wins over the built-in rules of the same weight.
    const std::string added = "td { padding: 7px } @set std-v-scrollbar { i {} } @set hosts { :root { padding: 9px } }";
    application.set_master_css({reinterpret_cast<const tool::byte*>(added.data()), added.size()}, true);
    tool::handle<html::style_bag> after = application.get_master_style_bag();
    EXPECT_NE(before, after);
    EXPECT_EQ(after->rules().size(), before->rules().size() + 1);
    const html::style_def* last = nullptr;
    for (const auto& rule : after->rules()) {
        if (rule->selector_text == u"td") last = rule.get();
    }
    EXPECT_EQ(last->declarations->declarations[0].value.length_thousandths(), 7000);
    EXPECT_EQ(active(*page, *after->get_style_set("std-v-scrollbar")), "i ");
    tests::laid_out_page styled("<style>p { style-set: hosts }</style><p>");
    EXPECT_EQ(styled.find(u"p")->used_style(*styled.view).padding[0], html::size_v(html::length_unit::px, 9000));
    application.set_master_css(application.get_builtin_resource(u"ux-master.css"), false);  // as others expect it
}

}  // namespace
