#include "dom/element_extras.h"
#include "dom/markup.h"
#include "foundation/text_convert.h"
#include "style/computed_style.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace {

using html::element;

TEST(ElementOperations, NumberTheItemsOfLists) {
    const struct {
        const char* markup;
        int expected;
    } rows[] = {
        {"<ol start=5><li><li><li id=e></ol>", 7},
        {"<ol start=5><li><li value=10 id=e></ol>", 10},
        {"<ol start=5><li value=10><li id=e></ol>", 11},
        {"<ol><li></li><p>between</p><li id=e></ol>", 1},
        {"<ol><li style='list-style-type:disc'><li id=e></ol>", 1},
    };
    for (const auto& row : rows)
        EXPECT_EQ(tests::laid_out_page(row.markup).find(u"#e")->list_item_ordinal(), row.expected) << row.markup;
}

TEST(ElementOperations, ExchangeElementsOfAKind) {
    tests::laid_out_page page("<table><tr id=a><td id=b>1<tr id=c><td>2</table>");
    element &a = *page.find(u"#a"), &b = *page.find(u"#b"), &c = *page.find(u"#c");
    EXPECT_FALSE(a.swap_with(b, page.view.get()));
    EXPECT_FALSE(b.swap_with(c, page.view.get()));
    const std::string before = page.boxes(u"tr");
    EXPECT_TRUE(a.swap_with(c, page.view.get()));
    EXPECT_EQ(c.next_element(), &a);
    EXPECT_EQ(page.boxes(u"tr"), before);
}

TEST(ElementOperations, FindWhatAttributesAndStylesName) {
    tests::laid_out_page page(R"(<b id=a for=".x" at="#in" src=1.png></b><b id=b for=".no">
        </b><b id=c style="attr(src):'2.png'"></b><i class=x></i><p id=in><i class=x id=found></i></p>)");
    EXPECT_EQ(page.find(u"#a")->get_for_target(), page.find(u"#found"));
    EXPECT_EQ(page.find(u"#b")->get_for_target(), page.find(u"#b"));

    page.view->root()->set_base_url("http://h/d/");
    const struct {
        const char16_t* element;
        const char* url;
    } rows[] = {{u"#a", "http://h/d/1.png"}, {u"#b", ""}, {u"#c", "http://h/d/2.png"}};
    for (const auto& row : rows) {
        tool::string url;
        EXPECT_EQ(page.find(row.element)->resolve_resource_url(html::attr::src, url), *row.url != 0);
        EXPECT_EQ(url, row.url);
    }

    tests::laid_out_page table("<b id=a rows=5></b><b id=b style='attr(rows):7'></b><b id=c rows=many></b>");
    const struct {
        const char16_t* element;
        int rows;
    } numbers[] = {{u"#a", 5}, {u"#b", 7}, {u"#c", 1}};
    for (const auto& row : numbers) {
        int n = 1;
        EXPECT_EQ(table.find(row.element)->get_attribute_or_style_int(html::attr::rows, n), n != 1);
        EXPECT_EQ(n, row.rows);
    }
}

TEST(ElementOperations, KeepInlineStylesInCopiesAndMarkup) {
    tests::laid_out_page page(
        "<p id=e style='width:20px;--x:3;attr(y):4;-z:5;background:url(\"a;b.png\") red'>text</p>");
    element& e = *page.find(u"#e");
    tool::handle<html::node> copy = e.clone();
    page.find(u"body")->append_child(copy, page.view.get());
    page.view->update();
    const tool::ustring markup = html::outer_markup(e);
    tests::laid_out_page again(tool::utf8::from_wchars(markup).view());
    for (element* same : {copy->as_element(), again.find(u"p")}) {
        const html::style& s = same->used_style();
        EXPECT_EQ(s.width, e.used_style().width);
        EXPECT_EQ(s.background_color, e.used_style().background_color);
        EXPECT_EQ(s.custom_properties, e.used_style().custom_properties);
        ASSERT_TRUE(s.variables);
        EXPECT_EQ(s.variables->list, e.used_style().variables->list);
    }
}

TEST(ElementOperations, LoadAMenuInPlaceOfTheOneBefore) {
    tests::laid_out_page page("<p id=e>text</p>");
    element& e = *page.find(u"#e");
    tool::handle<element> menu;
    EXPECT_FALSE(e.load_popup_content(*page.view, "fenlow:no-menu.htm", menu));
    ASSERT_TRUE(e.load_popup_content(*page.view, "fenlow:menu-edit.htm", menu));
    tool::handle<element> first = menu;
    EXPECT_TRUE(menu->has_class(u"context"));
    EXPECT_EQ(menu->get_document(), page.view->root());
    ASSERT_TRUE(e.load_popup_content(*page.view, "fenlow:menu-selectable.htm", menu));
    EXPECT_TRUE(menu->get_document());
    EXPECT_FALSE(first->uid()) << "it has left the page";
    EXPECT_EQ(page.find(u"#e")->get_text_content(), u"text");
}

TEST(ElementOperations, ShowInspectorsTheStyleAndWhereItComesFrom) {
    tests::laid_out_page page("<style>#e { color: red } p { width: 20px } #no { color: blue }</style><p id=e>");
    element& e = *page.find(u"#e");
    e.set_attribute(html::attr::style, u"height: 5px", page.view.get());
    const tool::value style = e.used_style_value(*page.view), rules = e.matched_rules_value(*page.view);
    EXPECT_EQ(style.get_item("width").style_items()[1].to_string_utf8(), "20px");
    std::string found;
    for (const tool::value& rule : rules.style_items()) {
        const tool::string what = rule.get_item("type").to_string_utf8(),
                           of = rule.get_item("selector").to_string_utf8();
        found += (rule.get_item("selector").is_defined() ? of : what).c_str() + std::string(" ");
    }
    EXPECT_EQ(found, "default-style p #e runtime-style ");
}

TEST(ElementOperations, KnowWhatIsHiddenFromAssistivePrograms) {
    tests::laid_out_page page(
        "<p id=a>a<p id=b aria-hidden>b<p id=c aria-hidden=false>c<p id=d style='display:none'>d");
    element &a = *page.find(u"#a"), &c = *page.find(u"#c");
    EXPECT_EQ(a.next_in_layout(), page.find(u"#b"));
    EXPECT_EQ(a.next_in_layout(true), &c);
    EXPECT_EQ(c.prev_in_layout(true), &a);
    EXPECT_EQ(a.prev_in_layout(true), nullptr);
    const struct {
        const char16_t* element;
        bool is_exposed;
    } rows[] = {{u"#a", true}, {u"#b", false}, {u"#c", true}, {u"#d", false}};
    for (const auto& row : rows) EXPECT_EQ(page.find(row.element)->is_exposed(*page.view), row.is_exposed);
    EXPECT_TRUE(a.children()[0]->is_exposed(*page.view));
}

TEST(ElementOperations, FindGeneratedElementsByTheirNumber) {
    tests::laid_out_page page("<style>p::before { content: 'x' }</style><p id=e>text</p>");
    const html::css_content* made = page.find(u"#e")->generated();
    ASSERT_TRUE(made && made->before);
    EXPECT_EQ(page.view->root()->find_by_uid(made->before->uid()), made->before.get());
}

TEST(ElementOperations, ForgetTheStyleAttributeOfElementsTakenOut) {
    tests::laid_out_page page("<div id=all><div id=e style='width:20px;height:10px'></div></div>");
    EXPECT_EQ(page.boxes(u"#e"), "0,0 20x10");
    tool::handle<element> e = page.find(u"#e");
    e->remove(false, page.view.get());
    EXPECT_TRUE(e->remove_attribute(html::attr::style));
    page.find(u"#all")->append_child(e, page.view.get());
    EXPECT_EQ(page.boxes(u"#e"), "0,0 400x0");
}

}  // namespace
