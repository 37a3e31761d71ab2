// Scripts open menus and other popups. Points of boxes are the digits of a numeric keypad.
#include "view/popups/popups.h"
#include "dom/document.h"
#include "platform/application.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "script/presentation/measured_view.h"
#include "view/view.h"

#include <cmath>
#include <limits>

namespace qjs {

namespace {

using html::element, html::popup_placement;

constexpr int top_left = 7, bottom_left = 1;

int beside(int owner_point, int popup_point) { return popup_point << 16 | owner_point; }

// The point is one of the view, in device pixels.
bool popup_at(const xcontext& c, element& e, int x, int y, std::optional<int> popup_point) {
    html::view& v = measured_view(c, e);
    return v.popups().show(e, v.root(),
                           {.placement = popup_placement::at_point(popup_point.value_or(top_left)), .at = {x, y}});
}

bool popup_for(const xcontext& c, element& e, element& owner, std::optional<int> owner_point,
               std::optional<int> popup_point) {
    html::view& v = measured_view(c, owner);
    const int popup_default = owner_point ? 0 : top_left;
    return v.popups().show(
        e, &owner, {.placement = beside(owner_point.value_or(bottom_left), popup_point.value_or(popup_default))});
}

// Of another element, which belongs to this one as long as it shows. Without options, its style places it.
void popup(call& c, element& owner, JSValueConst what, JSValueConst options) {
    element* const shown = find_native<element>(native_in(what));
    if (!shown) throw om::type_error("expecting element to popup");
    html::view& v = measured_view(c.context, owner);
    const double nowhere = std::numeric_limits<double>::quiet_NaN();
    const double x = option(c, options, "x", nowhere), y = option(c, options, "y", nowhere);
    const int popup_point = option(c, options, "popupAt", 0);
    html::popup_params wanted{.placement = beside(option(c, options, "anchorAt", 0), popup_point)};
    if (!std::isnan(x) && !std::isnan(y)) {
        wanted.placement = popup_placement::at_point(popup_point ? popup_point : top_left);
        wanted.at = v.dips_to_pixels(float(x), float(y));
    }
    v.popups().show(*shown, &owner, wanted);
}

// Without options it lands.
void take_off(call& c, element& e, JSValueConst options) {
    html::view& v = measured_view(c.context, e);
    if (!JS_IsObject(options) || !e.parent()) return v.popups().land(e);
    const double nowhere = std::numeric_limits<double>::quiet_NaN();
    const double x = option(c, options, "x", nowhere), y = option(c, options, "y", nowhere);
    const double width = option(c, options, "width", nowhere), height = option(c, options, "height", nowhere);
    const bool has_x = !std::isnan(x), has_place = has_x && !std::isnan(y);
    html::flight to;
    to.alignment = option(c, options, "alignment", top_left);
    if (!std::isnan(width) && !std::isnan(height)) {
        const gool::point size = v.dips_to_pixels(float(width), float(height));
        to.size = {size.x, size.y};
    }
    const tool::ustring from = option(c, options, "relativeTo", tool::ustring()),
                        window = option(c, options, "window", tool::ustring());
    if (has_place) {
        const bool in_dips = from == u"document" || from == u"window" || from == u"parent";
        to.at = in_dips ? v.dips_to_pixels(float(x), float(y)) : gool::point{int(x), int(y)};
    }
    if (from == u"screen") to.at = to.at - v.application().position_on_screen(v);
    if (from == u"document") to.at = to.at + v.root()->position_in_view(v);
    if (from == u"parent") to.at = to.at + e.parent()->position_in_view(v);
    const bool is_popup = window == u"popup";
    if (window == u"attached") to.where = has_x ? html::flight::attached : html::flight::attached_in_place;
    if (window == u"detached" || is_popup) to.where = html::flight::detached;
    to.is_topmost = is_popup || option(c, options, "topmost", option(c, options, "isTopmost", false));
    to.lets_mouse_through = option(c, options, "mousePassthrough", option(c, options, "isMousePassthrough", false));
    to.is_resizable = option(c, options, "isResizable", false);
    v.popups().take_off(e, to);
}

constinit const auto rows = members(method<popup_at>("popupAt", 3), method<popup_for>("popupFor", 3),
                                    method<popup>("popup", 2), method<take_off>("takeOff", 1));

}  // namespace

constinit const member_rows popup_members = rows;

}  // namespace qjs
