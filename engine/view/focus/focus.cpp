#include "view/focus/focus.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/element_walker.h"
#include "dom/writers.h"
#include "foundation/dispatch.h"
#include "foundation/scope.h"
#include "view/accessibility/notices.h"
#include "view/accessibility/roles.h"
#include "view/events/event_way.h"
#include "view/host_callback.h"
#include "view/in_page.h"
#include "view/input/keyboard.h"
#include "view/page_rights.h"
#include "view/popups/popups.h"
#include "view/scrolling/kept_places.h"
#include "view/view.h"

namespace html {

namespace {

// Labels name the field that they are for by a selector or its id; "at" says how far around them it is looked for. A
// mail in an editor means no button of the program: the next key would press it.
element* follow_for(element& e) {
    if (!e.has_attribute(attr::for_) || is_in_editor(e)) return &e;
    const tool::ustring &wanted = e.get_attribute(attr::for_), &at = e.get_attribute(attr::at);
    element* scope = at.is_empty() ? e.get_document() : e.closest(at);
    element* found = !scope ? nullptr : wanted.is_empty() ? scope : find_meant(e, *scope, wanted);
    const auto is_called = [&](const element& one) { return one.get_attribute(attr::id) == wanted; };
    if (!found && scope) found = at.is_empty() ? e.find_nearest_by_id(wanted, false) : find_meant(e, *scope, is_called);
    return found ? found : &e;
}

using kind = accessibility::control_kind;

bool is_open_menu(const element& e) { return e.role() == kind::menu && e.stored_state().has(element_state::popup); }

// Drop-downs and dates speak for their list and their caption, whoever has made these. What else a page puts into a
// list speaks for itself.
element* control_of(element& e) {
    const bool is_part = e.tag == tag::caption || e.stored_state().has(element_state::popup | element_state::synthetic);
    element* found = &e;
    for (element* at = is_part ? event_parent(e) : nullptr; at; at = event_parent(*at)) {
        if (const int is = at->role(); is == kind::drop_down || is == kind::date || is == kind::time) found = at;
    }
    return found;
}

bool takes_text_input(view& v, element* e) {
    return e && !e->is_disabled() && any_behavior(e->behaviors(), [&](ctl& c) { return c.accepts_text_input(v, *e); });
}

}  // namespace

element* view_focus::chosen() const { return get() || !view_.window().focus().is_away() ? get() : last(); }

element* view_focus::find_focusable(element* e) const {
    while (e && !e->is_focusable(view_)) e = event_parent(*e);
    return e;
}

// False when somebody refuses it.
bool view_focus::ask(tool::handle<element>& wanted, element* from, int cause, bool forced) {
    event_focus request(wanted, from, focus_code::request, cause);
    request.forced = forced;
    if (view_.dispatch_event(request)) {
        if (request.is_default_prevented()) return false;
        was_redirected = true;
        wanted = request.target;
    }
    element* meant = wanted ? follow_for(*wanted) : nullptr;
    if (meant == wanted) return true;
    was_redirected = true;
    wanted = meant;
    return true;
}

// False when a handler keeps the focus, or has moved it itself.
bool view_focus::leave(const tool::handle<element>& from, element* to, element* common, int cause, bool forced) {
    event_focus out(from, to, focus_code::out, cause);
    out.forced = forced;
    out.skips_scripts = stays_in_control(to);
    const tool::auto_state moving(is_moving_, true);
    next_ = to;
    event_way way(view_, from.get());
    way.sink(out, common);
    way.bubble(out, common);
    return !out.is_default_prevented() && get() == from;
}

// Who goes to the list of a control, or to a menu, hasn't left; and who comes back was there.
bool view_focus::stays_in_control(element* to) const {
    element* told = told_.get();
    return told && to && (is_open_menu(*to) || control_of(*told) == control_of(*to));
}

// Lists and menus are left by the control that the page knows to have the focus, and lists are entered by theirs.
element* view_focus::find_station(element* to) const {
    if (stays_in_control(to)) return nullptr;
    element* station = told_.get();
    if (!get() || station == get())
        station = to && to->stored_state().has(element_state::popup) ? control_of(*to) : nullptr;
    const bool is_one = station && station != to && in_page(view_, station) && station->is_focusable(view_);
    return is_one ? station : nullptr;
}

void view_focus::set(element* wanted, int cause, bool forced) {
    if (wanted) unasked_.reset();
    if (wanted && wanted == get() && wanted->stored_state().has(element_state::focus)) return;
    if ((wanted && !in_page(view_, wanted)) || !may_take_input(view_)) return;
    const tool::handle<view> keep(&view_);
    tool::handle<element> asked(wanted);
    view_.keyboard().end_composition();
    view_.flush_updates();  // who is visible now
    if (!in_page(view_, get())) now_.reset();
    const tool::handle<element> before = now_.lock();
    const in_page from(view_, before.get());

    if (asked && !ask(asked, from, cause, forced)) return;
    const bool is_wanted = bool(asked);
    if (asked && !asked->is_document()) asked = find_focusable(in_page(view_, asked.get()));
    // A part of it was meant: nothing has changed, and nobody hears of it.
    if (asked && asked.get() == from && !forced) {
        if (!asked->stored_state().has(element_state::focus)) asked->set_focus_state(view_, false);
        return;
    }
    if (is_wanted && !asked) {
        if (from) return;
        asked = view_.root();
    }
    if (asked && is_out_of_reach(*asked)) return;
    // Whoever has the keyboard keeps it. But what pops up meanwhile, as the menu of an icon, has the focus as long as
    // it shows.
    const bool is_away = view_.window().focus().is_away();
    if (asked && is_away && !is_in_popup_of(*view_.root(), asked.get())) {
        remember(*asked, cause);
        if (from) set(nullptr, cause);
        return;
    }
    constexpr int most_stations = 2;  // where handlers move controls into each other, there would always be one more
    const tool::handle<element> station = stations_ < most_stations ? find_station(asked.get()) : nullptr;
    if (station) {
        const tool::auto_state on_its_way(stations_, stations_ + 1);
        set(station.get(), cause);
        if (get() == station) set(asked.get(), cause, forced);
        return;
    }
    const in_page to(view_, asked.get());
    const tool::handle<element> common = common_event_parent(to, from);
    if (from && !leave(before, to, common.get(), cause, forced)) return;

    const bool is_within = from && stays_in_control(to);
    now_ = to.get();
    if (!is_within) told_ = to.get();
    if (to) lost_ = {};
    const bool took_text = takes_text_input(view_, from);
    takes_text_ = takes_text_input(view_, to);
    if (takes_text_ && to) note_field(*to);  // behaviors were asked, and may have taken it away
    if (from) close_popups_of(*from);
    bool wants_method = false;
    auto tell = [&](const in_page& whom, element* other, int code) {
        event_focus e(whom.get(), other, code, cause);
        e.forced = forced;
        e.skips_scripts = is_within;
        if (code == focus_code::in) {
            event_way way(view_, whom);
            way.sink(e, common.get());
            way.bubble(e, common.get());
        } else {
            view_.dispatch_event(e);
        }
        if (code != focus_code::lost) wants_method = e.takes_text && !e.is_default_prevented();
    };
    if (to) {
        tell(to, from, focus_code::in);
        if (to && !is_away) remember(*to, cause);
    }
    if (from) tell(from, to, focus_code::lost);
    if (before && (get() != before || asked == before)) before->clear_focus_state(view_);
    if (to && get() == to) {
        tell(to, from, focus_code::got);
        if (to) accessibility::tell(&view_, *to, accessibility::notice::focus);
    }
    if (took_text != takes_text_) {
        view_.text_input_changed(to, takes_text_);
        if (const tool::handle<host_callback> told = host_of(view_)) told->text_input_changed(view_, takes_text_);
    }
    view_.use_input_method(wants_method);
}

// It has the focus whenever the window has the keyboard.
void view_focus::remember(element& to, int cause) {
    const bool is_new = last() != &to;
    last_ = &to;
    // Nothing moves under the mouse: its button goes up where it went down.
    const bool is_led_there = is_new && cause != focus_cause::mouse;
    if (is_led_there && !to.is_document() && !to.stored_state().has(element_state::popup))
        view_.request_into_view(*control_of(to));
}

void view_focus::refresh_text_input() {
    const bool takes_text = takes_text_input(view_, get());
    if (std::exchange(takes_text_, takes_text) == takes_text) return;
    view_.text_input_changed(get(), takes_text);
    if (const tool::handle<host_callback> told = host_of(view_)) told->text_input_changed(view_, takes_text);
}

void view_focus::note_press(const element& in, bool is_key) {
    is_by_keys_ = is_key;
    if (get() && (is_key || is_inside_in_view(in, *get()))) unasked_.reset();
    is_next_press_ = std::exchange(has_led_on_, false);
    pressed_ = in.get_document();
    pressed_at_ = tool::async::clock_ms();
}

// Scripts may have had to ask a server first.
bool view_focus::was_just_pressed(const document& page) const {
    constexpr int while_it_counts_ms = 5'000;
    const document* there = pressed_.get();
    return there && is_or_holds(page, there) && tool::async::clock_ms() - pressed_at_ < while_it_counts_ms;
}

void view_focus::lead_on() {
    has_led_on_ = move(focus_step::next, true);
    led_on_at_ = tool::async::clock_ms();
}

bool view_focus::has_just_led_on() const {
    constexpr int while_it_is_habit_ms = 1'000;
    return is_next_press_ && tool::async::clock_ms() - led_on_at_ < while_it_is_habit_ms;
}

void view_focus::finish_typing() {
    view_.keyboard().end_composition();
    const tool::handle<element> e = get();
    if (!e) return;
    any_behavior(e->behaviors(), [&](ctl& c) { return c.finish_typing(view_, *e), e->view() != &view_; });
}

bool view_focus::shows_place(int cause) const {
    const bool is_by_tab = cause == focus_cause::next_key || cause == focus_cause::previous_key;
    return is_by_tab || (is_by_keys_ && cause != focus_cause::mouse);
}

void view_focus::give_back(element& e) {
    last_ = &e;
    view_.set_focus(&e);
}

// What was opened from an element closes when the focus leaves it for good.
void view_focus::close_popups_of(element& from) {
    if (!get() || !is_inside_in_view(*get(), from)) view_.popups().close_in(from);
}

bool view_focus::is_out_of_reach(const element& e) const {
    return view_.modal_root() && !is_inside_in_view(e, *view_.modal_root());
}

void view_focus::leave_unusable() {
    auto find = [this] {
        const tool::handle<element> now = now_.lock();
        return now && !now->is_document() && !now->is_focusable(view_) ? now : nullptr;
    };
    if (is_leaving_ || !find()) return;
    is_leaving_ = true;
    view_.post([this, find] {
        is_leaving_ = false;
        const tool::handle<element> unusable = find();  // a menu that closes gives the focus back itself
        if (!unusable) return;
        // Where the program has put a field into somebody's text, the next key is for nothing of that.
        tool::handle<element> around = event_parent(*unusable);
        while (around && !(around->is_focusable(view_) && reaches(*around, attr::tabindex, unusable.get())))
            around = event_parent(*around);
        view_.set_focus(around.get());
        if (now_.lock() == unusable) view_.set_focus(nullptr);
        if (now_.lock() != unusable && in_page(view_, unusable.get())) lost_ = {unusable.get()};
    });
}

void view_focus::element_leaving(element& e) {
    const tool::handle<element> now = now_.lock(), lost = lost_.around.lock();
    const bool had_focus = now && is_inside_in_view(*now, e);
    if (had_focus || (lost && is_inside_in_view(*lost, e))) lost_ = {e.parent(), std::max(e.index(), 0)};
    if (!had_focus) return;
    view_.keyboard().drop_composition(false);
    // Who types in a frame goes on in its page, and presses nothing of the one around it.
    const element* around = event_parent(e);
    document* page = around ? around->get_document() : nullptr;
    now_ = page && page->parent() ? page : nullptr;
    constexpr uint64_t states = element_state::focus | element_state::tab_focus | element_state::owns_focus;
    for (element* at = now.get(); at != event_parent(e); at = event_parent(*at)) at->set_stored_state(states, false);
}

}  // namespace html
