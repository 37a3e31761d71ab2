#include "platform/desktop/window_frame.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "layout/used_sizes.h"
#include "platform/desktop/window_host.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "view/events/event_way.h"
#include "view/input/frame_areas.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace xwing {

using namespace html;

namespace {

tool::ustring role_of(view& v, element& e) {
    if (e.has_attribute(attr::role)) return e.get_attribute(attr::role);
    return e.used_style(v).interaction->role;
}

bool takes_mouse(const element& e) {
    return any_behavior(e.behaviors(), [](const ctl& c) { return c.subscription & event_group::mouse; });
}

// Beside what is inside the edges; corners reach around them.
int find_edge(const gool::rect& inner, gool::point at) {
    constexpr int corner = 10;
    const bool is_left = at.x<inner.left + corner, is_right = at.x> inner.right - corner;
    if (at.y < inner.top + corner && (is_left || is_right))
        return is_left ? frame_area::top_left : frame_area::top_right;
    if (at.y > inner.bottom - corner && (is_left || is_right))
        return is_left ? frame_area::bottom_left : frame_area::bottom_right;
    if (at.y < inner.top) return frame_area::top;
    if (at.y > inner.bottom) return frame_area::bottom;
    return at.x < inner.left ? frame_area::left : frame_area::right;
}

int edge_width(view& v, element& root) {
    static const int resizable = attr::id_of_name("window-resizable");
    constexpr int by_default = 6;  // dips
    const size_v given = parse_length(root.get_attribute(resizable), bare_number::dips);
    return given.is_defined() ? pixels(v, root, given).get_px_x() : v.dips_to_pixels(by_default, 0).x;
}

// Buttons in a caption aren't for moving the window, and a text that is edited is no caption.
int find_part(view& v, gool::point at, const element& root) {
    tool::handle<element> e = v.hit_test(at);
    if (e && is_in_editor(*e)) return frame_area::client;
    for (; e && !takes_mouse(*e); e = e == &root ? nullptr : event_parent(*e)) {
        const tool::ustring role = role_of(v, *e);
        if (role == u"window-icon") return frame_area::system_menu;
        if (role == u"window-corner") return frame_area::bottom_right;
        if (role == u"window-caption") return frame_area::caption;
    }
    return frame_area::client;
}

}  // namespace

int find_frame_area(view& v, gool::point at) {
    const tool::handle<document> root = v.root();
    if (!root) return frame_area::client;
    const bool fills_screen = v.get_window_state() >= iwindow::state::maximized;
    if (v.is_resizable() && !fills_screen) {
        const gool::rect inner = gool::rect::at({}, v.client_size()).inflated(-edge_width(v, *root));
        if (!inner.contains(at)) return find_edge(inner, at);
    }
    return find_part(v, at, *root);
}

int find_frame_area(view& v, element& flying, gool::point at) {
    const popup* shown = v.popups().find(flying);
    if (shown && shown->flight && shown->traits.is_resizable) {
        const gool::rect inner = flying.get_border_box(v, origin::view).inflated(-edge_width(v, flying));
        if (!inner.contains(at)) return find_edge(inner, at);
    }
    return find_part(v, at, flying);
}

// ---- Sizing

namespace {

bool is_at_left(gool::anchor a) { return (int(a) - 1) % 3 == 0; }
bool is_at_top(gool::anchor a) { return int(a) >= int(gool::anchor::top_left); }

void keep_ratio(float ratio, gool::anchor dragged, gool::rect& client) {
    const auto width = int(std::lround(float(client.height()) * ratio)),
               height = int(std::lround(float(client.width()) / ratio));
    using enum gool::anchor;
    if (dragged == top || dragged == bottom) {
        client.left -= (width - client.width()) / 2;
        client.right = client.left + width;
    } else if (dragged == left || dragged == right) {
        client.top -= (height - client.height()) / 2;
        client.bottom = client.top + height;
    } else if (client.width() > width) {
        is_at_left(dragged) ? client.left = client.right - width : client.right = client.left + width;
    } else {
        is_at_top(dragged) ? client.top = client.bottom - height : client.bottom = client.top + height;
    }
}

bool has_limits(const style& s) {
    return s.min_width.is_defined() || s.max_width.is_defined() || s.min_height.is_defined() ||
           s.max_height.is_defined();
}

void keep_limits(view& v, element& root, gool::anchor dragged, gool::rect& client) {
    const gool::size size{layout::clamp_to_limits(v, root, layout::axis::horizontal, client.width(), 0),
                          layout::clamp_to_limits(v, root, layout::axis::vertical, client.height(), 0)};
    (is_at_left(dragged) ? client.left : client.right) =
        is_at_left(dragged) ? client.right - size.width : client.left + size.width;
    (is_at_top(dragged) ? client.top : client.bottom) =
        is_at_top(dragged) ? client.bottom - size.height : client.top + size.height;
}

}  // namespace

bool adjust_sizing(view& v, gool::anchor dragged, gool::insets frame, gool::rect& window) {
    const tool::handle<document> root = v.root();
    if (!root) return false;
    gool::rect client = window.deflated(frame);
    constexpr float least_ratio = 0.1f;
    if (v.aspect_ratio > least_ratio && v.aspect_ratio != iwindow::no_ratio)
        keep_ratio(v.aspect_ratio, dragged, client);
    else if (v.is_resizable() && has_limits(root->used_style(v)))
        keep_limits(v, *root, dragged, client);
    else
        return false;
    window = client.inflated(frame);
    return true;
}

// ---- What its parts do

namespace {

void toggle_maximized(window_host& w) {
    using enum iwindow::state;
    w.set_state(w.view().get_window_state() == maximized ? shown : maximized);
}

}  // namespace

bool window_frame::handle_mouse(view& v, element&, event_mouse& e) {
    if (e.is_sinking()) return false;
    switch (e.code()) {
        case mouse_code::frame_hit_test: return e.data = find_frame_area(v, e.in_view), true;
        // Over the frame, the elements below the mouse don't choose the cursor.
        case mouse_code::refresh:
            if (find_frame_area(v, e.in_view) == frame_area::client) return false;
            return e.cursor = nullptr, true;
        case mouse_code::double_click:
            if (find_frame_area(v, e.in_view) != frame_area::caption || !v.is_maximizable()) return false;
            if (window_host* w = window_host::of(v)) toggle_maximized(*w);
            return true;
        default: return false;
    }
}

bool window_frame::handle_behavior_event(view& v, element& root, event_behavior& e) {
    const tool::handle<element> pressed =
        e.code_word == behavior_code::click ? seen_from(root, e.target.get()) : nullptr;
    if (!pressed) return false;
    window_host* w = window_host::of(v);
    const tool::ustring role = role_of(v, *pressed);
    if (!w) return false;
    if (role.to_slice().starts_with(u"window-min")) return w->set_state(iwindow::state::minimized), true;
    if (role.to_slice().starts_with(u"window-max")) return toggle_maximized(*w), true;
    return role == u"window-close" && (w->request_close(), true);
}

void window_frame::attach_to(view& v, bool draws_frame) {
    const tool::handle<document> root = v.root();
    if (!root) return;
    const tool::handle<ctl> present = root->find_behavior("window-frame");
    if (draws_frame == bool(present)) return;
    if (draws_frame)
        root->attach_behavior(v, new window_frame);
    else
        root->detach_behavior(&v, *present);
}

}  // namespace xwing
