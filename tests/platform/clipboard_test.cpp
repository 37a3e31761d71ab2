// What programs hand to each other, as items and as the bytes behind them.
#include "dom/markup.h"
#include "platform/exchange/html_clipboard.h"
#include "view/events/event_records.h"

#include <gtest/gtest.h>

namespace html::clipboard {
namespace {

std::string text_of(tool::bytes data) { return {data.begin(), data.end()}; }
std::string json(const tool::value& v) {
    std::string text(v.to_string_utf8().view());
    std::erase_if(text, [](char c) { return c < ' ' && c >= 0; });  // its lay-out
    return text;
}
tool::bytes bytes_of(std::string_view text) { return {reinterpret_cast<const tool::byte*>(text.data()), text.size()}; }

TEST(Clipboard, ItemsHaveBytesAndValues) {
    using namespace std::string_literals;
    const struct {
        tool::handle<item> made;
        std::string bytes, value;
    } rows[] = {
        {new text_item(u"ü"), "ü", "ü"},
        {new link_item({}, u"http://h/"), "http://h/\0"s, R"({"caption":"","url":"http://h/"})"},
        {new json_item(bytes_of(R"({"a":[1]})")), R"({"a":[1]})", R"({"a":[1]})"},
        {new file_item({u"a"}), "a", R"(["a"])"},
        {item_from_bytes(clipboard_format::file, bytes_of("file:///a\r\nfile:///b\r\n")), "file:///a\0file:///b"s,
         R"(["file:///a","file:///b"])"},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(text_of(row.made->bytes()), row.bytes);
        EXPECT_EQ(json(row.made->value()), row.value);
    }
    EXPECT_FALSE(item_from_bytes(clipboard_format::image, bytes_of("no picture")));
}

struct foreign_data final : data {
    tool::handle<item> fetch(clipboard_format format) override {
        ++fetched;
        return format == clipboard_format::text ? new text_item(u"late") : nullptr;
    }
    int fetched = 0;
};

TEST(Clipboard, DataIsFetchedWhenSomebodyWantsIt) {
    tool::handle<foreign_data> d = new foreign_data;
    d->add_placeholder(clipboard_format::text);
    d->add_placeholder(clipboard_format::image);
    d->add_item(new file_item({u"f"}));
    d->add_item(new file_item({u"g"}));
    EXPECT_EQ(d->size(), 3);
    EXPECT_EQ(d->fetched, 0);
    EXPECT_EQ(d->find_text()->text, u"late");
    EXPECT_EQ(d->find_text()->text, u"late");
    EXPECT_EQ(d->fetched, 1);

    event_exchange e(nullptr, event_exchange::drop, d);
    EXPECT_EQ(json(e.get_value()), R"({"dataType":"text","data":"late"})");
    EXPECT_EQ(e.get_data().get_item("file").get_element(0).get_string(), u"g");
    EXPECT_TRUE(e.get_data().get_item("image").is_undefined());
    e.set_result(0);
    EXPECT_TRUE(e.get_result());
    e.set_result(false);
    e.set_result(true);
    EXPECT_FALSE(e.get_result());
}

TEST(HtmlClipboard, WritesAndReadsItsHeader) {
    const tool::string written = cf_html_from_fragment("<b>x</b>", "");
    const cf_html_header h = read_cf_html_header(written);
    EXPECT_TRUE(h.is_valid);
    EXPECT_EQ(h.start_html, 109);
    EXPECT_EQ(h.start_fragment, 115);
    EXPECT_EQ(h.end_fragment, 143);
    EXPECT_EQ(h.end_html, 168);
    EXPECT_EQ(written.length(), 168);

    EXPECT_EQ(cf_html_from_fragment("a<!--StartFragment-->b", "").length(), 0);
    const tool::string marked = cf_html_from_fragment("a<!--StartFragment-->b<!--EndFragment-->c", "http://h/");
    EXPECT_TRUE(marked.to_slice().ends_with("<html>a<!--StartFragment-->b<!--EndFragment-->c</html>"));
    const tool::handle<html_item> item = html_item_from_cf_html(bytes_of(marked.view()));
    EXPECT_EQ(item->url, "http://h/");
    EXPECT_EQ(item->content, marked);
    EXPECT_EQ(read_cf_html_header("STARTHTML:5\nSourceURL:late").source_url, "");
}

TEST(HtmlClipboard, WritesWhatIsSelected) {
    tool::handle<document> page = new document("http://h/");
    const std::string_view markup = "<p>one <b>two</b> three</p>";
    parse_markup(*page, bytes_of(markup), {});
    node* text = page->select_first(u"b")->first_content_child();
    struct : selection_ctx {
        void draw_caret(view&, gool::graphics&, const caret_info&) override {}
    } selection;
    EXPECT_TRUE(cf_html_from_selection(selection).is_empty());
    selection.anchor = bookmark(text, 3);
    selection.caret = bookmark(text, 1);
    EXPECT_EQ(selection_html(selection), u"wo");
    const tool::string copied = cf_html_from_selection(selection);
    EXPECT_GT(copied.to_slice().index_of("SourceUrl:http://h/\r\n"), 0);
    EXPECT_GT(copied.to_slice().index_of("<!--StartFragment-->wo<!--EndFragment-->"), 0);
}

}  // namespace
}  // namespace html::clipboard
