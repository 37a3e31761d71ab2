#include "platform/x11/windows.h"

#include "foundation/encodings.h"
#include "platform/x11/input_source.h"
#include "platform/x11/platform.h"

#include <vector>

namespace x11 {
namespace {

// With alpha, when a window wants it and the server has it. Without somebody who blends the windows, it would only
// cost: the server then copies each picture once more, and never tells when a window is covered.
pixel_format choose_format(Display* display, bool transparent) {
    const int screen = DefaultScreen(display);
    XVisualInfo found;
    if (transparent && x().XMatchVisualInfo(display, screen, 32, TrueColor, &found))
        return {found.visual, 32, x().XCreateColormap(display, DefaultRootWindow(display), found.visual, AllocNone)};
    return {DefaultVisual(display, screen), DefaultDepth(display, screen), none};
}

}  // namespace

cursor::~cursor() {
    if (connection* c = connection::current()) x().XFreeCursor(c->display, id);
}

window::window(platform& p, const wing::window_hints& hints, wing::window* owner)
    : resource_x(hints, owner),
      platform_(p),
      connection_(*p.server),
      format_(choose_format(connection_.display, hints.transparent && p.has_compositor)),
      place_(connection_, hints.position.has_value()) {
    gool::size size = hints.size;
    if (hints.scale_to_monitor) {
        const gool::sizef scale = nearest_monitor().content_scale;
        size = {int(float(size.width) * scale.width), int(float(size.height) * scale.height)};
    }
    const gool::point free = wing::get_primary_monitor().work_area.origin() + gool::point{17, 17};
    client_ = normal_client_ = gool::rect::at(hints.position.value_or(free), within_limits(size));
    create(connection_.root, client_);
    introduce();
    if (attributes_.mouse_passthrough) let_mouse_through(true);
}

window::window(platform& p, Window host)
    : resource_x(wing::window_hints{.attributes = {.decorated = false}}, nullptr),
      platform_(p),
      connection_(*p.server),
      format_(choose_format(connection_.display, false)),
      host_(host),
      place_(connection_, true) {
    XWindowAttributes its{};
    if (!x().XGetWindowAttributes(connection_.display, host, &its)) return;
    x().XSelectInput(connection_.display, host, StructureNotifyMask);
    client_ = gool::rect::at({}, {its.width, its.height});
    create(host, client_);
    x().XMapWindow(server(), id_);
    visible_ = true;
    client_ = gool::rect::at(place_.find_position(id_), client_.size());
}

window::~window() {
    if (format_.colormap && connection::current()) x().XFreeColormap(connection_.display, format_.colormap);
}

Display* window::server() const {
    connection_.touch();
    return connection_.display;
}

void window::create(Window parent, const gool::rect& place) {
    XSetWindowAttributes wanted{};
    wanted.background_pixmap = none;  // else the server would erase what we have painted
    wanted.border_pixel = 0;
    wanted.bit_gravity = NorthWestGravity;
    wanted.override_redirect = kind() == wing::window_kind::popup;
    wanted.colormap = format_.colormap;
    wanted.event_mask = window_events;
    id_ = x().XCreateWindow(server(), parent, place.left, place.top, unsigned(place.width()), unsigned(place.height()),
                            0, format_.depth, InputOutput, format_.visual,
                            CWBackPixmap | CWBorderPixel | CWBitGravity | CWOverrideRedirect | CWEventMask |
                                (format_.colormap ? CWColormap : 0),
                            &wanted);
    select_input(connection_, id_);
    platform_.windows.push_back(this);
    if (kind() == wing::window_kind::popup) platform_.watch_presses();
}

void window::close_native() {
    platform_.forget_window(*this);
    if (id_) x().XDestroyWindow(server(), id_);
    id_ = none;
}

bool window::is_transparent() const { return format_.depth == 32 && platform_.has_compositor; }

// ---- Place

void window::apply_place(const gool::rect& client) {
    if (client.origin() != client_.origin()) place_.is_chosen = true;
    if (is_managed()) {
        // A hidden window is placed when it shows, and the window manager knows where maximised ones lie.
        if (!visible_) return;
        if ((maximized_ || monitor_) && !fills_alone_) {
            if (!answer_due_) place_.doubt();
            return;
        }
        answer_due_ ? place_.keep(client) : place_.forget_kept();
    }
    ask_for_place(client);
}

void window::ask_for_place(const gool::rect& client) {
    set_size_hints(client, attributes_.resizable);
    place_.ask(id_, client);
    connection_.touch();
}

// Where the window manager leaves a hidden window is no place that anybody has chosen.
void window::on_configure(const XConfigureEvent& e) {
    if (!host_ && (visible_ || !is_managed())) place_.on_configure(e);
}

void window::on_outer_configure(const XConfigureEvent& e) {
    place_.on_frame_configure(e.window);
    if (!host_ || host_ != e.window) return;
    tool::handle<window> keep(this);
    x().XResizeWindow(server(), id_, unsigned(e.width), unsigned(e.height));
    wing::handle_native_event(*this, wing::native::resized{{e.width, e.height}});
    place_.doubt_position();
}

void window::check_place() {
    if (!id_) return;
    const window_place::answer now = place_.take_answer(id_);
    if (now.position) wing::handle_native_event(*this, wing::native::moved{*now.position});
    if (now.size) wing::handle_native_event(*this, wing::native::resized{*now.size});
}

void window::on_visibility(const XVisibilityEvent& e) {
    covered_ = e.state == VisibilityFullyObscured;
    is_viewable_ = true;
    if (std::exchange(focus_waits_, false)) apply_focus();
}

// A window manager that starts hides each window while it puts a frame around it. The keyboard goes to nobody then.
void window::on_reparent(Window parent) {
    place_.on_reparent(parent);
    focus_waits_ = focus_waits_ || std::exchange(had_focus_, false);
}

void window::on_mapping(bool mapped) {
    is_mapped_ = mapped;
    is_taken_ = is_taken_ || mapped;
    if (!mapped) is_viewable_ = false, had_focus_ = is_focused();
    if (!is_managed() && mapped != visible_ && !minimized_)
        wing::handle_native_event(*this, wing::native::state_changed{mapped, false, maximized_});
}

// ---- Looks

void window::apply_title() {
    const tool::string shown = tool::valid_utf8(title_);
    connection_.set_text_property(id_, connection_.atoms.NET_WM_NAME, shown);
    x().XStoreName(server(), id_, shown.c_str());
}

void window::apply_icon(const tool::array<wing::picture>& sizes) {
    std::vector<unsigned long> data;
    for (const wing::picture& p : sizes) {
        data.push_back(unsigned(p.size.width));
        data.push_back(unsigned(p.size.height));
        for (int i = 0; i + 3 < p.pixels.size(); i += 4)
            data.push_back(unsigned(p.pixels[i + 3]) << 24 | unsigned(p.pixels[i]) << 16 |
                           unsigned(p.pixels[i + 1]) << 8 | p.pixels[i + 2]);
    }
    if (data.empty())
        x().XDeleteProperty(server(), id_, connection_.atoms.NET_WM_ICON);
    else
        connection_.set_property(id_, connection_.atoms.NET_WM_ICON, XA_CARDINAL, {data.data(), data.size()});
}

void window::apply_opacity() {
    connection_.set_property(id_, connection_.atoms.NET_WM_WINDOW_OPACITY, XA_CARDINAL,
                             {(unsigned long)(double(opacity_) * 0xFFFFFFFF)});
    connection_.touch();
}

void window::set_input_method(const gool::rect* caret) {
    if (caret) platform_.look_for_composer();
    platform_.input_method.set_caret(*this, caret);
}

void window::apply_cursor() {
    if (!id_) return;
    show_cursor(nullptr);
    platform_.pointer.hold(id_, active_cursor_mode(), size(), raw_motion_);
}

void window::show_cursor(wing::cursor* other) {
    const bool hidden = cursor_mode_ == wing::cursor_mode::hidden || cursor_mode_ == wing::cursor_mode::disabled;
    const auto* wanted = static_cast<const cursor*>(other ? other : cursor_.get());
    const Cursor id = hidden ? platform_.blank_cursor() : wanted ? wanted->id : none;
    if (id != std::exchange(shown_cursor_, id)) x().XDefineCursor(server(), id_, id);
}

}  // namespace x11
