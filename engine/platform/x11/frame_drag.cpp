#include "platform/x11/frame_drag.h"

#include "platform/x11/input_source.h"
#include "platform/x11/platform.h"

namespace x11 {
namespace {

using gool::anchor;
using wing::frame_area;

bool is_edge(frame_area a) { return a >= frame_area::top_left && a <= frame_area::left; }

struct edge {
    anchor place;
    wing::cursor_shape shape;
};
const edge& edge_of(frame_area a) {
    using wing::cursor_shape;
    static constexpr edge edges[] = {
        {anchor::top_left, cursor_shape::size_nwse},     {anchor::top, cursor_shape::size_ns},
        {anchor::top_right, cursor_shape::size_nesw},    {anchor::right, cursor_shape::size_we},
        {anchor::bottom_right, cursor_shape::size_nwse}, {anchor::bottom, cursor_shape::size_ns},
        {anchor::bottom_left, cursor_shape::size_nesw},  {anchor::left, cursor_shape::size_we}};
    return edges[int(a) - int(frame_area::top_left)];
}

gool::point on_screen(const XIDeviceEvent& e) { return {int(e.root_x), int(e.root_y)}; }

}  // namespace

frame_area frame_drag::area_at(window& w, const XIDeviceEvent& e) {
    if (!w.attributes().custom_frame || w.full_screen_monitor()) return frame_area::client;
    const wing::native_answer answer = wing::handle_native_event(w, wing::native::hit_test{e.event_x, e.event_y});
    return answer.handled ? frame_area(answer.answer) : frame_area::client;
}

bool frame_drag::on_motion(window& w, const XIDeviceEvent& e) {
    if (!dragged_.get()) {
        const frame_area area = area_at(w, e);
        show_cursor(w, area);
        return is_edge(area);
    }
    if (dragged_ != &w) return false;
    if (is_edge(area_) || moves_) {
        drag_to(w, on_screen(e));
        return true;
    }
    const gool::point by = on_screen(e) - start_;
    if (std::abs(by.x) + std::abs(by.y) < 3) return false;
    if (!platform_.has_manager || !platform_.server->is_trusted()) return moves_ = true;
    dragged_ = nullptr;
    // The window manager can take the pointer only when it is free.
    release_pointer(*platform_.server);
    constexpr long move = 8, by_program = 1;
    platform_.server->ask_manager(w.id(), platform_.server->atoms.NET_WM_MOVERESIZE,
                                  {start_.x, start_.y, move, Button1, by_program});
    return true;
}

bool frame_drag::on_button(window& w, const XIDeviceEvent& e) {
    if (e.detail != 1) return false;
    if (e.evtype == XI_ButtonRelease) {
        const bool was_edge = dragged_ == &w && is_edge(area_);
        dragged_ = nullptr;
        if (was_edge) wing::handle_native_event(w, wing::native::move_size_loop{false, false});
        return was_edge;
    }
    area_ = area_at(w, e);
    if (area_ == frame_area::client || area_ > frame_area::system_menu) return false;
    dragged_ = &w;
    moves_ = false;
    rectangle_ = w.rectangle();
    start_ = on_screen(e);
    if (is_edge(area_)) wing::handle_native_event(w, wing::native::move_size_loop{false, true});
    return is_edge(area_);
}

void frame_drag::drag_to(window& w, gool::point to) {
    const gool::point by = to - start_;
    if (moves_) return w.set_rectangle(rectangle_.translated(by));
    const anchor edge = edge_of(area_).place;
    gool::rect wanted = rectangle_;
    const int column = (int(edge) - 1) % 3, row = (int(edge) - 1) / 3;
    if (column == 0) wanted.left += by.x;
    if (column == 2) wanted.right += by.x;
    if (row == 0) wanted.bottom += by.y;
    if (row == 2) wanted.top += by.y;
    wing::native_event sizing = wing::native::sizing{edge, wanted};
    wing::handle_native_event(w, sizing);
    w.set_rectangle(std::get<wing::native::sizing>(sizing).rectangle);
}

void frame_drag::show_cursor(window& w, frame_area area) {
    if (area == shown_) return;
    shown_ = area;
    if (!is_edge(area)) return w.show_cursor(nullptr);
    const wing::cursor_shape shape = edge_of(area).shape;
    tool::handle<wing::cursor>& c = cursors_[int(shape) - int(wing::cursor_shape::size_we)];
    if (!c) c = platform_.create_standard_cursor(shape);
    w.show_cursor(c.get());
}

}  // namespace x11
