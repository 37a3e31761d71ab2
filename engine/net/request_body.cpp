// What a request sends: the fields of a form, or data that somebody has put into it.
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/url.h"
#include "net/request.h"

namespace html {

bool request::sends_parameters_in_address() const { return method == "GET" || method == "HEAD"; }

tool::string request::encode_parameters() const {
    const auto escape = [](const tool::ustring& part) {
        return tool::url::escape_component(tool::valid_utf8(tool::utf8::from_wchars(part)));
    };
    tool::string text;
    for (const parameter& p : parameters) {
        if (!text.is_empty()) text += "&";
        text += escape(p.name) + "=" + escape(p.value);
    }
    return text;
}

void request::prepare_headers() {
    request_headers.set("Accept-Encoding", "gzip, deflate");
    if (data.is_empty()) {
        if (sends_parameters_in_address()) return;
        const tool::string form = encode_parameters();
        data.push_range(tool::bytes_of(form));
    }
    const tool::string type = std::exchange(mime_type, {});  // from now on that of the answer
    if (!sends_parameters_in_address() && !request_headers.find("Content-Type"))
        request_headers.set("Content-Type", type.is_empty() ? "application/x-www-form-urlencoded;charset=utf-8" : type);
    request_headers.set("Content-Length", tool::format("%d", data.size()));
}

}  // namespace html
