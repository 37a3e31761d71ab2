/*
 * Lets scripts copy and paste through the system clipboard, with one property of an object for
 * each format. On the way out, exchange_data_in turns the properties named after formats into
 * items, item_in choosing the conversion, and write puts them on the clipboard together. On the
 * way in, read resolves the items one by one and value_of makes a script value of each. Writing
 * first passes require_right_to_write; reading and asking for a format first pass the page's
 * require_trust. A conversion that yields nothing leaves its format out, while one that throws
 * ends the whole call.
 */
#include "script/web/clipboard_object.h"

#include "dom/document.h"
#include "dom/markup.h"
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "platform/exchange/html_clipboard.h"
#include "platform/exchange/system_clipboard.h"
#include "script/binding/class_table.h"
#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/object_properties.h"
#include "script/script_runtime.h"
#include "view/page_rights.h"

namespace qjs {

namespace {

using namespace html::clipboard;

// The formats that scripts can name. As xml is not among them, format_called never answers with
// it.
constexpr clipboard_format formats[] = {clipboard_format::text, clipboard_format::html, clipboard_format::link,
                                        clipboard_format::json, clipboard_format::file, clipboard_format::image};

std::optional<clipboard_format> format_called(std::string_view name) {
    for (clipboard_format f : formats) {
        if (name == format_name(f)) return f;
    }
    return {};
}

// ---- From scripts

tool::handle<item> markup_item(call& c, JSValueConst value) {
    // The source address is that of the script's own page, unless an element is given: then its
    // own document counts. Without a page it is empty.
    const html::document* page = c.context.document();
    tool::string markup;
    if (JS_IsObject(value)) {
        auto& e = unwrap<html::element>(value);
        markup = tool::utf8::from_wchars(html::outer_markup(e));
        page = e.get_document();
    } else {
        markup = to_string(c.context, value);
    }
    return new html_item(cf_html_from_fragment(markup, page ? page->url().source : tool::string()));
}

tool::handle<item> link_in(call& c, JSValueConst value) {
    if (JS_IsString(value)) return new link_item({}, to_wstring(c.context, value));
    // A string was the bare address, without a caption. Of an object, a missing caption or url
    // counts as empty text.
    if (!JS_IsObject(value)) return nullptr;
    return new link_item(option(c, value, "caption", tool::ustring()), option(c, value, "url", tool::ustring()));
}

tool::handle<item> files_in(call& c, JSValueConst value) {
    tool::array<tool::ustring> names;
    if (JS_IsString(value)) names.push(to_wstring(c.context, value));
    // JS_IsArray may answer -1 for a failure, so only a positive answer counts as a list.
    if (JS_IsArray(c.context, value) > 0) names = from_script<tool::array<tool::ustring>>(c, value);
    return names.is_empty() ? nullptr : new file_item(names);
}

tool::handle<item> json_in(call& c, JSValueConst value) {
    const hvalue text(JS_JSONStringify(c.context, value, JS_UNDEFINED, JS_UNDEFINED));
    // Cycles and throwing toJSON methods end here; the script's own exception is still pending and
    // is the one to be passed on.
    if (JS_IsException(text.get())) throw exec_exception();
    const tool::string json = to_string(c.context, text.get());
    return new json_item(tool::bytes_of(json));
}

tool::handle<item> image_in(JSValueConst value) {
    gool::image* image = find_native<gool::image>(native_in(value));
    return image ? new image_item(image) : nullptr;
}

tool::handle<item> item_in(call& c, clipboard_format format, JSValueConst value) {
    // Who pastes or drops files has chosen them, and no stranger.
    const bool names_files = format == clipboard_format::file || format == clipboard_format::link;
    // Null makes exchange_data_in leave out this format, while the others of the same object still
    // go through.
    if (names_files && html::is_strangers_doing()) return nullptr;
    switch (format) {
        case clipboard_format::text: return new text_item(to_wstring(c.context, value));
        case clipboard_format::html: return markup_item(c, value);
        case clipboard_format::link: return link_in(c, value);
        case clipboard_format::file: return files_in(c, value);
        case clipboard_format::json: return json_in(c, value);
        case clipboard_format::image: return image_in(value);
        case clipboard_format::xml: break;
    }
    return nullptr;
}

// ---- Members. What people copy elsewhere may be their passwords.

void require_right_to_write() {
    if (!html::was_just_asked()) throw om::type_error("operation disabled");
}

bool write(call& c, JSValueConst value) {
    require_right_to_write();
    const tool::handle<data> all = exchange_data_in(c, value);
    bool is_unknown = false;  // else it is to be emptied
    // No items can mean two things. write({}) has no properties and empties the clipboard;
    // write({foo: 1}) names no known format, so it answers false and leaves the clipboard as it
    // was.
    if (JS_IsObject(value) && !all->size())
        for_each_property(c.context, value, [&](JSAtom, const hvalue&) { is_unknown = true; });
    if (is_unknown) return false;
    put(*all);
    return true;
}
bool write_text(tool::ustring text) {
    require_right_to_write();
    put_text(text);
    return true;
}

// Null: it is left out.
hvalue value_of(const xcontext& c, item& one) {
    const tool::bytes bytes = one.bytes();
    const tool::chars text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    // The cast relies on items of the html format being html_item objects; another class with that
    // format would break it.
    if (one.format == clipboard_format::html) return hvalue(make_string_utf8(c, static_cast<html_item&>(one).markup()));
    if (one.format != clipboard_format::json) return hvalue(value_to_js(c, one.value()));
    // JS_ParseJSON needs a zero behind the last byte, which a view of the item's bytes doesn't
    // promise, so they are copied into a string.
    const tool::string json = text;
    hvalue parsed(JS_ParseJSON(c, json.c_str(), size_t(json.length()), "<clipboard>"));
    if (!JS_IsException(parsed.get())) return parsed;
    // Text that is no JSON is not an error of the script. The exception is taken and freed, or it
    // would stay pending and surface in a later call.
    JS_FreeValue(c, JS_GetException(c));
    return {};
}

hvalue read(const xcontext& c) {
    c.page().require_trust();
    // Without a prototype, the object has no names but those of the formats found, so a test such
    // as "toString" in it fails.
    hvalue found(JS_NewObjectProto(c, JS_NULL));
    const tool::handle<data> all = get();
    // With no data at all the loop is skipped, and the script gets an empty object.
    for (int i = 0; all && i < all->size(); ++i) {
        const tool::handle<item> one = all->resolve_item(i);
        hvalue value = one && one->format != clipboard_format::xml ? value_of(c, *one) : hvalue();
        if (value.is_defined()) JS_SetPropertyStr(c, found.get(), format_name(one->format), value.release());
    }
    return found;
}

JSValue read_text(const xcontext& c) {
    c.page().require_trust();
    tool::ustring text;
    return get_text(text) ? make_string(c, text) : JS_UNDEFINED;
}

bool has(const xcontext& c, tool::string name) {
    c.page().require_trust();
    // An unknown name, "xml" included, answers false without asking the clipboard.
    const std::optional<clipboard_format> format = format_called(name.view());
    return format && has_format(*format);
}

constinit const auto clipboard_members =
    functions(method<read>("read", 0), method<read_text>("readText", 0), method<write>("write", 1),
              method<write_text>("writeText", 1), method<has>("has", 1));

}  // namespace

tool::handle<data> exchange_data_in(call& c, JSValueConst value) {
    const tool::handle<data> all = new data;
    if (!JS_IsObject(value)) return all;
    JSPropertyEnum* names = nullptr;
    uint32_t count = 0;
    if (JS_GetOwnPropertyNames(c.context, &names, &count, value, JS_GPN_STRING_MASK | JS_GPN_ENUM_ONLY))
        throw exec_exception();
    std::vector<hatom> keys;
    for (uint32_t i = 0; i < count; ++i) keys.emplace_back(c.context, names[i].atom);
    // Frees the array alone: its atoms now belong to the keys. It is done before the loop, where
    // conversions may throw and would leave the array behind.
    js_free(c.context, names);
    for (const hatom& key : keys) {
        const hvalue name(JS_AtomToString(c.context, key));
        const std::optional<clipboard_format> format = format_called(to_string(c.context, name.get()).view());
        if (!format) continue;
        if (const tool::handle<item> one = item_in(c, *format, c.context.get(value, key).get())) all->add_item(one);
    }
    return all;
}

void declare_clipboard(JSContext* c) {
    hvalue clipboard(JS_NewObject(c));
    install(c, clipboard.get(), clipboard_members);
    // JS_SetPropertyStr takes over the reference, hence release; the global object is only
    // borrowed for the call and its handle frees it.
    JS_SetPropertyStr(c, hvalue(JS_GetGlobalObject(c)).get(), "Clipboard", clipboard.release());
}

}  // namespace qjs
