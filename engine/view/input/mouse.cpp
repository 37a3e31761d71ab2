#include "view/input/mouse.h"

#include "dom/document.h"
#include "layout/layout_record.h"
#include "platform/application.h"
#include "platform/system_services.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/events/event_way.h"
#include "view/focus/focus.h"
#include "view/in_page.h"
#include "view/input/frame_areas.h"
#include "view/input/gestures.h"
#include "view/input/mouse_buttons.h"
#include "view/input/timers.h"
#include "view/page_rights.h"
#include "view/popups/popups.h"
#include "view/scrolling/scroll_animator.h"
#include "view/scrolling/scroll_context.h"
#include "view/stranger_limits.h"
#include "view/view.h"

namespace html {

namespace {

element* find_scrolling(element* e) {
    while (e && !tool::as<scroll_animator>(e->animations().get())) e = event_parent(*e);
    return e;
}

bool is_on_bar(view& v, element& e, gool::point at) {
    const scroll_ctx* scroll = e.has_box() ? e.layout().scroll.get() : nullptr;
    const auto is_at = [&](const scrollbar* bar) { return bar && bar->box().contains(e.view_to_local(v, at)); };
    return scroll && (is_at(scroll->vertical.get()) || is_at(scroll->horizontal.get()));
}

}  // namespace

bool mouse_input::take(int kind, unsigned buttons, unsigned modifiers, gool::point at) {
    const bool leaves = kind == mouse_code::leave;
    // A popup has opened below it, or has gone. Who is at the keyboard chooses nothing by that.
    const bool is_at_place = std::exchange(has_window_moved_, false) || at == position_;
    const bool rests = kind == mouse_code::enter && is_at_place;
    may_have_left_ = false;
    if (kind == mouse_code::enter || leaves) kind = mouse_code::move;
    is_inside_ = !leaves;
    if (!leaves) position_ = at;
    if (leaves) {
        view_.stop_timer(input_timer::mouse_idle);
        tooltips.mouse_left();
    } else if (kind == mouse_code::move) {
        view_.start_timer(platform::system().double_click_ms() + 2, input_timer::mouse_idle);
        tooltips.mouse_moved(at);
    } else if (kind == mouse_code::down) {
        tooltips.mouse_pressed(at);
    }

    const bool is_handled = process(rests ? int(mouse_code::refresh) : kind, buttons, modifiers);
    if (kind == mouse_code::move && buttons == main_button) view_.update();  // what is dragged follows at once
    if (kind == mouse_code::up) forget_held(buttons);
    constexpr int until_first_tick_ms = 408;
    if (kind == mouse_code::down) view_.start_timer(until_first_tick_ms, input_timer::first_tick);
    return is_handled;
}

// Outside of the page, nobody is told.
void mouse_input::forget_held(unsigned buttons) {
    held_buttons_ &= ~buttons;
    view_.stop_timer(input_timer::first_tick);
    view_.stop_timer(input_timer::next_tick);
}

void mouse_input::let_go() {
    if (!held_buttons_) return;
    is_inside_ = false;
    process(mouse_code::up, held_buttons_, event::last_modifiers);
    forget_held(held_buttons_);
}

bool mouse_input::on_timer(int id) {
    constexpr int between_ticks_ms = 50;
    switch (id) {
        case input_timer::mouse_idle: process(mouse_code::idle, 0, 0); return false;
        case input_timer::first_tick: view_.start_timer(between_ticks_ms, input_timer::next_tick); [[fallthrough]];
        case input_timer::next_tick:
            if (held_buttons_) process(mouse_code::tick, held_buttons_, event::last_modifiers);
            return id == input_timer::next_tick && held_buttons_;
        case input_timer::clicks:
            if (may_have_missed_press()) return false;
            is_click_time_over_ = true;
            end_clicks();
            return false;
        case input_timer::overlay_bars: overlay_bars.on_timer(); return false;
        default: return false;
    }
}

mouse_input::aim mouse_input::find_target() {
    tool::handle<element> confining = capture() ? capture() : modal_root();
    if (!confining) {
        element* hit = is_inside_ ? view_.hit_test(position_, 1) : nullptr;
        // What was begun in the page ends in it, wherever the mouse has gone.
        return hit || !held_buttons_ ? aim{hit} : aim{view_.root(), true};
    }
    // A line of text has no inside to hit.
    if ((capture() && is_strict_) || confining->used_style(view_).display == display::inline_) return {confining, true};
    element* hit = is_inside_ ? view_.hit_test(position_, 1) : nullptr;
    return {hit && is_inside_in_view(*hit, *confining) ? hit : confining};
}

tool::handle<element> mouse_input::find_gesture_target() {
    if (!view_.is_enabled()) return nullptr;
    const tool::handle<element> target = capture() || modal_root() ? find_target().target : hover_.lock();
    element* scrolling = find_scrolling(target.get());
    return scrolling ? scrolling : target.get();
}

// People press what they see. The buttons of the bar let it go on.
void mouse_input::end_scrolling() {
    tool::handle<element> at = find_target().target;
    while ((at = find_scrolling(at.get())) && !is_on_bar(view_, *at, position_)) {
        view_.stop_animations_if(*at, [](const animation& a) { return a.is_type(tool::type_of<scroll_animator>()); });
        at = event_parent(*at);
    }
}

bool mouse_input::process(int kind, unsigned buttons, unsigned modifiers) {
    tool::handle<document> page = view_.root();
    if (!page || page->view() != &view_) return false;
    tool::handle<view> keep(&view_);
    if (kind != mouse_code::refresh) event::last_modifiers = modifiers;
    last_kind_ = kind;

    view_update_guard guard(view_);
    if (kind == mouse_code::down) end_scrolling();
    auto [target, is_strict] = find_target();
    const bool has_come = kind != mouse_code::enter && kind != mouse_code::refresh;  // else the page below it has changed
    event_mouse e(target, kind, position_, buttons, has_come ? modifiers : modifiers_known_in(view_));
    e.cursor = gool::cursor::stock(0);
    e.dragged = dragged_;
    e.drag_mode = drag_mode_;
    const bool is_confined = capture() || modal_root(), was_captured = capture() && kind == mouse_code::up;
    const bool is_frames = !is_confined && is_inside_ && is_on_frame(e);
    if (was_captured) capture_.reset(), is_strict_ = false;
    if (!view_.is_enabled()) target = nullptr;
    // Who is scrolling gets the mouse for all that it holds: that runs away below it. But buttons are meant for what is
    // there.
    const bool is_button = kind == mouse_code::down || kind == mouse_code::up;
    if (element* scrolling = is_button ? nullptr : find_scrolling(target.get())) target = scrolling;
    if (!is_strict) change_hover(target.get(), e);
    if (!target) return false;

    const bool is_handled = deliver(e, target.get());
    const bool still_drags = kind != mouse_code::up;
    dragged_ = still_drags ? e.dragged : nullptr;
    drag_mode_ = still_drags ? e.drag_mode : 0;
    if (e.cursor && !is_frames && !view_.gestures().is_scrolling() && !drags.is_dragging())
        view_.set_cursor(fitting_cursor(view_, *target, e.cursor));
    if (was_captured) refresh(true);
    return is_handled;
}

bool mouse_input::deliver(event_mouse& e, element* to) {
    e.target = to;
    switch (e.code()) {
        case mouse_code::move: return deliver_move(e);
        case mouse_code::down: return deliver_press(e, to);
        case mouse_code::up: return deliver_release(e);
        case mouse_code::wheel: return deliver_wheel(e);
        case mouse_code::tick: return view_.dispatch_event(e);
        case mouse_code::idle:
            e.cursor = nullptr;  // it stays as it is
            if (view_.dispatch_event(e)) return true;
            if (!held_buttons_) tooltips.mouse_rests(position_);
            return false;
        case mouse_code::refresh:
            e.cursor = nullptr;
            e.buttons = 0;
            view_.dispatch_event(e);
            return true;
        default: return false;
    }
}

bool mouse_input::has_moved(gool::point from, gool::point to, int dips) const {
    const gool::point way = to - from;
    const int64_t x = way.x, y = way.y, least = view_.dips_to_pixels(float(dips), 0).x;
    return x * x + y * y >= least * least;
}

bool mouse_input::deliver_move(event_mouse& e) {
    constexpr int least_drag = 4;
    const bool is_held = e.buttons == main_button;
    bool is_handled = false;
    if (is_held && may_drag_ && has_moved(pressed_at_, position_, least_drag)) {
        may_drag_ = false;
        event_mouse drag(e);
        drag.code_word = mouse_code::drag_request;
        if (!capture() && pressed()) drag.target = pressed();  // quick people have left it by then
        is_handled = view_.dispatch_event(drag);
    }
    return is_handled || view_.dispatch_event(e);
}

bool mouse_input::deliver_press(event_mouse& e, element* to) {
    const in_page pressed(view_, to);
    pressed_ = e.buttons == main_button ? to : nullptr;
    held_buttons_ |= e.buttons;
    view_.focus().note_press(*to, false);
    count_press(to, e.buttons);
    pressed_at_ = position_;
    may_drag_ = true;

    view_.popups().close_beside(*to);
    // Lists may render what was pressed anew. They get the focus then.
    const in_page holder(view_, view_.focus().find_focusable(to));
    const tool::weak_handle<element> focus = view_.focus_element();
    view_.focus().was_redirected = false;
    const bool is_handled = view_.dispatch_event(e);
    const bool is_left_alone = view_.focus().was_redirected || e.is_default_prevented();
    if (!is_left_alone && view_.focus_element() == focus.get())
        view_.set_focus(pressed ? pressed : holder, focus_cause::mouse);
    return is_handled;
}

bool mouse_input::deliver_release(event_mouse& e) {
    held_buttons_ &= ~e.buttons;
    released_at_ = position_;
    const tool::handle<element> pressed = std::exchange(pressed_, {}).lock();
    if (pressed) view_.focus().note_press(*pressed, false);
    const bool is_handled = view_.dispatch_event(e);
    // Whoever holds both the place of the press and that of the release is clicked.
    const tool::handle<element> released = hover_.lock();
    if (!is_handled && !drags.is_dragging() && pressed && released && e.buttons == main_button) {
        if (tool::handle<element> both = node::common_ancestor(*pressed, *released)) {
            event_mouse click(both, mouse_code::click, position_, e.buttons, e.key_modifiers);
            view_.dispatch_event(click);
        }
    }
    count_release();
    return is_handled;
}

// One event for each notch: its axis alone, one step.
bool mouse_input::deliver_wheel(event_mouse& e) {
    e.cursor = nullptr;  // it stays as it is
    if (!wheel_turns_by_notches) return view_.dispatch_event(e);
    constexpr int notch = 120;
    bool is_handled = false;
    auto turn = [&](int& rest, int by, int shift) {
        if ((rest < 0) != (by < 0)) rest = 0;
        for (rest += by; std::abs(rest) >= notch;) {
            const int step = rest < 0 ? -notch : notch;
            rest -= step;
            event_mouse one(e);
            one.buttons = unsigned(uint16_t(step)) << shift;
            is_handled |= view_.dispatch_event(one);
        }
    };
    if (const int across = int16_t(e.buttons >> 16)) turn(wheel_rest_.x, across, 16);
    if (const int down = int16_t(e.buttons)) turn(wheel_rest_.y, down, 0);
    return is_handled;
}

// There, the cursor is the business of the window's frame.
bool mouse_input::is_on_frame(const event_mouse& e) {
    const std::optional<int> area = ask_frame_area(view_, e.target.get(), e.in_view);
    return area && *area != frame_area::client;
}

void mouse_input::set_capture(element* e, bool strict) {
    e = in_page(view_, e);
    capture_ = e;
    is_strict_ = e && strict;
    if (!e) refresh(false);
}

void mouse_input::set_modal_root(element* e) {
    set_capture(nullptr);
    modal_root_ = e == view_.root() ? nullptr : in_page(view_, e).get();
    const element* focus = view_.focus_element();
    if (focus && modal_root() && !is_inside_in_view(*focus, *modal_root())) view_.focus().begin();
}

void mouse_input::refresh(bool forced) {
    const bool has_just_moved = last_kind_ == mouse_code::move || last_kind_ == mouse_code::refresh;
    if (view_.gestures().is_active() || (!forced && has_just_moved)) return;
    if (is_inside_) tooltips.mouse_moved(position_);  // as if it had left what is hidden now
    if (is_inside_ || hover()) process(mouse_code::refresh, held_buttons_, event::last_modifiers);
}

void mouse_input::follow() {
    const std::optional<gool::point> now = view_.application().cursor_position(view_);
    if (!now || *now == position_) return;
    position_ = *now;
    refresh(true);
}

}  // namespace html
