#include "platform/exchange/x11_formats.h"

#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "platform/exchange/html_clipboard.h"

namespace x11 {
namespace {

using wing::data_kind;

tool::chars as_text(tool::bytes data) { return {reinterpret_cast<const char*>(data.data()), data.size()}; }

tool::array<tool::byte> as_bytes(tool::chars text) { return tool::array<tool::byte>(tool::bytes_of(text)); }

// Without comments, each address ends with a line break.
tool::string read_addresses(tool::chars list) {
    tool::string lines;
    while (!list.is_empty()) {
        const tool::chars address = list.chop('\n').trim();
        if (!address.is_empty() && address.front() != '#') lines += tool::string(address) + "\r\n";
    }
    return lines;
}

// Browsers write links in UTF-16, with a line end between address and caption.
tool::array<tool::byte> write_link(tool::chars link) {
    tool::ustring text = tool::utf8::to_wide_string(link);
    text.replace_char(0, '\n');
    return tool::array<tool::byte>(
        tool::bytes(reinterpret_cast<const tool::byte*>(text.c_str()), size_t(text.length()) * 2));
}
tool::array<tool::byte> read_link(tool::bytes data) {
    tool::string link = tool::utf8::from_wchars(tool::decode_text(data, "utf-16le"));
    link.replace_char('\n', 0);
    return as_bytes(link);
}

// Other programs expect their own line ends.
tool::array<tool::byte> write_text(tool::bytes text) {
    tool::array<tool::byte> out;
    out.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        if (text.data()[i] != '\r' || i + 1 == text.size() || text.data()[i + 1] != '\n') out.push(text.data()[i]);
    }
    return out;
}

// Some programs count the zero at its end.
tool::bytes without_end(tool::bytes text) {
    while (!text.is_empty() && !text.back()) text = {text.data(), text.size() - 1};
    return text;
}

}  // namespace

tool::array<tool::byte> encode(const data_format& to, tool::bytes data) {
    if (to.kind == data_kind::files) return as_bytes(read_addresses(as_text(data)));
    if (to.kind == data_kind::link) return write_link(as_text(data));
    if (to.kind == data_kind::text) return write_text(tool::bytes_of(tool::valid_utf8(as_text(data))));
    if (to.kind != data_kind::html) return tool::array<tool::byte>(data);
    return as_bytes("<meta http-equiv=\"content-type\" content=\"text/html; charset=utf-8\">" +
                    tool::string(html::clipboard::without_cf_html_header(as_text(data))));
}

tool::array<tool::byte> decode(const data_format& from, tool::bytes data) {
    switch (from.kind) {
        case data_kind::files: return as_bytes(read_addresses(as_text(data)));
        case data_kind::link: return read_link(data);
        case data_kind::html: {
            const tool::string markup = tool::utf8::from_wchars(tool::decode_text(without_end(data)));
            return as_bytes(html::clipboard::cf_html_from_fragment(markup, {}));
        }
        case data_kind::text: {
            const bool is_latin = tool::chars(from.name) == "STRING";
            return as_bytes(
                tool::utf8::from_wchars(tool::decode_text(without_end(data), is_latin ? "iso-8859-1" : "utf-8")));
        }
        default: return tool::array<tool::byte>(data);
    }
}

}  // namespace x11
