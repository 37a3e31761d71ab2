// Zip archives for scripts: Zip.openFile("a.zip").item("readme.txt").data
#include "dom/document.h"
#include "foundation/encodings.h"
#include "foundation/mapped_file.h"
#include "foundation/text_convert.h"
#include "foundation/zip_cabinet.h"
#include "platform/engine_options.h"
#include "script/document_context.h"
#include "script/dom/iterators.h"
#include "script/modules/system_modules.h"
#include "script/uv/file_work.h"
#include "view/view.h"

namespace qjs {

namespace {

using tool::cabinet;
using archive = tool::handle<cabinet>;
using zip_item = tool::handle<cabinet::item>;

// ---- Reading

archive make_empty() { return new cabinet; }

// openFile and openData both end here. Only data that is_zip turns down throws. When load_zip
// fails later on, the archive is still returned with a message on the console, so a script that
// needs the whole content has to look at the items it got.
archive read_archive(const xcontext& c, tool::bytes data, const tool::string& password) {
    if (!tool::is_zip(data)) throw om::type_error("not a zip");
    const archive made = new cabinet;
    tool::string broken;
    if (!made->load_zip(data, password, &broken))
        c.print(html::debug_severity::rejected,
                u"zip: \"" + tool::utf8::to_wide_string(broken) +
                    u"\" is damaged or needs another password; it and what follows it are missing\n");
    return made;
}

// Called before the disk is touched. openData and toData work in memory and do without it.
void require_files(const xcontext& c) {
    if (!c.has_feature(platform::engine_options::files)) throw om::type_error("file I/O is disabled");
}

archive open_file(const xcontext& c, file_path path, tool::string password) {
    require_files(c);
    tool::mm_file file;
    if (!file.open(path.text)) throw om::type_error("reading file");
    return read_archive(c, file.content(), password);
}

archive open_data(const xcontext& c, JSValueConst data, tool::string password) {
    // Starts as null and 0 because the answer of script_bytes_of isn't looked at: a value without
    // bytes goes on as an empty range, and is_zip in read_archive has to judge that.
    ScriptBytes content{};
    script_bytes_of(data, &content);
    return read_archive(c, {content.data, content.length}, password);
}

// ---- Items

int count(cabinet& a) { return a.item_count(); }
// Doesn't check the index itself. find_item compares it with item_count before it asks.
zip_item item_at(cabinet& a, int index) { return a.item_at(index); }

// A string is a name even when it looks like a number: item("0") looks for an entry called 0,
// item(0) takes the first one.
zip_item find_item(const xcontext& c, cabinet& a, JSValueConst name_or_index) {
    zip_item found;
    if (JS_IsString(name_or_index)) {
        found = a.find_item(to_string(c, name_or_index));
    } else {
        // Turned down before the conversion, which could run the valueOf of an object or make an
        // index out of undefined.
        if (JS_IsObject(name_or_index) || is_undefined(name_or_index)) throw om::type_error("name or index");
        const int index = to_int(c, name_or_index);
        // An index of -1 or of item_count leaves `found` empty, so it ends in the same range error
        // as an unknown name.
        if (index >= 0 && index < a.item_count()) found = a.item_at(index);
    }
    if (!found) throw om::range_error("out of range");
    return found;
}

bool mount(const xcontext& c, cabinet& a, tool::string address, tool::string scope) {
    if (!c.view()) throw om::type_error("operation disabled");
    const bool is_global = scope == "global";
    // Archives come before the disk and the network: what others mount there would be the scripts of the pages around
    // them, and of those that come after.
    if (is_global && c.page().is_alone()) throw om::type_error("operation disabled");
    // Only the exact word "global" mounts for the whole view. With any other scope, an empty one
    // too, the archive belongs to the document of the calling script.
    is_global ? c.view()->mount_archive(address, &a) : c.document()->mount_archive(address, &a);
    return true;
}

zip_item make_item() { return new cabinet::item; }
bool is_file(cabinet::item& i) { return !i.is_folder; }
bool is_folder(cabinet::item& i) { return i.is_folder; }
tool::string path(cabinet::item& i) { return i.name; }
// Attributes with the top bit set come out negative: 0x81FF0000 reads as -2113994752. Given back
// to a generator's entry, that number becomes 0x81FF0000 again, as entries_of cuts it to 32 bits.
int attributes(cabinet::item& i) { return int(i.attributes); }
tool::bytes data(cabinet::item& i) { return i.data; }

// ---- Writing: the generator gives [path, data, attributes] for 0, 1, 2 …, until it gives something else

tool::zip_producer entries_of(const xcontext& c, JSValueConst generator) {
    // Thrown while the arguments of zip_to_memory or zip_to_file are still being made, so a wrong
    // generator fails before anything is written.
    if (!JS_IsFunction(c, generator)) throw om::type_error("function expected");
    // The lambda holds `generator` without a reference of its own. It must not outlive the script
    // call that the generator is an argument of.
    return [c, generator, next = 0](tool::string& name, tool::array<tool::byte>& data, uint32_t& attributes) mutable {
        constexpr uint32_t usual_file = 0x81FF0000;  // a regular one, with all rights
        const hvalue entry = c.call(generator, JS_UNDEFINED, {hvalue(JS_NewInt32(c, next++))});
        // JS_IsArray gives 0 for other values and a negative number on failure; both end the
        // archive. For two entries the generator is called with 0, 1 and 2, and its third answer,
        // say undefined, is the end.
        if (JS_IsArray(c, entry.get()) <= 0) return false;
        name = to_string(c, item_of_array(c, entry.get(), 0).get());
        const hvalue content = item_of_array(c, entry.get(), 1), given = item_of_array(c, entry.get(), 2);
        // Bytes are tried first, then text. Anything else leaves `data` as the writer has handed
        // it in.
        if (ScriptBytes bytes; script_bytes_of(content.get(), &bytes))
            data = tool::array<tool::byte>(tool::bytes(bytes.data, bytes.length));
        else if (JS_IsString(content.get()))
            data = tool::array<tool::byte>(tool::bytes_of(to_string(c, content.get()).to_slice()));
        // -1 stands for "not given", so a script that passes -1 itself gets the usual attributes
        // too. Other numbers keep their low 32 bits.
        const int64_t number = JS_IsNumber(given.get()) ? to_int64(c, given.get()) : -1;
        attributes = number == -1 ? usual_file : uint32_t(number);
        return true;
    };
}

// Failure throws here, while to_file answers false for it. This way takes no password.
tool::array<tool::byte> to_data(const xcontext& c, JSValueConst generator) {
    tool::array<tool::byte> out;
    if (!tool::zip_to_memory(entries_of(c, generator), out)) throw om::error("the archive can't be written");
    return out;
}

bool to_file(const xcontext& c, file_path path, JSValueConst generator, tool::string password) {
    require_files(c);
    return tool::zip_to_file(path.text, entries_of(c, generator), password);
}

constinit const auto zip_members = members<self_or<"Zip was deleted">>(
    tag("Zip"), getter<count>("length"), method<find_item>("item", 1), method<mount>("mountTo", 2),
    method<iterate<cabinet, count, item_at>>(symbol_iterator, 0));
// "open" is a second name for openData: it takes the bytes of an archive and not a path.
constinit const auto zip_statics =
    functions(method<open_file>("openFile", 2), method<open_data>("openData", 2), method<open_data>("open", 2),
              method<to_data>("toData", 2), method<to_file>("toFile", 3));
constinit const auto item_members = members<self_or<"ZipItem was deleted">>(
    tag("ZipItem"), getter<is_file>("isFile"), getter<is_folder>("isDir"), getter<path>("path"),
    getter<attributes>("attributes"), getter<data>("data"));

constinit const script_class item_class{.name = "ZipItem",
                                        .published_on = nullptr,
                                        .holds = holds<cabinet::item>,
                                        .constructor = made_by<make_item>,
                                        .members = item_members};
constinit const script_class zip_class{.name = "Zip",
                                       .holds = holds<cabinet>,
                                       .constructor = made_by<make_empty>,
                                       .members = zip_members,
                                       .statics = zip_statics};

}  // namespace

// Both classes have to be declared first, because the prototypes, and through them the
// constructors, are looked up by the ids of the classes. Afterwards scripts reach the item class
// as Zip.Item.
void declare_zip_classes(JSContext* context) {
    const xcontext c(context);
    declare(context, zip_class);
    declare(context, item_class);
    const hvalue item(JS_GetClassProto(context, item_class.id)), zip(JS_GetClassProto(context, zip_class.id));
    // QuickJS takes over the value of the new property, hence release() for the item constructor.
    // The Zip constructor is only borrowed, and its temporary lives until the call is over.
    JS_DefinePropertyValueStr(context, c.get(zip.get(), "constructor").get(), "Item",
                              c.get(item.get(), "constructor").release(), hidden);
}

}  // namespace qjs
