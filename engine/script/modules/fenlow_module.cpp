// The module "@fenlow": what belongs to no other one.
#include "dom/document.h"
#include "foundation/date_time.h"
#include "foundation/engine_version.h"
#include "foundation/guid.h"
#include "foundation/json_reader.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "script/document_context.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "script/language/quantity_classes.h"
#include "script/module_loading.h"
#include "script/modules/script_compiler.h"
#include "script/modules/system_modules.h"
#include "script/native_library.h"
#include "style/length_resolution.h"
#include "view/view.h"

#include <mutex>

namespace qjs {

namespace {

// ---- What the page's document does: its members, called without it

hvalue call_member(call& c, const member_rows& rows, std::string_view name, JSValueConst self, int skipped = 0) {
    // The name must stand in the rows, and as a method with a magic number, not as a getter:
    // neither is checked. `skipped` leaves out leading arguments, and a call with none still
    // passes a count of 0.
    const auto row = std::ranges::find(rows.members, name, &member::name);
    const JSValue answer = row->u.func.cfunc.generic_magic(c.context, self, std::max(0, c.count - skipped),
                                                           c.arguments + skipped, row->magic);
    // The error already waits in the context; the C++ exception only carries control back to the
    // binding.
    if (JS_IsException(answer)) throw exec_exception();
    return hvalue(answer);
}

// Throws where there is no document, so that the functions built on it fail before they touch
// anything.
hvalue document_of(const xcontext& c) {
    if (!c.document()) throw om::type_error("operation disabled");
    return c.page().document_object();
}

// The table and the name are fixed at compile time, and each pair makes a function of its own that
// fits a row of exports. The script's arguments go on unchanged.
template <const member_rows& Rows, fixed_text Name>
hvalue of_document(call& c) {
    return call_member(c, Rows, Name.text, document_of(c.context).get());
}

// The first argument is the object to listen on, and what follows it goes to its "once". The
// document is fetched first: without one, this throws before a listener is added. The answer is
// the document, not the object.
hvalue once(call& c) {
    hvalue page = document_of(c.context);
    call_member(c, listener_members, "once", c.count ? c.arguments[0] : JS_UNDEFINED, 1);
    return page;
}

// ---- Lengths and names

double device_pixels(const xcontext& c, JSValueConst length, tool::string axis) {
    // Any axis but "height" means the horizontal one, an empty name included.
    if (!c.view()) throw om::type_error("operation disabled");
    const bool is_vertical = axis == "height";
    const gool::size ppi = c.view()->pixels_per_inch();
    // A plain number is in CSS pixels, 96 to the inch: 48 on a screen of 144 per inch gives 72.
    if (JS_IsNumber(length)) return to_double(c, length) * (is_vertical ? ppi.height : ppi.width) / 96;
    const html::size_v read = read_length(c, length).value_or(html::size_v());
    // Covers both a value that can't be read as a length and one that reads as undefined.
    if (!read.is_defined()) throw om::type_error("not a length");
    const html::pixels measure(*c.view(), *c.document(), read);
    return is_vertical ? measure.y() : measure.x();
}

// As databases and servers take them (RFC 9562, version 4). Those that are ordered by time are longer, and never repeat
// one, whichever thread asks.
tool::string make_name(bool is_ordered) {
    if (!is_ordered) return tool::make_uuid_string();
    // One lock and one last value for the whole process, as each thread may run scripts of its
    // own.
    static std::mutex lock;
    static int64_t last;
    std::lock_guard guard(lock);
    // At least one more than the last, even if the clock stands still or is set back: two calls
    // within tick 1000 get 1000 and 1001.
    last = std::max(last + 1, tool::date_time::now().ticks());
    // Both halves have eight digits with leading zeros, so that comparing the texts compares the
    // times. The GUID keeps apart the names that two processes make at the same tick.
    return tool::format("%08X%08X.%s", uint32_t(last >> 32), uint32_t(last), tool::make_guid_string());
}

// ---- Modules and values

// What goes wrong in the module isn't told.
hvalue import_now(call& c, tool::string name) {
    // Level 0 would be this native function, level 1 is the script that called it. Its name is the
    // base for relative imports; if it has none, the base is empty.
    const hatom caller(c.context, JS_GetScriptOrModuleName(c.context, 1));
    const tool::string base = caller == JS_ATOM_NULL
                                  ? tool::string()
                                  : to_string(c.context, hvalue(JS_AtomToString(c.context, caller)).get());
    try {
        return import_from(c.context, base, name);
    } catch (const exec_exception&) {
        // Takes the pending exception out of the context and frees it. Left there, it could turn
        // up in a later call that has nothing to do with it. Other C++ exceptions than
        // exec_exception still reach the script.
        hvalue(JS_GetException(c.context));
        return hvalue(JS_UNDEFINED);
    }
}

bool set_resolver(const xcontext& c, hvalue resolver) {
    // One resolver for each page: a new one replaces the one before. The value isn't checked here.
    c.page().module_url_resolver() = std::move(resolver);
    return true;
}

tool::value parse_value(tool::ustring text) { return tool::xjson::parse(text); }

// ---- Versions

tool::string version() {
    const auto& v = tool::engine_version;
    return tool::format("%d.%d.%d.%d", v[0], v[1], v[2], v[3]);
}
tool::string revision() { return tool::format("%d", tool::engine_build); }

// The exported name may differ from that of the member behind it: "$" calls querySelector and "$$"
// calls querySelectorAll on the document.
constinit const auto rows = functions(
    method<of_document<query_members, "querySelector">>("$", 1),
    method<of_document<query_members, "querySelectorAll">>("$$", 1),
    method<of_document<listener_members, "on">>("on", 3), method<of_document<listener_members, "off">>("off", 1),
    method<once>("once", 4), method<of_document<listener_members, "onGlobalEvent">>("onGlobalEvent", 2),
    method<of_document<listener_members, "offGlobalEvent">>("offGlobalEvent", 1),
    method<device_pixels>("devicePixels", 2), method<make_name>("uuid", 1), method<compile_file>("compileFile", 2),
    method<import_now>("import", 1), method<load_native_library>("loadLibrary", 1),
    method<parse_value>("parseValue", 1), method<set_resolver>("setModuleUrlResolver", 1), getter<version>("VERSION"),
    getter<revision>("REVISION"), constant("QUICKJS_VERSION", "2024-01-13"));

}  // namespace

constinit const builtin_module fenlow_module{.name = "@fenlow", .exports = rows, .more_exports = {&byte_tools}};

}  // namespace qjs
