#include "dom/markup.h"

#include "foundation/debug_output.h"
#include "foundation/text_convert.h"

#include <gtest/gtest.h>

namespace {

using namespace html;

tool::bytes bytes_of(std::string_view text) { return {reinterpret_cast<const tool::byte*>(text.data()), text.size()}; }

tool::handle<document> read(std::string_view markup, marked_selection* selection = nullptr) {
    tool::handle<document> page = new document("http://host/page.html");
    parse_markup(*page, bytes_of(markup), {"page"}, nullptr, selection);
    return page;
}

std::string written(const node& n) { return std::string(tool::utf8::from_wchars(outer_markup(n)).view()); }

// Of the texts below, one after the other.
std::string text_of(const node& n) {
    std::string text(tool::utf8::from_wchars(n.chars()).view());
    for (const tool::handle<node>& child : n.children()) text += text_of(*child);
    return text;
}

class messages final : public debug_output {
public:
    messages() { set_thread_debug_output(this); }
    ~messages() { set_thread_debug_output(nullptr); }
    void message(debug_subsystem, debug_severity, const tool::ustring& text) override {
        all += tool::utf8::from_wchars(text).view();
    }
    std::string all;
};

TEST(Markup, TellsOfWhatItHasToClose) {
    messages told;
    read("<p>a\n<p>b");
    EXPECT_EQ(told.all, "<p> element is not allowed at (page(2))\n");
    told.all.clear();
    read("<ul><li><p>a<li>b</ul><table><tr><td>1<tr><td>2</table>");
    EXPECT_EQ(told.all, "<li> element is not allowed at (page(1))\n");
}

// What it writes is what it has read.
TEST(Markup, SurvivesRoundTrips) {
    for (const char* markup : {
             "<p title=\"&quot;a&quot; &amp; b\" hidden>a &lt; b &amp;&nbsp;c&#13;</p>",
             "<script>if (a < b && c) { }</script>",
             "<style><![CDATA[a</style>]]]]><![CDATA[>b]]></style>",
             "<textarea>a &amp; &lt;b&gt;</textarea>",
             "<!--a <b> & -- c-->",
             "<template><td>cell</td><template>deeper</template></template>",
             "<br/><custom-tag Data-Name=\"1\"></custom-tag>",
             "<plaintext>a\n<b>\n\nc</plaintext>",
             "<pre>\n\na</pre><textarea>\n\nb</textarea>",
             "<a><li><htmlarea><body><li>an editor's text</li><a>is its own</a></body></htmlarea></li></a>",
         }) {
        tool::handle<document> page = read(std::string("<html>") + markup);
        EXPECT_EQ(written(*page), std::string("<html>") + markup + "</html>");
    }
    EXPECT_EQ(text_of(*read("<pre>\r\na\n</pre><textarea>\nb</textarea>")), "a\nb");
}

// Readers would end the one before the other, or put something between them.
TEST(Markup, KeepsWhatScriptsPutIntoEachOther) {
    const struct {
        std::vector<int> tags;
        bool is_common;
    } rows[] = {{{tag::p, tag::b, tag::ul}},   {{tag::li, tag::li}},
                {{tag::a, tag::b, tag::a}},    {{tag::dt, tag::dd}},
                {{tag::table, tag::tr}},       {{tag::tbody, tag::td}},
                {{tag::div, tag::td, tag::p}}, {{tag::ul, tag::li, tag::p}, true}};
    for (const auto& row : rows) {
        const tool::handle<document> page = read("<html><body>");
        element* at = page->first_element();
        for (const int tag : row.tags) {
            at->append_child(new element(tag));
            at = at->first_element();
        }
        const std::string saved(tool::utf8::from_wchars(markup_to_save(*page)).view());
        const tool::handle<document> again = new document("http://host/page.html");
        parse_markup(*again, bytes_of(saved), {.url = "page", .is_of_page = true});
        EXPECT_EQ(written(*again), written(*page)) << saved;
        EXPECT_EQ(saved.find("=\"page\"") == saved.npos, row.is_common) << saved;
    }
}

TEST(Markup, WritesCommentsThatStayComments) {
    for (const char16_t* text :
         {u">a--><script>", u"a--!><script>", u"!><script>", u"-!><script>", u"a-\u0086-><script>"}) {
        tool::handle<element> holder = new element(tag::div);
        holder->append_child(new comment(text));
        std::string once = written(*holder);
        tool::handle<document> page = read("<html>" + once);
        ASSERT_EQ(page->child_count(), 1) << once;
        EXPECT_EQ(written(*page->first_element()), once);
        EXPECT_EQ(page->first_element()->child_count(), 1) << once;
    }
}

// The marks of an editor's selection are passed by wherever they stand.
TEST(Markup, WritesSheetsThatStaySheets) {
    const tool::handle<element> sheet = new element(tag::style);
    sheet->append_child(new text(u"</sty\u0086"));
    sheet->append_child(new comment(u"</style>"));
    sheet->append_child(new text(u"le><script>"));
    EXPECT_EQ(written(*sheet), "<style><![CDATA[</style><script>]]></style>");
}

TEST(Markup, WritesTextAreasThatStayText) {
    const tool::handle<element> area = new element(tag::textarea), quote = new element(tag::plaintext);
    area->append_child(quote);
    quote->append_child(new text(u"</textarea><script>"));
    area->append_child(new comment(u"</textarea><script>"));
    EXPECT_EQ(written(*area), "<textarea>&lt;/textarea&gt;&lt;script&gt;</textarea>");
}

TEST(Markup, LeavesOutAttributesThatWouldReadAsMore) {
    const tool::handle<element> holder = new element(tag::div);
    for (const char* name : {"<b>", "a b", "a=b", "a/", "@click", "a\"b", "(a", "a.b", "@a.b", "|a", "sty\xC2\x86le"})
        holder->set_attribute(attr::id_of_name(name), u"1");
    EXPECT_EQ(written(*holder), "<div @click=\"1\" a\"b=\"1\" @a.b=\"1\"></div>");
    EXPECT_EQ(written(*tool::make_handle<element>(tag::id_of_name("b><script"))), "<unknown></unknown>");
}

TEST(Markup, KeepsLongTextsTogether) {
    std::string sentence(29'999, 'x'), text = sentence + "." + sentence + ".";
    tool::handle<document> page = read("<p>" + text + "</p><style>" + text + "</style>");
    const element& p = *page->first_element();
    ASSERT_EQ(p.child_count(), 2);
    EXPECT_EQ(text_of(*p.first_element()).size(), 30'000u);
    EXPECT_EQ(written(p), "<p>" + text + "</p>");
    EXPECT_EQ(page->last_element()->child_count(), 1);
}

TEST(Markup, ResolvesEntitiesOfThePage) {
    tool::handle<document> page = read(
        "<!DOCTYPE html [<!ENTITY who \"R&amp;D\"><!ENTITY who 'later'>]><!ENTITY broken><p>&who; &platform-cmd-mod; "
        "&no;");
    EXPECT_EQ(written(*page->last_element()), "<p>R&amp;D Ctrl &amp;no;</p>");
}

// Markup from anywhere must not exhaust the stack or the memory.
TEST(Markup, BoundsWhatGrowsByItself) {
    auto repeated = [](std::string_view part, int times) {
        std::string all;
        while (times-- > 0) all += part;
        return all;
    };
    std::string bomb = "<!ENTITY a0 'lol'>";
    for (int i = 1; i < 30; ++i) {
        std::string before = "&a" + std::to_string(i - 1) + ";";
        bomb += "<!ENTITY a" + std::to_string(i) + " '" + repeated(before, 10) + "'>";
    }
    EXPECT_LT(text_of(*read(bomb + "<p>&a29;&a5;&a5;")).size(), 5'000'000u);

    int depth = 0;
    tool::handle<document> deep = read(repeated("<div>", 10'000) + "x");
    for (const element* e = deep.get(); e; e = e->first_element()) ++depth;
    EXPECT_LE(depth, 512);
    EXPECT_EQ(text_of(*deep), "x");

    tool::handle<document> inlines = read(repeated("<b><i><u>", 1000) + repeated("<p>x</p></div>", 1000));
    EXPECT_LT(written(*inlines).size(), 2'000'000u);

    std::string large = "<p><b";
    for (int i = 0; i < 1000; ++i) large += " a" + std::to_string(i);
    EXPECT_LT(written(*read(large + ">x</p>" + repeated("<p>x</p>", 2000))).size(), 3'000'000u);
}

// What ends an element of its kind doesn't end the one that a script fills.
TEST(Markup, BeginsLikeADrawingInSomePages) {
    const struct {
        const char *address, *markup;
        bool is_drawing;
    } rows[] = {
        {"a.html", "<svg></svg>", true},
        {"a.html", "<svg></svg><p>x", false},
        {"http://h/a.SVG?x#y", "<svg></svg><!-- made by hand -->", true},
        {"data:image/svg+xml,x", "<svg><g>", true},
        {"image/svg/a.svg.html", "<svg></svg><p>x", false},
    };
    for (const auto& row : rows)
        EXPECT_EQ(is_svg_markup(bytes_of(row.markup), {row.address, "utf-8"}), row.is_drawing) << row.address;
}

TEST(Markup, IsReadIntoAnyElement) {
    for (int around = 1; around < tag::total; ++around) {
        for (int inner = 1; inner < tag::total; ++inner) {
            const std::string name = tag::name_of_id(inner).c_str();
            const tool::handle<document> page = new document("http://h/");
            const tool::handle<element> filled = new element(around);
            page->append_child(filled);
            parse_markup(*filled, bytes_of(("<" + name + "><" + name + "><p>x</" + name + ">y").c_str()), {"page"});
            EXPECT_EQ(filled->parent(), page) << tag::name_of_id(around).c_str() << " " << name;
        }
    }
}

TEST(Document, FindsElementsByIdAsTheyComeAndGo) {
    tool::handle<document> page = read("<div><p id=a>1<p id=a>2</div><p id=b>3");
    element *first = page->first_element()->first_element(), *second = first->next_element();
    EXPECT_EQ(page->find_by_id(u"a"), first);
    EXPECT_EQ(page->find_by_uid(second->uid()), second);
    first->remove();
    EXPECT_EQ(page->find_by_id(u"a"), second);
    page->first_element()->remove();
    EXPECT_EQ(page->find_by_id(u"a"), nullptr);
    page->last_element()->set_attribute(attr::id, u"a");
    EXPECT_EQ(page->find_by_id(u"a"), page->last_element());
    EXPECT_EQ(page->find_by_id(u"b"), nullptr);
}

TEST(Document, MakesItsBodyWhenThereIsNone) {
    tool::handle<document> page = read("<p>x");
    element& body = page->get_body();
    EXPECT_EQ(&body, page->last_element());
    EXPECT_EQ(&body, &page->get_body());
}

TEST(Document, ResolvesAddressesAgainstItsBase) {
    tool::handle<document> page = read("<base target=x><base href='../a/'><base href='/no/'><a href=b>");
    EXPECT_EQ(page->last_element()->get_url_attribute(attr::href), "http://host/a/b");
}

}  // namespace
