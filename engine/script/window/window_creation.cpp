/*
 * Turns the options that a script gives for a new window into a wanted_window, and opens a view
 * from it. Reading and opening are apart: read_window makes no window, so wrong options throw
 * before there is anything to undo, and a caller may still change the result, as modal does when
 * it loads the page itself. open_window then hands the view its parameters and content before the
 * host opens it. The constructor of Window runs both steps and shows the window at the end, since
 * it opens hidden.
 */
#include "script/window/window_creation.h"

#include "dom/document.h"
#include "platform/engine_options.h"
#include "script/components/virtual_nodes.h"
#include "script/document_context.h"
#include "script/language/quantity_classes.h"
#include "script/window/window_members.h"
#include "style/length_resolution.h"

namespace qjs {

namespace {

using html::window_kind, html::window_params;

// Nothing for a missing option, so that the window's own default holds. Serves places as well as
// sizes: x counts from the width of the area, y from its height. Without a parent the area is 1024
// by 748, so a width of 50% is 512 pixels. With a parent's page, units are resolved against that
// page.
std::optional<int> read_extent(call& c, JSValueConst options, const char* key, html::view* parent, bool is_vertical) {
    const auto given = option(c, options, key, html::size_v());
    if (!given.is_defined()) return {};
    const gool::size area = parent ? parent->application().monitor_work_area(*parent).size() : gool::size{1024, 748};
    const html::document* page = parent ? parent->root() : nullptr;
    if (!page) return html::to_pixels(given, {.width = area.width, .height = area.height, .is_vertical = is_vertical});
    const html::pixels resolved(*parent, *page, given, area.width, area.height);
    return is_vertical ? resolved.get_px_y() : resolved.get_px_x();
}

// The kind is read before all else, so that nothing is opened for a wrong one.
window_kind read_kind(call& c, JSValueConst options, window_kind usual) {
    const int kind = option(c, options, "type", int(usual));
    // A child is no window that a script can open by itself, so its number is treated like one out
    // of range: the usual kind takes its place.
    const bool is_known = kind >= int(window_kind::popup) && kind <= int(window_kind::dialog);
    return is_known && kind != int(window_kind::child) ? window_kind(kind) : usual;
}

}  // namespace

wanted_window read_window(call& c, JSValueConst options, window_kind usual_kind, xview* parent) {
    c.context.page().refuse_orphans();
    c.context.page().require_trust();  // it would look like the program's
    wanted_window wanted;
    window_params& w = wanted.window;
    html::document* page = c.context.document();
    w.kind = read_kind(c, options, usual_kind);
    w.parent = parent;
    w.debug = page ? page->debug_mode : platform::options().debug_mode;
    w.asked_by = page;
    w.url = option(c, options, "url", tool::string());
    // Markup wins over an address. When both are given, the url only says where the markup is
    // taken to lie.
    const hvalue markup = c.context.get(options, "html");
    const bool is_node = virtual_node::is_one(c.context, markup.get());
    if (is_node || JS_IsString(markup.get())) {
        // A node is not turned into text. The page starts as a bare "<html>", and the node travels
        // beside it as the view's first content.
        if (is_node) wanted.content = markup;
        // With the mark of UTF-8, whatever encoding it names: it has been read already.
        wanted.markup = "\xEF\xBB\xBF" + (is_node ? tool::string("<html>") : to_string(c.context, markup.get()));
        // Its files lie beside the page that opens it, and not where the user happens to be.
        if (page) w.url = w.url.is_empty() ? page->url().source : page->resolve_url(w.url);
    } else if (w.url.is_empty()) {
        throw om::type_error("either url or html are required");
    } else if (parent && parent->root()) {
        // Resolved against the parent's page, not the one whose script is running; without a
        // parent page the address stays as given.
        w.url = parent->root()->resolve_url(w.url);
    }
    // The defaults go by the caller's usual kind and not by the type read above: a dialog asked
    // for by `new Window` still gets the caption and alignment of a frame.
    const bool is_dialog = usual_kind == window_kind::dialog;
    w.caption = option(c, options, "caption", is_dialog ? tool::ustring() : tool::ustring(u"(no caption)"));
    w.alignment = option(c, options, "alignment", is_dialog ? middle_of_parent : 0);
    // Set only when given, because 0 is a number that a script may mean.
    if (const int screen = option(c, options, "screen", no_int); screen != no_int) w.monitor = screen;
    w.width = read_extent(c, options, "width", parent, false);
    w.height = read_extent(c, options, "height", parent, true);
    w.x = read_extent(c, options, "x", parent, false);
    w.y = read_extent(c, options, "y", parent, true);
    w.is_client_area = option(c, options, "client", false);
    // These are the numbers of the WINDOW_ constants, 0 to 5. One outside is moved to the nearest:
    // 9 becomes 5, WINDOW_FULL_SCREEN.
    w.state = html::iwindow::state(std::clamp(option(c, options, "state", 0), 0, 5));
    wanted.parameters = c.context.get(options, "parameters");
    return wanted;
}

void open_window(xwing::view<xview>& v, wanted_window& wanted) {
    v.parameters = wanted.parameters;
    v.address_opened = wanted.window.url;
    v.first_content = wanted.content;
    // Points into wanted.markup without copying, so wanted must stay alive and unchanged until
    // open has returned.
    wanted.window.markup = {reinterpret_cast<const tool::byte*>(wanted.markup.c_str()), size_t(wanted.markup.length())};
    if (!v.host().open(wanted.window)) throw om::error("the window can't be opened");
}

// The object is there before the page is, whose scripts find it as Window.this.
JSValue construct_window(JSContext* context, JSValueConst new_target, int count, JSValueConst* arguments,
                         int class_id) {
    return guarded(context, [&] {
        call c{context, new_target, count, arguments};
        const JSValueConst options = c.argument(0);
        if (!JS_IsObject(options)) throw om::type_error("invalid window creation parameters");
        const tool::handle<xview> parent = option(c, options, "parent", tool::as<xview>(c.context.view()));
        wanted_window wanted = read_window(c, options, window_kind::frame, parent.get());
        const tool::handle<xwing::view<xview>> v = new xwing::view<xview>;
        // The object holds the view by a weak handle only, while the view holds the object.
        // Dropping the object in a script therefore doesn't end the window.
        hvalue object(construct(context, new_target, class_id, stored_form(window_link{v.get()})));
        v->window_object = object;
        open_window(*v, wanted);
        v->host().show();
        return object.release();
    });
}

}  // namespace qjs
