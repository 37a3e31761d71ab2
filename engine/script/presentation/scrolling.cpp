// Scrolling an element's content, and everything around an element until it can be seen.
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "script/presentation/measured_view.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace qjs {

namespace {

using gool::pointf;
using html::element;

// Any other word, and a missing one, means a jump.
bool is_smooth(call& c, JSValueConst options) { return option(c, options, "behavior", tool::string()) == "smooth"; }

// Answers whether it stands elsewhere: it may be on its way, or not get there.
bool scroll(html::view& v, element& e, gool::point to, bool smooth) {
    v.scroll_to(e, to, smooth);
    // The position is read back right after the request. If 500 was asked for and the element now
    // stands at 300, the answer is true; if it stands at 500 already, false.
    return html::get_scroll_position(e) != to;
}

bool scroll_to(call& c, element& e, JSValueConst first, double y) {
    html::view& v = measured_view(c.context, e);
    // Two plain numbers are a place in page pixels, and always a jump, as they leave no room for
    // options.
    if (!JS_IsObject(first)) return scroll(v, e, v.dips_to_pixels(from_script<float>(c, first), float(y)), false);
    const gool::point now = html::get_scroll_position(e);
    const pointf from = v.pixels_to_dips(float(now.x), float(now.y));
    // A side that isn't given stays as it is: from 0, 120, a left of 40 leads to 40, 120. If there
    // is a "position", it wins over both, which serve only as its default.
    const pointf to =
        option(c, first, "position", pointf{option(c, first, "left", from.x), option(c, first, "top", from.y)});
    return scroll(v, e, v.dips_to_pixels(to.x, to.y), is_smooth(c, first));
}

bool scroll_by(call& c, element& e, JSValueConst first, double y) {
    html::view& v = measured_view(c.context, e);
    const bool has_options = JS_IsObject(first);
    const pointf by = has_options ? pointf{option(c, first, "left", 0.f), option(c, first, "top", 0.f)}
                                  : pointf{from_script<float>(c, first), float(y)};
    // Only the distance is converted. The present position is in device pixels already, so it
    // doesn't pass through a conversion and back.
    return scroll(v, e, html::get_scroll_position(e) + v.dips_to_pixels(by.x, by.y), is_smooth(c, first));
}

// With the view's next update: the script may still change the page.
bool scroll_into_view(call& c, element& e, JSValueConst first) {
    const bool to_top = JS_IsObject(first) ? option(c, first, "block", tool::string()) == "start"
                                           : JS_IsBool(first) && from_script<bool>(c, first);
    // The options are read now, because the posted work holds no script value.
    const bool smooth = is_smooth(c, first);
    html::view& v = measured_view(c.context, e);
    // The element is held weakly: waiting must not keep it alive, and it may be gone by then.
    v.post([&v, to_top, smooth, waiting = tool::weak_handle<element>(&e)] {
        const tool::handle<element> still = waiting.lock();
        // It may also have moved to another view or out of the page meanwhile, and v would then be
        // the wrong one to scroll.
        if (still && still->view() == &v) html::bring_into_view(v, *still, to_top, smooth);
    });
    // Says that the request was posted, not that the element can be seen.
    return true;
}

constinit const auto rows = members(method<scroll_to>("scrollTo", 2), method<scroll_by>("scrollBy", 2),
                                    method<scroll_into_view>("scrollIntoView", 1));

}  // namespace

constinit const member_rows scrolling_members = rows;

}  // namespace qjs
