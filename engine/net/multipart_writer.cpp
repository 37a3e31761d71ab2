#include "net/multipart_writer.h"

#include "foundation/encodings.h"
#include "foundation/guid.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"

namespace html {

namespace {

// As browsers do it: what would end the name, or the line.
tool::string escape_name(tool::chars name) {
    tool::string out;
    for (char c : name) {
        if (c == '"' || c == '\r' || c == '\n')
            out += tool::format("%%%02X", int(c));
        else
            out += c;
    }
    return out;
}

}  // namespace

multipart_writer::multipart_writer(request& r)
    : request_(r), boundary_("----------fenlow-" + tool::make_guid_string()) {
    r.data.clear();
    r.mime_type = "multipart/form-data; boundary=" + boundary_;
}

void multipart_writer::write(tool::chars text) {
    const tool::string valid = tool::valid_utf8(text);
    request_.data.push_range(tool::bytes_of(valid));
}

void multipart_writer::add_field(tool::chars name, tool::wchars value) {
    write(
        tool::format("--%s\r\nContent-Disposition: form-data; name=\"%s\"\r\n"
                     "Content-Type: text/plain; charset=utf-8\r\n\r\n",
                     boundary_, escape_name(name)));
    write(tool::utf8::from_wchars(value));
    write("\r\n");
}

void multipart_writer::add_file(tool::chars name, tool::bytes content, tool::chars file_name, tool::chars mime_type) {
    write(
        tool::format("--%s\r\nContent-Disposition: form-data; name=\"%s\"; filename=\"%s\"\r\n"
                     "Content-Type: %s\r\n\r\n",
                     boundary_, escape_name(name), escape_name(file_name),
                     mime_type.is_empty() || mime_type.contains('\n') ? "application/octet-stream" : mime_type));
    request_.data.push_range(content);
    write("\r\n");
}

void multipart_writer::finish() { write("--" + boundary_ + "--\r\n\r\n"); }

}  // namespace html
