// Members of Window that place and measure windows, and tell of the screens.
#include "platform/application.h"
#include "platform/wing/wing.h"
#include "script/style_conversion.h"
#include "script/window/window_members.h"

#include <cmath>

namespace qjs {

namespace {

using gool::point, gool::rect, gool::size, gool::whole_pixels;

// The density at which a page pixel is one device pixel. The box method divides the view's
// pixels_per_inch by it: at 144 the scale is 1.5, and 300 device pixels are 200 in the page.
// Functions that deal with a screen take its content_scale instead.
constexpr int page_ppi = 96;

// ---- Screens, by their numbers

const wing::monitor* screen_at(int index) {
    const auto& all = wing::get_monitors();
    // Any number outside the list gives null, also the -1 that stands for no screen in screen_of
    // and screen_box_at, so callers have to test the answer.
    return index >= 0 && index < all.size() ? all[index].get() : nullptr;
}

int screen_count() { return wing::get_monitors().size(); }

// Finds the number by looking for the window's nearest monitor in the list. A view without a
// native window skips the loop and gets -1, as does a monitor that isn't in the list.
int screen_of(xview& v) {
    const wing::window* w = native_window(v);
    for (int i = 0; w && i < screen_count(); ++i) {
        // Compares addresses, not contents: two monitors with equal rectangles and scales still
        // have their own numbers.
        if (screen_at(i) == &w->nearest_monitor()) return i;
    }
    return -1;
}

gool::pointf scale_of(const wing::monitor& m) { return {m.content_scale.width, m.content_scale.height}; }

// Rounded both ways: a window that is put where it was, again and again, stays there.
rect in_page_pixels(const rect& r, gool::pointf scale) {
    // At a scale of 1.5, 125 device pixels become 83 (from 83.33), and to_device_pixels makes 125
    // of them again (from 124.5). Cutting off the fraction on the way back would give 124, and the
    // window would creep.
    auto count = [](int pixels, float by) { return int(std::lround(float(pixels) / by)); };
    // Width and height are rounded by themselves, not taken from rounded edges, so the size in
    // page pixels doesn't depend on where the rectangle lies.
    return rect::at({count(r.left, scale.x), count(r.top, scale.y)},
                    {count(r.width(), scale.x), count(r.height(), scale.y)});
}
// The way back from in_page_pixels, for one length. It rounds before whole_pixels sees the number,
// and halves go away from zero, as they do in lround.
int to_device_pixels(double length, float scale) { return whole_pixels(std::round(length * scale)); }

JSValue describe_screen(call& c, const wing::monitor* m, const tool::string& what, tool::wchars part,
                        std::optional<bool> in_device_pixels) {
    // Comes before the name is looked at: without a screen even an unknown option gives undefined
    // and no TypeError.
    if (!m) return JS_UNDEFINED;
    if (what == "frame" || what == "workarea") {
        const rect& r = what == "frame" ? m->rectangle : m->work_area;
        // Here device pixels are the default, while the box method defaults to page pixels. When
        // false is passed, a screen 3840 wide with a scale of 2 is told as 1920.
        return rect_to_js(c.context, in_device_pixels.value_or(true) ? r : in_page_pixels(r, scale_of(*m)), part, true);
    }
    if (what == "device") return to_script(c, m->name());
    if (what == "isPrimary") return to_script(c, m == &wing::get_primary_monitor());
    if (what == "devicePixelRatio") return to_script(c, m->content_scale.width);
    if (what == "snapshot") return JS_NULL;
    throw om::type_error("unknown option");
}

// Asks about the screen nearest to this window. A view without a native window gets undefined,
// since screen_of then gives -1 and screen_at null.
JSValue screen_box(call& c, xview& v, tool::string what, tool::ustring part, std::optional<bool> in_device_pixels) {
    return describe_screen(c, screen_at(screen_of(v)), what, part, in_device_pixels);
}
// The same questions for a screen given by its number. A missing number becomes -1, and the answer
// undefined.
JSValue screen_box_at(call& c, std::optional<int> index, tool::string what, tool::ustring part,
                      std::optional<bool> in_device_pixels) {
    return describe_screen(c, screen_at(index.value_or(-1)), what, part, in_device_pixels);
}

// ---- The place of a window. Places on the screen are those of its pixels.

size current_size(xview& v, bool is_client) {
    return is_client ? v.application().client_size(v) : v.application().frame_size(v);
}

// Takes device pixels as they are: nothing is scaled or kept within the work area, which is what
// move_to does.
bool move(xview& v, int x, int y, std::optional<int> width, std::optional<int> height, bool is_client) {
    xwing::window_host* host = xwing::window_host::of(v);
    if (!host) return false;
    // Width and height count only together. With one of them missing the host gets no size at all,
    // just the new place.
    const bool has_size = width && height;
    host->move(point{whole_pixels(x), whole_pixels(y)},
               has_size ? std::optional(size{whole_pixels(*width), whole_pixels(*height)}) : std::nullopt, is_client);
    return true;
}

// Within an area, as far as it has room.
rect fitted(rect r, const rect& area) {
    // The size has to shrink first, because std::clamp needs a lower bound that isn't above the
    // upper one. In an area from 0 to 1000, a rectangle at 900 that is 300 wide moves to 700; one
    // that is 1200 wide becomes 1000 wide and starts at 0.
    const size s{std::min(r.width(), area.width()), std::min(r.height(), area.height())};
    return rect::at(
        {std::clamp(r.left, area.left, area.right - s.width), std::clamp(r.top, area.top, area.bottom - s.height)}, s);
}

// In the pixels of pages, from the corner of a screen.
bool move_to(xview& v, int index, double x, double y, std::optional<double> width, std::optional<double> height,
             bool is_client) {
    xwing::window_host* host = xwing::window_host::of(v);
    if (!host) return false;
    // A number without a screen means the primary one. The window moves all the same, but the
    // answer at the end is then false.
    const wing::monitor& screen = screen_at(index) ? *screen_at(index) : wing::get_primary_monitor();
    const gool::pointf scale = scale_of(screen);
    // NaN and infinity count as no size, so they never reach the conversion to whole pixels.
    const bool has_size = width && height && std::isfinite(*width) && std::isfinite(*height);
    // Without a wanted size the present one, already in device pixels, serves only to fit the
    // place. The host is then given no size, even if fitted had to shrink this one.
    const size s = has_size ? size{to_device_pixels(*width, scale.x), to_device_pixels(*height, scale.y)}
                            : current_size(v, is_client);
    // Counts from the corner of the whole screen, not of its work area. On a screen that begins at
    // 1920 with a scale of 1.5, an x of 100 is 1920 + 150 = 2070.
    const point at = screen.rectangle.origin() + point{to_device_pixels(x, scale.x), to_device_pixels(y, scale.y)};
    const wing::window* w = native_window(v);
    // When the place is meant for the client area, the frame around it needs room too. The work
    // area shrinks by the frame's insets, so that title and borders also stay within it.
    const gool::insets frame = w && is_client ? w->frame_insets() : gool::insets();
    const rect place = fitted(rect::at(at, s), screen.work_area.deflated(frame));
    host->move(place.origin(), has_size ? std::optional(place.size()) : std::nullopt, is_client);
    return screen_at(index);
}

// Works in device pixels throughout; its caller converts. The origin is the client area's corner
// as seen from what was asked for: its place on the screen, the same less the monitor's corner, or
// zero for any other name.
rect box_of(xview& v, const tool::string& of, const tool::string& from) {
    const html::application& platform = v.application();
    const wing::window* w = native_window(v);
    const bool is_from_screen = from == "screen" || from == "desktop" || from == "monitor";
    const point client = platform.position_on_screen(v);
    point origin = is_from_screen ? client : point();
    // Without a native window there is no monitor to subtract, and "monitor" gives the same as
    // "screen".
    if (from == "monitor" && w) origin = origin - w->nearest_monitor().rectangle.origin();
    if (of == "border") {
        const point frame = w ? w->rectangle().origin() : client;
        // Seen from the screen, client + (frame - client) leaves the frame's own corner. Seen from
        // the window, with the client at (108, 130) and the frame at (100, 100), it is (-8, -30).
        return rect::at(origin + (frame - client), platform.frame_size(v));
    }
    // A rectangle without extent. When the cursor's position isn't known it lies at the origin
    // itself, where cursor_position would answer -1, -1.
    if (of == "cursor") return rect::at(origin + platform.cursor_position(v).value_or(point()), {});
    return rect::at(of == "client" ? origin : point(), platform.client_size(v));
}

JSValue box(const xcontext& c, xview& v, tool::ustring part, tool::string of, tool::string from,
            std::optional<bool> in_device_pixels) {
    rect r = box_of(v, of, from);
    // Page pixels unless the script asks for device pixels. Each axis has its own scale, from the
    // view's density and not from the monitor.
    if (!in_device_pixels.value_or(false)) {
        const size ppi = v.pixels_per_inch();
        r = in_page_pixels(r, {float(ppi.width) / page_ppi, float(ppi.height) / page_ppi});
    }
    return rect_to_js(c, r, part, true);
}

std::vector<int> cursor_position(xview& v) {
    // In device pixels, unscaled. The pair -1, -1 stands for no known position, so the script gets
    // two numbers in either case.
    const point at = v.application().cursor_position(v).value_or(point{-1, -1});
    return {at.x, at.y};
}

// ---- State and limits

html::iwindow::state state(xview& v) { return v.get_window_state(); }
void set_state(xview& v, int wanted) {
    // Clamped before the cast, so that the number is within the enum's range: -3 becomes 0, and
    // anything above full_screen becomes full_screen.
    const auto state = html::iwindow::state(std::clamp(wanted, 0, int(html::iwindow::state::full_screen)));
    // The host changes the state if there is one. A view without a host is told directly.
    if (xwing::window_host* host = xwing::window_host::of(v))
        host->set_state(state);
    else
        v.set_window_state(state);
}

// To be called after a limit or the ratio has changed in the view, since the host is given no
// values here. Without a host the new values just stay in the view.
void limits_changed(xview& v) {
    if (xwing::window_host* host = xwing::window_host::of(v)) host->apply_limits();
}

// The limit is a template argument, so one getter and one setter serve both min_size and max_size.
// No limit gives an empty answer, not a pair of zeros.
template <std::optional<size> html::iwindow::*Limit>
std::optional<std::vector<int>> limit(xview& v) {
    const std::optional<size>& s = v.*Limit;
    if (!s) return {};
    return std::vector{s->width, s->height};
}
// Null takes it back.
template <std::optional<size> html::iwindow::*Limit>
void set_limit(call& c, xview& v, JSValueConst wanted) {
    // Cleared before the value is looked at, so null and undefined need no branch of their own and
    // still reach limits_changed.
    v.*Limit = {};
    if (!is_undefined(wanted) && !JS_IsNull(wanted)) {
        const auto given = from_script<tool::array<int>>(c, wanted);
        v.*Limit = given.size() == 2 ? size{given[0], given[1]} : size();
    }
    limits_changed(v);
}

std::optional<double> aspect_ratio(xview& v) {
    // no_ratio marks the lack of a ratio within a plain float. The setter stores that very
    // constant, so comparing for equality is exact.
    if (v.aspect_ratio == html::iwindow::no_ratio) return {};
    return v.aspect_ratio;
}
void set_aspect_ratio(const xcontext& c, xview& v, JSValueConst wanted) {
    // Whatever isn't a number, null and strings included, takes the ratio back.
    v.aspect_ratio = JS_IsNumber(wanted) ? float(to_double(c, wanted)) : html::iwindow::no_ratio;
    limits_changed(v);
}

bool activate(xview& v) {
    xwing::window_host* host = xwing::window_host::of(v);
    if (host) host->activate();
    // The pointer becomes the answer: true says that there was a host to ask, not that the window
    // is now in front.
    return host;
}
bool is_active(xview& v) {
    const wing::window* w = native_window(v);
    // A view without a native window has no focus to ask about and counts as active.
    return !w || w->is_focused();
}
void is_on_active_space(xview&) {}  // no desktop here tells

constexpr uint8_t shown = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;

// Both "screen" and "monitor" lead to screen_of, so a change there shows under both names.
constinit const auto rows =
    members(method<move>("move", 5), method<move_to>("moveTo", 6), method<box>("box", 4),
            method<cursor_position>("cursorPos", 0), accessor<state, set_state>("state", shown),
            accessor<limit<&html::iwindow::min_size>, set_limit<&html::iwindow::min_size>>("minSize", shown),
            accessor<limit<&html::iwindow::max_size>, set_limit<&html::iwindow::max_size>>("maxSize", shown),
            method<activate>("activate", 1), getter<is_active>("isActive", shown),
            getter<is_on_active_space>("isOnActiveSpace", shown),
            accessor<aspect_ratio, set_aspect_ratio>("aspectRatio", shown), method<screen_box>("screenBox", 3),
            getter<screen_of>("screen", shown), getter<screen_of>("monitor", shown));

constinit const auto statics =
    functions(getter<screen_count>("screens", shown), getter<screen_count>("monitors", shown),
              method<screen_box_at>("screenBox", 4));

}  // namespace

// A const at namespace scope would be private to its file. The extern declaration in
// window_members.h, which has to be included above, makes the table visible to others.
constinit const member_rows window_geometry_members = rows;
constinit const member_rows window_geometry_statics = statics;

}  // namespace qjs
