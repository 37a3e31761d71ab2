#include "platform/exchange/html_clipboard.h"

#include "dom/markup_writer.h"
#include "dom/range_writer.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"

namespace html::clipboard {

namespace {

constexpr tool::chars fragment_start("<!--StartFragment-->"), fragment_end("<!--EndFragment-->");

}  // namespace

tool::value html_item::value() const {
    tool::value map = tool::value::make_map();
    map.set_item("content", tool::value::make_utf8(markup()));
    map.set_item("url", tool::value::make_utf8(url));
    map.set_item("title", tool::value::make_utf8(title));
    map.set_item("generator", tool::value::make_utf8(generator));
    return map;
}

tool::chars html_item::markup() const { return without_cf_html_header(content); }

tool::handle<html_item> html_item_from_cf_html(tool::bytes data) {
    const tool::chars text(reinterpret_cast<const char*>(data.data()), data.length());
    tool::handle<html_item> item = new html_item(text);
    item->url = read_cf_html_header(text).source_url;
    return item;
}

// Lines of a name, a colon and a value, up to the place that one of them gives for the markup.
cf_html_header read_cf_html_header(tool::chars text) {
    cf_html_header h;
    const char* const begin = text.data();
    while (!text.is_empty()) {
        if (h.start_html > 0 && text.data() - begin >= h.start_html) {
            h.is_valid = true;
            return h;
        }
        tool::chars value = text.chop('\n').trim(), name = value.chop(':');
        int number = 0;
        tool::parse_decimal(value, number);
        if (name.equals_ignore_case("StartHTML")) h.start_html = number;
        if (name.equals_ignore_case("EndHTML")) h.end_html = number;
        if (name.equals_ignore_case("StartFragment")) h.start_fragment = number;
        if (name.equals_ignore_case("EndFragment")) h.end_fragment = number;
        if (name.equals_ignore_case("SourceURL")) h.source_url = value;
    }
    h.is_valid = h.start_html && h.end_html && h.start_fragment && h.end_fragment;
    return h;
}

tool::chars without_cf_html_header(tool::chars text) {
    const cf_html_header header = read_cf_html_header(text);
    return header.is_valid ? text.skip(size_t(header.start_html)) : text;
}

tool::string cf_html_from_fragment(tool::chars fragment, tool::chars source_url) {
    const bool is_marked = fragment.index_of(fragment_start) >= 0;
    const tool::string marked =
        is_marked ? tool::string(fragment) : fragment_start + tool::string(fragment) + fragment_end;
    const int start = marked.to_slice().index_of(fragment_start), end = marked.to_slice().index_of(fragment_end);
    if (end < 0) return {};

    constexpr char format[] =
        "Version:1.0\r\nStartHTML:%08d\r\nEndHTML:%08d\r\nStartFragment:%08d\r\nEndFragment:%08d\r\nSourceUrl:%s\r\n";
    constexpr tool::chars opening("<html>"), closing("</html>");
    const int html_at = tool::format(format, 0, 0, 0, 0, source_url).length();
    const int content_at = html_at + int(opening.length());
    const int all = content_at + marked.length() + int(closing.length());
    return tool::format(format, html_at, all, content_at + start, content_at + end, source_url) + opening + marked +
           closing;
}

tool::string cf_html_from_range(const bookmark& start, const bookmark& end) {
    const document* page = start.is_valid() ? start.node->get_document() : nullptr;
    if (!page) return {};
    ustring_stream markup;
    write_range(markup, start, end, page);
    return cf_html_from_fragment(tool::utf8::from_wchars(markup.characters), page->url().source);
}

tool::string cf_html_from_selection(const selection_ctx& selection) {
    return selection.has_position() ? cf_html_from_range(selection.anchor, selection.caret) : tool::string();
}

tool::ustring selection_html(const selection_ctx& selection) {
    ustring_stream markup;
    write_range(markup, selection.anchor, selection.caret);
    return markup.characters.to_slice();
}

}  // namespace html::clipboard
