// What a script sends, as the data of a request.
#include "foundation/encodings.h"
#include "foundation/mapped_file.h"
#include "foundation/mime_types.h"
#include "foundation/text_convert.h"
#include "net/multipart_writer.h"
#include "script/object_properties.h"
#include "script/uv/files.h"
#include "script/web/request_class.h"

namespace qjs {

namespace {

// Only strings count; a property of another kind reads as empty, so bytes with a number as their
// fileName are no file.
tool::string text_at(const xcontext& c, JSValueConst object, const char* key) {
    const hvalue text = c.get(object, key);
    return JS_IsString(text.get()) ? to_string(c, text.get()) : tool::string();
}

// A File of "@sys", or bytes with a "fileName" and a "mimeType".
bool is_file(const xcontext& c, JSValueConst value) {
    if (path_of_file(value)) return true;
    ScriptBytes content;
    return script_bytes_of(value, &content) && !text_at(c, value, "fileName").is_empty() &&
           !text_at(c, value, "mimeType").is_empty();
}

// One that can't be read is left out.
void write_file(const xcontext& c, html::multipart_writer& writer, const tool::string& field, JSValueConst value) {
    tool::string name = text_at(c, value, "fileName"), type = text_at(c, value, "mimeType");
    ScriptBytes content;
    // Bytes are tried first and use the two properties as they are; for them is_file has made sure
    // that neither is empty.
    if (script_bytes_of(value, &content)) return writer.add_file(field, {content.data, content.length}, name, type);
    // Callers must have asked is_file: what passed it without being bytes has a path, and without
    // one this would dereference an empty optional.
    const tool::string path = *path_of_file(value);
    tool::mm_file file;
    if (!file.open(path)) return;
    // Properties of the object win over what the path tells: "/tmp/a.png" is sent as "a.png"
    // unless a fileName is given.
    if (name.is_empty()) name = path.view().substr(path.view().rfind('/') + 1);
    if (type.is_empty()) type = tool::type_of_file(path);
    writer.add_file(field, file.content(), name, type);
}

bool has_files(const xcontext& c, JSValueConst fields) {
    bool any = false;
    // A single file among the fields is enough to make the whole body multipart.
    for_each_property(c, fields, [&](JSAtom, const hvalue& value) { any |= is_file(c, value.get()); });
    return any;
}

void write_parts(const xcontext& c, html::request& r, JSValueConst fields) {
    html::multipart_writer writer(r);
    for_each_property(c, fields, [&](JSAtom name, const hvalue& value) {
        if (!value.is_defined()) return;
        if (is_file(c, value.get()))
            write_file(c, writer, atom_text(c, name), value.get());
        else
            writer.add_field(atom_text(c, name), to_wstring(c, value.get()));
    });
    // Comes after the last part, since a multipart body ends with a closing boundary.
    writer.finish();
}

}  // namespace

// The order of the tests matters: bytes and files are objects too, and would be taken for a set of
// fields if they came later. Undefined leaves the request as it is, while null, numbers and
// booleans are refused.
void set_script_body(const xcontext& c, html::request& r, JSValueConst body) {
    ScriptBytes content;
    if (JS_IsUndefined(body)) return;
    if (JS_IsString(body)) {
        // A script string may hold half of a surrogate pair, which has no valid form in UTF-8, so
        // the text is made valid before it is sent.
        const tool::string text = tool::valid_utf8(to_string(c, body));
        r.data.push_range(tool::bytes_of(text));
    } else if (script_bytes_of(body, &content)) {
        r.data.push_range({content.data, content.length});
    } else if (const std::optional<tool::string> path = path_of_file(body)) {
        tool::mm_file file;
        // Here the file is the whole body, so failing to open it is an error, whereas write_file
        // just leaves out its part.
        if (!file.open(*path)) throw om::type_error("cannot open the file");
        r.data.push_range(file.content());
    } else if (!JS_IsObject(body)) {
        throw om::type_error("unsupported request body type");
    } else if (has_files(c, body)) {
        write_parts(c, r, body);
    } else {
        // Without files the fields become parameters of the request: {a: 1, b: undefined} gives a
        // single one, a with the text "1".
        for_each_property(c, body, [&](JSAtom name, const hvalue& value) {
            if (value.is_defined())
                r.parameters.push({tool::utf8::to_wide_string(atom_text(c, name)), to_wstring(c, value.get())});
        });
    }
}

}  // namespace qjs
