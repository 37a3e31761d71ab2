// What a script sends, as the data of a request.
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "net/multipart_writer.h"
#include "script/object_properties.h"
#include "script/web/request_class.h"

namespace qjs {

namespace {

tool::bytes bytes_in(JSValueConst value) {
    ScriptBytes content;
    return script_bytes_of(value, &content) ? tool::bytes(content.data, content.length) : tool::bytes();
}

// Bytes with a "fileName" and a "mimeType".
struct file_part {
    tool::string name, type;

    file_part(const xcontext& c, JSValueConst value) {
        if (ScriptBytes content; !script_bytes_of(value, &content)) return;
        name = text_at(c, value, "fileName");
        type = text_at(c, value, "mimeType");
    }
    bool is_file() const { return !name.is_empty() && !type.is_empty(); }

private:
    static tool::string text_at(const xcontext& c, JSValueConst object, const char* key) {
        const hvalue text(JS_GetPropertyStr(c, object, key));
        if (JS_IsException(text.get())) throw exec_exception();
        return JS_IsString(text.get()) ? to_string(c, text.get()) : tool::string();
    }
};

bool has_files(const xcontext& c, JSValueConst fields) {
    bool any = false;
    for_each_property(c, fields, [&](JSAtom, const hvalue& value) { any |= file_part(c, value.get()).is_file(); });
    return any;
}

void write_parts(const xcontext& c, html::request& r, JSValueConst fields) {
    html::multipart_writer writer(r);
    for_each_property(c, fields, [&](JSAtom name, const hvalue& value) {
        if (!value.is_defined()) return;
        const file_part file(c, value.get());
        if (file.is_file())
            writer.add_file(atom_text(c, name), bytes_in(value.get()), file.name, file.type);
        else
            writer.add_field(atom_text(c, name), to_wstring(c, value.get()));
    });
    writer.finish();
}

}  // namespace

void set_script_body(const xcontext& c, html::request& r, JSValueConst body) {
    ScriptBytes content;
    if (JS_IsUndefined(body)) return;
    if (JS_IsString(body)) {
        const tool::string text = to_string(c, body);
        r.data.push_range(tool::bytes_of(text));
    } else if (script_bytes_of(body, &content)) {
        r.data.push_range({content.data, content.length});
    } else if (!JS_IsObject(body)) {
        throw om::type_error("unsupported request body type");
    } else if (has_files(c, body)) {
        write_parts(c, r, body);
    } else {
        for_each_property(c, body, [&](JSAtom name, const hvalue& value) {
            if (value.is_defined())
                r.parameters.push({tool::utf8::to_wide_string(atom_text(c, name)), to_wstring(c, value.get())});
        });
    }
}

}  // namespace qjs
