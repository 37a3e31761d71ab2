// What people do in a frame, they do in the page that it shows: with its own view, and past the scripts of either page.
#include "dom/document.h"
#include "foundation/plain_copy.h"
#include "foundation/scope.h"
#include "graphics/drawing_interface.h"
#include "layout/layout_record.h"
#include "layout/paint/box_shape.h"
#include "style/computed_style.h"
#include "view/focus/focus.h"
#include "view/framed_view.h"
#include "view/input/gestures.h"
#include "view/input/keyboard.h"
#include "view/input/mouse.h"
#include "view/page_rights.h"
#include "view/popups/popups.h"

namespace html {

namespace {

// Holds the view of the page, as long as the frame has it.
class framed_input final : public tool::resource_x<framed_input, ctl> {
public:
    explicit framed_input(tool::handle<view> of_page)
        : resource_x(event_group::mouse | event_group::key | event_group::focus | event_group::gesture |
                     event_group::exchange | event_group::command | draw | style_change),
          page_view(std::move(of_page)) {}
    tool::string name() const override { return " framed-input"; }
    bool is_focusable(element&) override { return true; }
    void detached(view*, element&) override {
        if (page_view) page_view->close();
    }

    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_gesture(view&, element&, event_gesture&) override;
    bool handle_exchange(view&, element&, event&) override;
    bool handle_command(view&, element&, event_command&) override;
    bool draw_content(view&, element&, gool::graphics&, gool::point) override;
    void on_style_change(view& v, element& e, int) override {
        v.post([e = tool::handle<element>(&e)] { follow_frame(*e); });  // styles are being computed
    }
    bool a11y_children(view&, element&, tool::array<tool::handle<node>>&) override;

    void finish_typing(view&, element&) override { tool::handle<view>(page_view)->focus().finish_typing(); }
    bool accepts_text_input(view&, element&) override { return page_view->focus().takes_text(); }
    bool get_caret_rect(view&, element&, gool::rect&) override;

    tool::handle<view> page_view;  // null once it was taken out

private:
    // Handlers may show another page meanwhile.
    tool::handle<view> view_for(const event& e, const element& frame) const {
        return e.is_sinking() || e.target != &frame ? nullptr : page_view;
    }
};

framed_input* find_input(const element& frame) {
    ctl* c = frame.behaviors();
    while (c && !tool::as<framed_input>(c)) c = c->next.get();
    return static_cast<framed_input*>(c);
}

// The inner view finds out itself what is clicked and dragged, and when the mouse rests.
bool framed_input::handle_mouse(view& v, element& frame, event_mouse& m) {
    const tool::handle<view> inner = view_for(m, frame);
    if (!inner) return false;
    int code = m.code();
    if (code == mouse_code::leave) return inner->mouse().leave_window(), false;  // maybe for one of its popups
    switch (code) {
        case mouse_code::drag_request: code = mouse_code::move; break;
        case mouse_code::refresh: code = mouse_code::enter; break;
        case mouse_code::enter:
        case mouse_code::move:
        case mouse_code::wheel:
        case mouse_code::up: break;
        // Until the button is released, it has the mouse also beside the frame.
        case mouse_code::down: v.set_capture(&frame); break;
        default: return false;
    }
    const bool is_handled = inner->on_mouse(code, m.buttons, m.key_modifiers, m.in_view);
    if (m.cursor) m.cursor = inner->cursor();
    // Who has let go beside the frame hasn't clicked it. What is pressed in there is a click of the frame, too.
    if (code == mouse_code::up) return !frame.get_border_box(v, origin::view).contains(m.in_view);
    return m.code() == mouse_code::drag_request ? is_handled || inner->capture_element() : is_handled;
}

bool framed_input::handle_key(view& v, element& frame, event_key& k) {
    const tool::handle<view> inner = view_for(k, frame);
    if (!inner) return false;
    switch (k.code()) {
        case event_key::composition_update:
            if (v.keyboard().word() != composed_word::goes_on) return false;  // the end itself says so in there
            [[fallthrough]];
        case event_key::composition_end:
            if (v.keyboard().word() == composed_word::is_left) return inner->keyboard().leave_word(), true;
            [[fallthrough]];
        case event_key::composition_start:
            return inner->keyboard().compose(k.code(), k.composition_text, k.composition_cursor,
                                             v.keyboard().converted());
        default: return inner->on_key(k.code(), k.key_code, k.key_modifiers, k.platform_key_code, k.character_of_key);
    }
}

bool framed_input::handle_focus(view&, element& frame, event_focus& f) {
    const tool::handle<view> inner = view_for(f, frame);
    if (!inner) return false;
    if (f.code() == focus_code::got) inner->focus().enter(f.cause);
    if (f.code() == focus_code::lost) inner->on_activate(false);
    if (f.code() == focus_code::in || f.code() == focus_code::got) f.takes_text |= inner->focus().takes_text();
    return false;
}

bool framed_input::handle_gesture(view&, element& frame, event_gesture& g) {
    const tool::handle<view> inner = view_for(g, frame);
    if (!inner || g.device == gesture_input::by_timer) return false;  // it has a timer of its own
    const bool is_handled = inner->gestures().take(g.sample, g.device);
    constexpr int both = 3;
    if (g.code() == gesture_code::start && is_handled) g.axes = both;
    return is_handled;
}

bool framed_input::handle_exchange(view&, element& frame, event& e) {
    const tool::handle<view> inner = view_for(e, frame);
    if (!inner) return false;
    auto& dragged = static_cast<event_exchange&>(e);
    drag_and_drop& drags = inner->mouse().drags;
    switch (e.code()) {
        case event_exchange::drag_accept:
        case event_exchange::drag: return drags.on_drag_over(dragged.effect, *dragged.exchanged, dragged.in_view);
        case event_exchange::drop: return drags.on_drop(dragged.effect, *dragged.exchanged, dragged.in_view);
        case event_exchange::drag_leave: drags.on_drag_leave(); return false;
        default: return false;
    }
}

// From menus and keys of the program. Its own commands are no business of the page.
bool framed_input::handle_command(view&, element& frame, event_command& c) {
    const tool::handle<view> inner = view_for(c, frame);
    const std::u16string_view name = c.command.view();
    // Nor does a stranger write in the pages of others that he frames.
    if (inner && inner->root() && !may_direct(frame.get_document(), *inner->root())) return false;
    if (!inner || !inner->root() || !(name.starts_with(u"edit:") || name.starts_with(u"format:"))) return false;
    element* at = inner->focus_element() ? inner->focus_element() : inner->focus().last();
    event_command there(at && at->is_connected() ? at : inner->root(), c.from, c.code());
    there.command = c.command;
    there.data = c.data;
    there.skips_scripts = true;
    inner->send_event(there);
    c.data = tool::plain_copy(there.data);
    c.code_word |= there.code_word & (event::handled | event::default_prevented);
    return there.is_handled();
}

// The page may draw beyond its end.
bool framed_input::draw_content(view& v, element& frame, gool::graphics& g, gool::point at) {
    const tool::handle<view> inner(page_view);
    if (!inner->can_render()) return true;
    const tool::auto_state page(inner->current_page, v.current_page);
    gool::state_guard state(g);
    const gool::clip_guard inside(g, content_area(frame).translated(at));
    const gool::rect inside_border = border_box(frame).translated(at).deflated(all_borders(frame));
    if (const tool::handle<gool::path> shape = inner_shape(v, frame, inside_border, clip::padding_box))
        g.clip_path(*shape);
    const gool::point by = at - inner->root()->position_in_view(*inner);
    inner->render(g, *inner->root(), at);
    for (const tool::handle<popup>& p : tool::array(inner->popups().shown())) {
        if (!p->is_in_frame) continue;
        const gool::clip_guard limits(g, p->limits->translated(by));
        inner->render(g, *p->root, p->position + by);
    }
    return true;
}

bool framed_input::get_caret_rect(view& v, element& frame, gool::rect& caret) {
    const std::optional<gool::rect> found = page_view->keyboard().caret_rect();
    if (found) caret = found->translated(gool::point() - frame.position_in_view(v));
    return found.has_value();
}

bool framed_input::a11y_children(view&, element& frame, tool::array<tool::handle<node>>& children) {
    if (document* page = page_in(frame)) children.push(page);
    return true;
}

}  // namespace

view* view_in(const element& frame) {
    const framed_input* input = find_input(frame);
    return input ? input->page_view.get() : nullptr;
}

void put_view_into(element& frame, tool::handle<view> v) {
    view& around = *frame.view();
    frame.used_style(around);
    frame.attach_behavior(around, new framed_input(v));
    around.hold_framed(*v);
    if (around.focus_element() == &frame) v->focus().enter(focus_cause::mouse);
    follow_frame(frame);
    around.repaint_element(frame);
}

tool::handle<view> take_view_out(element& frame) {
    framed_input* const input = find_input(frame);
    if (!input) return nullptr;
    const tool::handle<view> v = std::exchange(input->page_view, nullptr);
    frame.detach_behavior(frame.view(), *input);
    if (frame.view()) frame.view()->repaint_element(frame);
    return v;
}

}  // namespace html
