#include "platform/exchange/clipboard_items.h"

#include "foundation/encodings.h"
#include "foundation/json_reader.h"
#include "foundation/text_convert.h"
#include "graphics/decoded_image.h"
#include "platform/exchange/html_clipboard.h"

#include <algorithm>

namespace html::clipboard {

namespace {

class item_proxy final : public item {
public:
    item_proxy(clipboard_format format, tool::value shown_as) : item(format), shown_as_(std::move(shown_as)) {}
    tool::value value() const override { return shown_as_; }
    bool is_placeholder() const override { return true; }

private:
    const tool::value shown_as_;
};

void append_utf8(tool::array<tool::byte>& out, tool::wchars text) {
    const tool::string narrow = tool::utf8::from_wchars(text);
    out.push_range(tool::bytes_of(narrow));
}

tool::ustring decode(tool::bytes data) {
    tool::array<char16_t> text;
    tool::utf8::decode(data, text);
    return text.to_slice();
}

tool::handle<item> read_link(tool::bytes data) {
    const tool::ustring text = decode(data);
    tool::wchars caption = text;
    const tool::wchars address = caption.chop(0);
    return new link_item(caption, address);
}

tool::handle<item> read_file_list(tool::bytes data) {
    const tool::ustring list = decode(data);
    tool::array<tool::ustring> names;
    tool::tokens<char16_t> lines(list, u"\r\n");
    for (tool::wchars line; lines.next(line);) {
        if (!line.is_empty()) names.push(line);
    }
    return new file_item(std::move(names));
}

}  // namespace

const char* format_name(clipboard_format format) {
    switch (format) {
        case clipboard_format::text: return "text";
        case clipboard_format::html: return "html";
        case clipboard_format::link: return "link";
        case clipboard_format::json: return "json";
        case clipboard_format::file: return "file";
        case clipboard_format::image: return "image";
        case clipboard_format::xml: return "xml";
    }
    return "unknown";
}

text_item::text_item(tool::ustring t) : item(clipboard_format::text), text(std::move(t)) { append_utf8(utf8_, text); }

link_item::link_item(tool::ustring c, tool::ustring u)
    : item(clipboard_format::link), caption(std::move(c)), url(std::move(u)) {
    append_utf8(utf8_, url);
    utf8_.push(0);
    append_utf8(utf8_, caption);
}

tool::value link_item::value() const {
    tool::value link = tool::value::make_map();
    link.set_item("caption", caption);
    link.set_item("url", url);
    return link;
}

tool::value json_item::value() const { return tool::xjson::parse(decode(json_)); }

file_item::file_item(tool::array<tool::ustring> all) : item(clipboard_format::file), names(std::move(all)) {
    for (int i = 0; i < names.size(); ++i) {
        if (i) utf8_.push(0);
        append_utf8(utf8_, names[i]);
    }
}

// Links come in such a list, too.
static bool is_on_this_machine(const tool::ustring& name) {
    return name.view().starts_with(u"/") || name.view().starts_with(u"file:");
}

bool file_item::has_files() const { return std::any_of(names.begin(), names.end(), is_on_this_machine); }

tool::value file_item::value() const {
    tool::value list = tool::value::make_array();
    for (const tool::ustring& name : names)
        list.append(is_on_this_machine(name) ? tool::value(name, tool::value::file) : tool::value(name));
    return list;
}

tool::handle<item> item_from_bytes(clipboard_format format, tool::bytes data) {
    if (data.is_empty()) return nullptr;
    switch (format) {
        case clipboard_format::text: return new text_item(decode(data));
        case clipboard_format::html: return html_item_from_cf_html(data);
        case clipboard_format::link: return read_link(data);
        case clipboard_format::json: return new json_item(data);
        case clipboard_format::file: return read_file_list(data);
        case clipboard_format::image: {
            const tool::handle<gool::image> image = gool::decode_image(data, "clipboard:data");
            return image ? new image_item(image) : nullptr;
        }
        default: return nullptr;
    }
}

void data::add_item(tool::handle<item> added) {
    for (tool::handle<item>& known : items_) {
        if (known->format != added->format) continue;
        known = std::move(added);
        return;
    }
    items_.push(std::move(added));
}

void data::add_placeholder(clipboard_format format, tool::value shown_as) {
    add_item(new item_proxy(format, std::move(shown_as)));
}

tool::handle<item> data::resolve_item(int index) {
    const tool::handle<item> known = items_[index];
    if (!known->is_placeholder()) return known;
    tool::handle<item> fetched = fetch(known->format);
    if (fetched) items_[index] = fetched;
    return fetched;
}

tool::handle<item> data::resolve_item(clipboard_format format) {
    for (int i = 0; i < items_.size(); ++i) {
        if (items_[i]->format == format) return resolve_item(i);
    }
    return nullptr;
}

const tool::array<tool::handle<item>>& data::resolve_items() {
    for (int i = 0; i < items_.size(); ++i) resolve_item(i);
    return items_;
}

tool::handle<text_item> data::find_text() {
    return static_cast<text_item*>(resolve_item(clipboard_format::text).get());
}

}  // namespace html::clipboard
