// The views that a view has in its frames, and what either asks of the other.
#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/page_changes.h"
#include "foundation/plain_copy.h"
#include "foundation/scope.h"
#include "layout/layout_record.h"
#include "layout/paint/whole_areas.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "view/events/event_way.h"
#include "view/focus/focus.h"
#include "view/framed_view.h"
#include "view/input/mouse.h"
#include "view/own_fonts.h"
#include "view/page_rights.h"
#include "view/popups/popups.h"
#include "view/posted_work.h"
#include "view/view_parts.h"

namespace html {

// ---- Who is where

document* page_in(const element& frame) {
    node* first = frame.has_children() ? frame.children()[0].get() : nullptr;
    if (first && first->is_document()) return first->get_document();
    const view* own = view_in(frame);
    return own ? own->root() : nullptr;
}

element* frame_of(const document& page) {
    return page.parent() ? page.parent() : page.view() ? page.view()->frame() : nullptr;
}

element* view::frame() const { return kind() == window_kind::child ? shown_for() : nullptr; }

view* view::view_around() const {
    const element* e = frame();
    return e ? e->view() : nullptr;
}

view& view::window() const {
    view* v = const_cast<view*>(this);
    while (view* around = v->view_around()) v = around;
    return *v;
}

gool::rect view::area() const {
    view* around = view_around();
    return gool::rect::at(around ? frame()->position_in_view(*around) : gool::point(), client_size());
}

tool::array<tool::handle<view>> view::framed_views() const {
    tool::array<tool::handle<view>> all;
    for (const tool::weak_handle<view>& one : parts_->framed) {
        const tool::handle<view> v = one.lock();
        const bool is_shown = v && !v->is_closing() && v->view_around() == this && view_in(*v->frame()) == v;
        if (is_shown) all.push(v);
    }
    return all;
}

// It works with the steps of this one.
void view::hold_framed(view& inner) {
    parts_->framed.remove_if([&](const auto& one) { return !one.get() || one == &inner; });
    parts_->framed.push(&inner);
    inner.set_parent_view(this);
    inner.set_native_handle(get_native_handle());
    inner.posted().wake_through(&posted(), new tool::function_functor([] {}));
    inner.wake();
}

// They are as large as their frames.
void view::settle_framed() {
    if (parts_->settles_framed) return;
    const tool::auto_state settling(parts_->settles_framed, true);
    for (const tool::handle<view>& inner : framed_views()) {
        const element& frame = *inner->frame();
        if (frame.has_box()) inner->on_size({frame.layout().width, frame.layout().height});
        inner->flush_updates();
        inner->popups().close_covered();
    }
}

// ---- Coming and going

view& open_view_in(element& frame) {
    view& around = *frame.view();
    const tool::handle<view> v = make_view_for(&around.application(), frame);
    v->set_debug(around.is_debug());
    v->init_media_vars();
    v->mouse().drags.run_in_window = [inner = v.get()](drag_request& r) {
        view* outer = inner->view_around();
        if (!outer || !outer->mouse().drags.run_in_window) return false;
        outer->release_capture(*inner->frame());  // it goes wherever the mouse does
        return outer->mouse().drags.run_in_window(r);
    };
    put_view_into(frame, v);
    return *v;
}

void follow_frame(const element& frame) {
    view* const v = view_in(frame);
    if (!v || !frame.has_style()) return;
    tool::handle<style> look = style::make_private(&frame.used_style());
    look->variables = nullptr;  // these are names of the page around
    // Scripts of the page could read the pictures, paint on them, and see where they lie.
    look->list_style_image = {};
    look->cursor = nullptr;
    look->font_family = of_system(look->font_family);
    const bool is_same = look->inherits_alike(*v->root_style());
    v->set_root_style(look);
    if (document* page = v->root(); page && !is_same) page->restyle_all();
}

// ---- What it asks

namespace {

bool is_focused(const view& inner) {
    const view* around = inner.view_around();
    return around && around->focus().coming() == inner.frame();
}

}  // namespace

void around_frame::repaint(view& inner, gool::rect area) {
    view* around = inner.view_around();
    if (!around) return;
    const auto reaches_out = [](const tool::handle<popup>& p) { return !p->is_in_frame; };
    if (std::ranges::any_of(inner.popups().shown(), reaches_out)) return around->invalidate(area);
    element& frame = *inner.frame();
    if (!area.is_empty())
        area = include_whole_areas(inner, area).translated(gool::point() - frame.position_in_view(*around));
    around->repaint_element(frame, area);
}

// A press leads there by itself.
void around_frame::come_to_frame(view& inner, int cause) {
    view* around = inner.view_around();
    if (!around || is_focused(inner) || around->mouse().pressed() == inner.frame() || !may_take_input(inner)) return;
    around->set_focus(inner.frame(), cause == focus_cause::code ? int(focus_cause::mouse) : cause);
}

// Scripts hold it only within: the frame has it anyway, from each press in there until the button is released.
void around_frame::hold_mouse(view& inner) {
    view* around = inner.view_around();
    if (!around || is_strangers_doing()) return;
    if (inner.capture_element())
        around->set_capture(inner.frame());
    else if (!around->mouse().is_pressed())
        around->release_capture(*inner.frame());
}

void around_frame::show_cursor(view& inner) {
    for (const tool::handle<popup>& p : inner.popups().shown()) {
        if (p->window) p->window->show_cursor(inner.cursor().get());
    }
    view* around = inner.view_around();
    if (around && around->hover_element() == inner.frame()) around->set_cursor(inner.cursor());
}

void around_frame::text_input_changed(view& inner) {
    if (is_focused(inner)) inner.view_around()->focus().refresh_text_input();
}

void around_frame::use_input_method(view& inner, bool on) {
    if (is_focused(inner)) inner.view_around()->use_input_method(on);
}

// ---- What it tells

namespace {

enum class subject { none, people, page, other };

subject subject_of(const event_behavior& e) {
    switch (e.code()) {
        case behavior_code::navigate:
        case behavior_code::change:
        case behavior_code::submit: return subject::people;
        case behavior_code::document_complete:
        case behavior_code::document_created:
        case behavior_code::document_close:
        case behavior_code::document_ready:
        case behavior_code::document_parsed:
        case behavior_code::document_before_unload: return subject::page;
        default: return e.code() == behavior_code::named ? subject::other : subject::none;
    }
}

}  // namespace

bool around_frame::tell(view& inner, event_behavior& e) {
    const subject about = subject_of(e);
    if (about == subject::none) return false;
    const tool::value data = tool::plain_copy(e.data);  // first of all: getters may take the frame away
    const tool::handle<view> around = inner.view_around();
    const tool::handle<element> frame = inner.frame();
    if (!around || !e.target || !e.target->is_connected()) return false;
    if (view_in(*frame) != &inner) return false;  // a history keeps it, and another page speaks here
    // A mail goes where people lead it. Its scripts only seem to.
    if (e.code() == behavior_code::navigate && is_strangers_doing() && is_in_sandbox(e.target->get_document()))
        return true;
    event_behavior told(e);
    told.target = frame;
    // How its page gets on, everybody hears who frames it, but not where it lies: that may say who the user is.
    const bool may_know = may_direct(frame->get_document(), *e.target->get_document());
    told.skips_scripts |= !may_know && about != subject::page;
    told.data = may_know || about != subject::page ? data : tool::value();
    // Nobody hears of a field that a script fills, or when it only says so. Where it leads on, the reason tells of it.
    constexpr int by_script = 2;
    if (is_strangers_doing()) {
        if (e.code() == behavior_code::navigate)
            told.cause = by_script;
        else
            told.skips_scripts |= about == subject::people || (about == subject::page && e.is_made);
    }
    const tool::value given = told.data;
    event_way alone(*around, frame.get(), true, frame.get());
    alone.sink(told);
    alone.bubble(told);
    if (!(told.data == given)) e.data = tool::plain_copy(told.data);
    e.code_word |= told.code_word & (event::handled | event::default_prevented);
    if (told.is_handled() || e.code() != behavior_code::navigate || !around->frame()) return told.is_handled();
    // That frame may stand in a stranger's page itself, which has nobody to ask.
    event_behavior asked(e);
    asked.target = frame;
    return tell(*around, asked);
}

}  // namespace html
