/*
 * Fills a new script context with its classes, modules and global functions. A table pairs each
 * declaring function with the kind of context it is for, and `declare_classes` walks it from top
 * to bottom, calling those that fit. The order of the table is therefore the order in which
 * scripts' globals come into being, and the variables of the host are set after all the rest.
 */
#include "script/context_classes.h"

#include "foundation/text_convert.h"
#include "script/asset_class.h"
#include "script/audio_class.h"
#include "script/binary_json.h"
#include "script/collections/child_lists.h"
#include "script/collections/node_iterator.h"
#include "script/components/reactor_namespace.h"
#include "script/console.h"
#include "script/context_globals.h"
#include "script/debugger/debug_module.h"
#include "script/document_context.h"
#include "script/dom/iterators.h"
#include "script/dom/named_elements.h"
#include "script/dom/node_classes.h"
#include "script/events/event_class.h"
#include "script/events/window_events.h"
#include "script/graphics/graphics_class.h"
#include "script/intl/intl_object.h"
#include "script/language/markup_globals.h"
#include "script/language/quantity_classes.h"
#include "script/modules/system_modules.h"
#include "script/native_functor.h"
#include "script/script_runtime.h"
#include "script/selection/range_class.h"
#include "script/selection/selection_class.h"
#include "script/selection/transaction_class.h"
#include "script/storage/storage_classes.h"
#include "script/style/computed_style.h"
#include "script/uv/system_module.h"
#include "script/value_conversion.h"
#include "script/web/clipboard_object.h"
#include "script/web/fetch.h"
#include "script/web/web_objects.h"
#include "script/web/websocket_class.h"
#include "script/window/gamepad_class.h"
#include "script/window/script_window.h"

namespace qjs {

namespace {

// Of programs, some have no page. What reaches beyond a page isn't for those in a sandbox.
enum class place { everywhere, pages, outside_sandbox, trusted, programs };
using enum place;

// A plain function pointer also takes a lambda without captures, which is how single classes and
// modules get into a constexpr table. An entry that names no place is declared in every context,
// sandboxed or not, so whatever reaches beyond the page has to name one.
struct entry {
    void (*declare)(JSContext*);
    place where = everywhere;
};

// What the host has set for all pages of the thread.
void declare_host_variables(JSContext* c) {
    const hvalue global(JS_GetGlobalObject(c));
    // These are ordinary assignments to the global object, made after the other entries have run,
    // so a variable named like an earlier global is assigned over it.
    for (const auto& variable : runtime::variables) {
        const hatom name(c, JS_NewAtom(c, tool::utf8::from_wchars(variable.key).c_str()));
        // JS_SetProperty takes over the value even when it fails. A variable that can't be set is
        // skipped, and its exception is fetched and freed: left pending, it would turn up in
        // whatever runs next in this context.
        if (JS_SetProperty(c, global.get(), name, value_to_js(c, variable.value)) < 0)
            JS_FreeValue(c, JS_GetException(c));
    }
}

// Later ones may use what earlier ones have declared.
constexpr entry entries[] = {
    {declare_intl},
    {declare_console},
    {[](JSContext* c) { declare(c, binary_json_class); }},
    {declare_graphics_classes},
    {declare_quantity_classes},
    {declare_markup_globals},
    {declare_reactor},
    {declare_native_functor},
    {declare_asset_class},
    {[](JSContext* c) { declare(c, url_class); }},
    {[](JSContext* c) { declare(c, url_module); }},
    {[](JSContext* c) { declare(c, path_module); }},
    {[](JSContext* c) { declare(c, fenlow_module); }},
    {declare_system_module, outside_sandbox},
    {[](JSContext* c) { declare(c, environment_module); }, outside_sandbox},
    {[](JSContext* c) { declare(c, process_module); }, outside_sandbox},
    {[](JSContext* c) { declare(c, debug_module); }, trusted},  // it looks into all functions that run
    {declare_zip_classes},
    {declare_navigator},
    {declare_node_classes, pages},
    {declare_event_class},
    {declare_window_class, outside_sandbox},
    {declare_gamepad_classes, outside_sandbox},
    {declare_fetch, pages},
    {[](JSContext* c) { declare(c, websocket_class); }, pages},
    {[](JSContext* c) { declare(c, iterator_class); }},
    {declare_node_iterator, pages},
    {[](JSContext* c) { declare(c, range_class); }, pages},
    {declare_selection_class, pages},
    {[](JSContext* c) { declare(c, transaction_class); }, pages},
    {[](JSContext* c) { declare(c, node_list_class); }, pages},
    {[](JSContext* c) { declare(c, element_list_class); }, pages},
    {JS_AddIntrinsicBigFloat},
    {JS_AddIntrinsicBigDecimal},
    {JS_AddIntrinsicOperators},
    {[](JSContext* c) { JS_EnableBignumExt(c, true); }},
    {declare_storage, outside_sandbox},
    {[](JSContext* c) { declare(c, tokenizer_class); }, pages},
    {declare_computed_style, pages},
    {declare_clipboard, pages},
    {[](JSContext* c) { declare(c, audio_class); }, pages},
    {declare_css_object, pages},
    {declare_page_globals, pages},
    {declare_window_events, pages},
    {declare_named_elements, pages},
    {declare_program_globals, programs},
    {declare_host_variables, trusted},  // they may replace anything
};

}  // namespace

// Meant for a context that has none of this yet. Whether it is sandboxed, trusted or a bootstrap
// one must be settled before the call, since the entries are chosen by that here and not looked at
// again.
void declare_classes(context& c) {
    const auto is_here = [&](place where) {
        // Being outside a sandbox and being trusted are asked without regard to pages, so a
        // bootstrap context can get such entries too.
        if (where == outside_sandbox) return !c.is_sandboxed();
        if (where == trusted) return c.is_trusted();
        // For `pages` the left side is false, which fits when the context isn't a bootstrap one;
        // for `programs` it is true and fits when it is. So exactly one of `declare_page_globals`
        // and `declare_program_globals` runs in any context.
        return where == everywhere || (where == programs) == c.is_bootstrap();
    };
    for (const entry& e : entries) {
        if (is_here(e.where)) e.declare(c);
    }
}

}  // namespace qjs
