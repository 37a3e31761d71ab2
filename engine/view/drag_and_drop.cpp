#include "view/drag_and_drop.h"

#include "dom/document.h"
#include "foundation/scope.h"
#include "graphics/drawing_interface.h"
#include "platform/application.h"
#include "platform/exchange/own_copies.h"
#include "platform/wing/wing.h"
#include "view/events/event_way.h"
#include "view/in_page.h"
#include "view/input/mouse.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace html {

thread_local tool::weak_handle<element> drag_and_drop::source_;
thread_local int drag_and_drop::offered_ = drag_effect::copy;  // other programs keep what they have

// ---- Over the view

bool drag_and_drop::on_drag_over(int& effect, clipboard::data& data, gool::point at) {
    return take(event_exchange::drag, effect, data, at);
}

bool drag_and_drop::on_drop(int& effect, clipboard::data& data, gool::point at) {
    const tool::handle<view> keep(&view_);
    const bool is_taken = take(event_exchange::drop, effect, data, at);
    if (const tool::handle<element> target = target_.lock()) target->clear_state(&view_, element_state::drag_over);
    target_.reset();
    return is_taken;
}

void drag_and_drop::on_drag_leave() {
    const tool::handle<view> keep(&view_);
    view_update_guard guard(view_);
    change_target(nullptr, event_exchange(nullptr, event_exchange::drag_leave, nullptr));
}

// What people only drag across a stranger's page stays theirs: it hears what kinds of data there are. When they drop a
// file there, its text and link would say where that lies.
static tool::handle<clipboard::data> given_to_stranger(const document& page, clipboard::data& all, bool is_dropped) {
    using clipboard::clipboard_format;
    const tool::handle<clipboard::item> files = is_dropped ? all.resolve_item(clipboard_format::file) : nullptr;
    const bool has_files = files && static_cast<const clipboard::file_item&>(*files).has_files();
    const tool::handle<clipboard::data> given = new clipboard::data;
    for (int i = 0; i < all.size(); ++i) {
        const clipboard_format format = all.format_at(i);
        given->add_placeholder(format, tool::value::make_null());
        const bool is_open = is_dropped && (!has_files || format == clipboard_format::file);
        const tool::handle<clipboard::item> item = is_open ? clipboard::given_to(page, all.resolve_item(i)) : nullptr;
        if (item) given->add_item(item);
    }
    return given;
}

bool drag_and_drop::take(int code, int& effect, clipboard::data& data, gool::point at) {
    const tool::handle<view> keep(&view_);
    view_update_guard guard(view_);
    const tool::handle<document> stranger = is_trusted(view_.root()) ? nullptr : view_.root();
    event_exchange e(view_.hit_test(at, 1), code, stranger ? given_to_stranger(*stranger, data, false) : &data);
    e.effect = effect ? effect : offered_;
    e.key_modifiers = unsigned(wing::held_modifiers());
    e.local = e.in_view = at;
    e.from = source_.lock();

    const tool::handle<element> acceptor = e.target ? find_acceptor(e) : nullptr;
    change_target(acceptor.get(), e);
    e.target = target_.lock();
    if (stranger && code == event_exchange::drop) e.exchanged = given_to_stranger(*stranger, data, true);
    if (!e.target || !view_.dispatch_event(e)) return false;
    effect = e.effect == drag_effect::move ? drag_effect::move : drag_effect::copy;
    return true;
}

// Everybody on the way to the element is asked, and may refuse.
tool::handle<element> drag_and_drop::find_acceptor(const event_exchange& cause) {
    event_exchange question(cause);
    question.code_word = event_exchange::drag_accept;
    event_way way(view_, cause.target.get());
    way.sink(question);
    way.bubble(question);
    return question.is_default_prevented() ? nullptr : question.handler;
}

// Who holds both the old and the new target hears nothing: the drag is still inside of it.
void drag_and_drop::change_target(element* next, const event_exchange& cause) {
    const in_page from(view_, target_.get()), to(view_, next);
    if (target_.get() == next) return;
    target_ = next;
    const tool::handle<element> common = common_event_parent(from, to);
    auto tell = [&](const in_page& whom, int code) {
        if (!whom) return;
        event_exchange crossing(cause);
        crossing.target = whom.get();
        crossing.code_word = unsigned(code);
        event_way way(view_, whom);
        way.sink(crossing, common.get());
        way.bubble(crossing, common.get());
    };
    if (from) from->clear_state(&view_, element_state::drag_over);
    tell(from, event_exchange::drag_leave);
    if (to) to->set_state(&view_, element_state::drag_over);
    tell(to, event_exchange::drag_enter);
}

// ---- Out of the view

gool::rect drag_and_drop::shown_of(const gool::rect& dragged) const {
    constexpr int reach = 1000;
    return gool::rect::at(view_.mouse().pressed_at(), {}).inflated(reach).intersect(dragged);
}

bool drag_and_drop::start(element& dragged, clipboard::data& data, int& effects) {
    const tool::handle<view> keep_view(&view_);
    const in_page source(view_, &dragged);
    const tool::handle<clipboard::data> keep_data(&data);
    drag_request request{.data = &data};
    // What is dragged may look different in the picture.
    dragged.set_state(&view_, element_state::drag_source);
    view_.flush_updates();
    if (!source) return dragged.clear_state(&view_, element_state::drag_source), false;
    const gool::rect box = dragged.get_border_box(view_, origin::view);
    const gool::point pressed_at = view_.mouse().pressed_at();
    if (!box.is_empty()) {
        constexpr float least = 32;  // beyond the mouse, so that there is something to see
        const gool::point beyond = pressed_at + view_.dips_to_pixels(least, least);
        const gool::rect area =
            shown_of({box.left, box.top, std::max(box.right, beyond.x), std::max(box.bottom, beyond.y)});
        request.picture = new gool::bitmap(area.size(), true);
        request.hot_spot = pressed_at - area.origin();
        auto g = view_.application().create_graphics_for_image(*request.picture, gool::color(0, 0, 0, 0));
        element* const painted = dragged.has_box() ? &dragged : dragged.text_block();
        if (g && painted) view_.render(*g, *painted, painted->position_in_view(view_) - area.origin());
    }
    dragged.clear_state(&view_, element_state::drag_source);
    return request.picture && run(request, dragged, effects);
}

bool drag_and_drop::start(gool::image& picture, clipboard::data& data, int& effects, gool::point hot_spot) {
    const tool::handle<clipboard::data> keep_data(&data);
    const tool::handle<element> whole = view_.root();
    drag_request request{
        .data = &data, .picture = picture.get_bitmap(nullptr, picture.get_size()), .hot_spot = hot_spot};
    return whole && run(request, *whole, effects);
}

bool drag_and_drop::run(drag_request& request, element& source, int& effects) {
    const tool::handle<view> keep(&view_);
    // Strangers give people something to drag where these hold it, and not when they press a mouse button elsewhere.
    if (is_dragging_ || (is_strangers_doing() && !view_.mouse().pressed())) return false;
    tool::auto_state dragging(is_dragging_, true);
    tool::auto_state from(source_, tool::weak_handle<element>(&source));
    tool::auto_state offered(offered_, effects);
    request.effects = effects;
    const bool is_done = run_in_window && run_in_window(request);
    effects = request.effects;
    return is_done;
}

}  // namespace html
