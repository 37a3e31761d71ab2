// Scripts open menus and other popups. Points of boxes are the digits of a numeric keypad.
#include "view/popups/popups.h"
#include "dom/document.h"
#include "platform/application.h"
#include "script/asset_class.h"
#include "script/components/element_building.h"
#include "script/document_context.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "script/presentation/measured_view.h"
#include "view/view.h"

#include <cmath>
#include <limits>

namespace qjs {

namespace {

using gool::pointf;
using html::element, html::popup_placement;

// Together these are the usual place of a menu: its top left corner lies on the bottom left one of
// its owner.
constexpr int top_left = 7, bottom_left = 1;

// Both points travel in one number, the popup's above the lower 16 bits and the owner's in them.
// Owner point 1 with popup point 7 gives 7 << 16 | 1 = 458753. The owner's has to fit in its 16
// bits, or it would change the other. A half of 0 names no point.
int beside(int owner_point, int popup_point) { return popup_point << 16 | owner_point; }

// Stands for an option that wasn't given. Zero and negative numbers are places too, so neither
// could serve; and as NaN differs even from itself, it has to be tested with isnan.
constexpr double nowhere = std::numeric_limits<double>::quiet_NaN();

struct pair_of_options {
    pointf value;
    bool is_given = false;  // both of them
};
// Half a pair counts as none: with an x of 5 and no y, is_given stays false and the 5 is dropped.
pair_of_options read_pair(call& c, JSValueConst options, const char* first, const char* second) {
    const double a = option(c, options, first, nowhere), b = option(c, options, second, nowhere);
    return std::isnan(a) || std::isnan(b) ? pair_of_options() : pair_of_options{{float(a), float(b)}, true};
}

// The point is one of the view, in device pixels.
bool popup_at(const xcontext& c, element& e, int x, int y, std::optional<int> popup_point) {
    html::view& v = measured_view(c, e);
    // The root of the view is the owner here, as the caller names only a point. That is rounded to
    // whole pixels but not scaled, unlike the x and y that popup reads.
    return v.popups().show(e, v.root(),
                           {.placement = popup_placement::at_point(popup_point.value_or(top_left)),
                            .at = {gool::whole_pixels(x), gool::whole_pixels(y)}});
}

bool popup_for(const xcontext& c, element& e, element& owner, std::optional<int> owner_point,
               std::optional<int> popup_point) {
    // An element that was just made has no view yet. Then the owner is the one laid out, and its
    // view shows the popup.
    html::view& v = measured_view(c, e.view() ? e : owner);
    // The default of one point depends on the other. With neither given, the popup's 7 meets the
    // owner's 1. With only the owner's given, say 3, the popup's half stays 0 and the placement is
    // 3. With only the popup's given, the owner's is 1.
    const int popup_default = owner_point ? 0 : top_left;
    return v.popups().show(
        e, &owner, {.placement = beside(owner_point.value_or(bottom_left), popup_point.value_or(popup_default))});
}

// The "PopupWindow" that an element shows in, or undefined.
JSValue window_of(call& c, html::view& v, element& shown) {
    // Asked after the popup was shown or taken off, so undefined tells the script that the view
    // has no window for the element.
    html::popup* const found = v.popups().find(shown);
    return found ? wrap_asset(c.context, found) : JS_UNDEFINED;
}

// Of a virtual node, the first element that it gives. The page keeps what stands nowhere while it shows.
tool::handle<element> element_of(const xcontext& c, element& owner, JSValueConst what) {
    tool::handle<element> shown = find_native<element>(native_in(what));
    if (shown && (shown->parent() || shown->get_document())) return shown;
    if (!shown) {
        if (!virtual_node::is_one(c, what)) throw om::type_error("expecting element to popup");
        node_list made;
        build(c, what, &owner, made);
        // What was built may begin with nodes that aren't elements, such as texts; these are
        // passed over. The handle keeps the chosen element when the list goes.
        const auto found = std::ranges::find_if(made, [](const auto& node) { return node->is_element(); });
        if (found != made.end()) shown = (*found)->as_element();
    }
    // Without an element there is nothing to show, and an owner outside a document has none that
    // could adopt the popup. Both end as undefined in popup, without an error.
    if (!shown || !owner.get_document()) return nullptr;
    shown->set_owner(&owner);
    owner.get_document()->adopt_popup(*shown);
    return shown;
}

// Of another element, which belongs to this one as long as it shows. Without options, its style places it.
JSValue popup(call& c, element& owner, JSValueConst what, JSValueConst given_options) {
    const tool::handle<element> shown = element_of(c.context, owner, what);
    if (!shown) return JS_UNDEFINED;
    // A virtual node may have them among its attributes.
    const hvalue own = virtual_node::is_one(c.context, what) ? virtual_node(c.context, what).attributes : hvalue();
    // An object passed as argument wins over the attributes of the node. In the other case options
    // only borrows what own holds, so own has to live until the last option is read.
    const JSValueConst options = JS_IsObject(given_options) ? given_options : own.get();
    html::view& v = measured_view(c.context, shown->view() ? *shown : owner);
    const pair_of_options at = read_pair(c, options, "x", "y");
    const int popup_point = option(c, options, "popupAt", 0);
    // With neither anchorAt nor popupAt, both halves are 0, and so is the placement: this is how
    // the style gets to decide.
    html::popup_params wanted{.placement = beside(option(c, options, "anchorAt", 0), popup_point)};
    // A given point replaces the placement as a whole, so anchorAt no longer counts. The number of
    // popupAt says which point of the popup lies there, 7 when it is missing. The coordinates are
    // in page pixels and need converting.
    if (at.is_given) {
        wanted.placement = popup_placement::at_point(popup_point ? popup_point : top_left);
        wanted.at = v.dips_to_pixels(at.value.x, at.value.y);
    }
    v.popups().show(*shown, &owner, wanted);
    return window_of(c, v, *shown);
}

// ---- Elements that leave their place in the page

gool::point to_view(html::view& v, element& e, pointf at, const tool::string& from) {
    const gool::point in_device{gool::whole_pixels(at.x), gool::whole_pixels(at.y)},
        in_page = v.dips_to_pixels(at.x, at.y);
    // Positions on the screen are device pixels and aren't scaled. A place of 500, 300 with the
    // view at 400, 200 becomes 100, 100.
    if (from == "screen") return in_device - v.application().position_on_screen(v);
    if (from == "document") return in_page + v.root()->position_in_view(v);
    // The parent is used without a test: take_off has already returned for an element that has
    // none.
    if (from == "parent") return in_page + e.parent()->position_in_view(v);
    // "window" means page pixels from the corner of the view. Any other word, and none at all,
    // leaves the numbers as device pixels.
    return from == "window" ? in_page : in_device;
}

// Whether there is a place matters only to "attached", which otherwise stays where the element is.
// A word that isn't known, or none, keeps it in the page.
html::flight::mode read_mode(const tool::string& window, bool has_place) {
    using flight = html::flight;
    if (window == "attached") return has_place ? flight::attached : flight::attached_in_place;
    return window == "detached" || window == "popup" ? flight::detached : flight::in_page;
}

// Without options, it comes back.
JSValue take_off(call& c, element& e, JSValueConst options) {
    html::view& v = measured_view(c.context, e);
    c.context.page().require_trust();  // it could cover the screen
    // An element without a parent lands too, whatever the options say.
    if (!JS_IsObject(options) || !e.parent()) return v.popups().land(e), JS_UNDEFINED;
    const tool::string window = option(c, options, "window", tool::string());
    const pair_of_options place = read_pair(c, options, "x", "y"), size = read_pair(c, options, "width", "height");
    html::flight f{.alignment = option(c, options, "alignment", top_left), .where = read_mode(window, place.is_given)};
    if (place.is_given) f.at = to_view(v, e, place.value, option(c, options, "relativeTo", tool::string()));
    // With only one of width and height given, or neither, the default value of the pair is
    // converted here.
    const gool::point extent = v.dips_to_pixels(size.value.x, size.value.y);
    f.size = {extent.x, extent.y};
    // Of two names for one option, the inner call supplies the default of the outer, so the first
    // name wins when both are given. A "popup" window is topmost in any case.
    f.traits.is_topmost = window == "popup" || option(c, options, "topmost", option(c, options, "isTopmost", false));
    f.traits.lets_mouse_through =
        option(c, options, "mousePassthrough", option(c, options, "isMousePassthrough", false));
    f.traits.is_resizable = option(c, options, "isResizable", false);
    v.popups().take_off(e, f);
    return window_of(c, v, e);
}

constinit const auto rows = members(method<popup_at>("popupAt", 3), method<popup_for>("popupFor", 3),
                                    method<popup>("popup", 2), method<take_off>("takeOff", 1));

}  // namespace

constinit const member_rows popup_members = rows;

}  // namespace qjs
