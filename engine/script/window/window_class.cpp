// The class Window: how windows are found, closed, and given another page.
#include "dom/document.h"
#include "script/asset_class.h"
#include "script/components/component_updates.h"
#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/foreign_page.h"
#include "script/script_runtime.h"
#include "script/window/window_members.h"
#include "view/page_rights.h"

namespace qjs {

namespace {

xview* window_of(const xcontext& c) { return window_around(c, c.view()); }

// ---- Windows of the program

// One for all pages of this machine, and one for each origin of the network.
hvalue shared_object(const xcontext& c) {
    c.page().refuse_orphans();
    const html::document* page = c.document();
    hvalue& shared = c.runtime().shared_objects[page ? html::origin_of(*page).server.c_str() : ""];
    if (!shared.is_defined()) shared = hvalue(JS_NewObject(c));
    return shared;
}

std::vector<tool::handle<xview>> all_windows(const xcontext& c) { return windows_in_reach(c); }

xview* parent_window(const xcontext& c, xview& v) {
    html::view* above = v.parent_view();
    return above && may_reach(c, *above) ? tool::as<xview>(above) : nullptr;
}

// ---- One of them

bool is_alive(window_link& w) { return native<xview>::find({holds<window_link>, &w}); }

// What a program tells a window, and asks it, is for the page that it has opened there and for its own. A link may have
// led to somebody else's.
bool is_meant(const xcontext& c, const xview& v) { return c.page().is_trusted() || v.was_opened_for(c.document()); }

// It closes when the script has ended, unless its page refuses.
bool close(const xcontext& c, xview* v, JSValueConst value) {
    xwing::window_host* host = v ? xwing::window_host::of(*v) : nullptr;
    if (!host) return false;
    v->close_result = hvalue::hold(is_missing(value) || !is_meant(c, *v) ? JS_UNDEFINED : value);
    // A page of another server ends a window that the program has opened for it, and not the program.
    if (!c.page().is_trusted() && !v->parent_view()) return false;
    host->request_close(true);
    return true;
}

bool load(const xcontext& c, xview& v, tool::string url) {
    c.page().refuse_orphans();
    // What strangers print has no window to itself, nor has the page around it.
    if (!c.page().is_trusted() && (v.is_print_view() || v.view_around())) return false;
    const tool::handle<xview> keep = &v;
    // A name means what lies beside the page that shows, but nothing of a stranger's.
    const html::document* beside = html::is_trusted(v.root()) ? v.root() : c.document();
    return v.load_url(beside ? beside->resolve_url(url) : url, c.document());
}

bool update(const xcontext& c, xview& v) {
    const tool::handle<xview> keep = &v;
    render_requested(c);
    if (!v.is_closing()) v.update_now();
    return true;
}

hvalue parameters(const xcontext& c, xview& v) {
    return is_meant(c, v) && v.parameters.is_defined() ? as_known_to(c, v.parameters) : hvalue(JS_NULL);
}
html::document* document_of(xview& v) { return v.root(); }

constexpr uint8_t shown = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;

constinit const auto life_rows =
    members(method<close>("close", 1), getter<parameters>("parameters", shown), method<load>("load", 1),
            getter<is_alive>("isAlive", shown), getter<document_of>("document", shown),
            getter<parent_window>("parent", shown), method<update>("update", 0));

constinit const auto life_statics =
    functions(constant("WINDOW_STATE_NA", 0, JS_PROP_ENUMERABLE), constant("WINDOW_SHOWN_NA", 0, JS_PROP_ENUMERABLE),
              constant("WINDOW_SHOWN", 2, JS_PROP_ENUMERABLE), constant("WINDOW_MINIMIZED", 3, JS_PROP_ENUMERABLE),
              constant("WINDOW_MAXIMIZED", 4, JS_PROP_ENUMERABLE), constant("WINDOW_HIDDEN", 1, JS_PROP_ENUMERABLE),
              constant("WINDOW_FULL_SCREEN", 5, JS_PROP_ENUMERABLE), constant("FRAME_WINDOW", 5, JS_PROP_ENUMERABLE),
              constant("DIALOG_WINDOW", 6, JS_PROP_ENUMERABLE), constant("POPUP_WINDOW", 2, JS_PROP_ENUMERABLE),
              constant("TOOL_WINDOW", 3, JS_PROP_ENUMERABLE), getter<window_of>("this", shown),
              getter<shared_object>("share", shown), getter<all_windows>("all", shown));

// ---- Behaviors of the window itself are properties of its object, by their own names.

int get_own_property(JSContext* c, JSPropertyDescriptor* out, JSValueConst object, JSAtom name) {
    const tool::handle<xview> v = find_native<xview>(native_in(object));
    if (!v || !v->window_behaviors()) return 0;
    html::ctl* found = find_behavior(c, v->window_behaviors(), name);
    if (!found) return 0;
    if (out) *out = {listed, wrap_asset(c, found->as_asset()), JS_UNDEFINED, JS_UNDEFINED};
    return out && JS_IsException(out->value) ? -1 : 1;
}

constinit const JSClassExoticMethods window_hooks{.get_own_property = get_own_property};

}  // namespace

constinit const script_class window_class{.name = "Window",
                                          .holds = holds<window_link>,
                                          .constructor = {construct_window},
                                          .members = life_rows,
                                          .statics = life_statics,
                                          .exotic = &window_hooks};

void declare_window_class(JSContext* context) {
    declare(context, window_class);
    const hvalue prototype(JS_GetClassProto(context, window_class.id));
    install(context, prototype.get(), window_input_members);
    // A page that nobody trusts hears of its window. Where that stands, and what it asks or looks like, is up to
    // others.
    const bool is_strangers = !context::of(context).is_trusted();
    for (const member_rows* group :
         {&window_geometry_members, &window_appearance_members, &window_dialog_members, &window_media_members}) {
        if (!is_strangers) install(context, prototype.get(), *group);
    }
    const hvalue constructor = xcontext(context).get(prototype.get(), name::constructor);
    for (const member_rows* group : {&window_geometry_statics, &window_input_statics, &window_media_statics})
        install(context, constructor.get(), *group);
}

}  // namespace qjs
